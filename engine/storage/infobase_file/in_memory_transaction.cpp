#include "engine/storage/infobase_file/in_memory_transaction.h"

#include <algorithm>
#include <cstring>
#include <optional>

#include "common/exception.h"
#include "engine/storage/infobase_file/root_page_table.h"
#include "engine/storage/infobase_file/share_time.h"
#include "language/enu/strings.h"

namespace storage {

// Each call to `StartSubtransaction` begins a level. The level owns the pages that were created or changed in
// it. Before a page is changed, its old content is saved in an image (`PageCache::SavePageCopy`). The image
// belongs to the level that owned the page before.
struct CMemTransaction::Level {
  PageOwner pages{PageKind::kWork};
  RootPageTable roots;
  std::vector<PageId> free;  // pages that were deleted in this level, but still exist in an outer one
  std::optional<std::string> title;
  bool changed = false;
};

CMemTransaction::CMemTransaction(CTransaction* master) : CTransaction(master) {
  CreateServices();
}

CMemTransaction::~CMemTransaction() {
  if (levels_.empty()) levels_.push_back(std::make_unique<Level>());
  DestroyCallbacks();
  while (!levels_.empty()) levels_.pop_back();
}

CMemTransaction::Level& CMemTransaction::GetTopLevel() const {
  if (levels_.empty()) throw common::CException(TAV_FAILED, "A transaction was used outside its levels.");
  return *levels_.back();
}

uint16_t CMemTransaction::StartSubtransaction() {
  auto level = std::make_unique<Level>();
  if (!levels_.empty()) {
    level->roots = GetTopLevel().roots;
    level->free = GetTopLevel().free;
  }
  levels_.push_back(std::move(level));
  if (GetCallbacks()) GetCallbacks()->StartTransactionLevel();
  return static_cast<uint16_t>(levels_.size());
}

uint16_t CMemTransaction::Commit(common::CompletionProc progress, void* user) {
  DisableTimeSharing off(*this);
  if (GetCallbacks()) GetCallbacks()->Commit();
  Level& top = GetTopLevel();
  if (levels_.size() > 1) {
    Level& below = *levels_[levels_.size() - 2];
    for (PageId page : top.pages.GetPages()) PageCache::CommitPageChanges(page, below.pages);
    below.free.clear();
    for (PageId page : top.free) {
      if (PageCache::HasPageCopy(page))
        below.free.push_back(page);
      else
        PageCache::Free(page);
    }
    below.roots = std::move(top.roots);
    if (top.title) below.title = std::move(top.title);
    below.changed |= top.changed;
  }
  if (progress) progress(user, 100, "MR-01-0");
  levels_.pop_back();
  return static_cast<uint16_t>(levels_.size());
}

uint16_t CMemTransaction::Rollback(bool allLevels) {
  DisableTimeSharing off(*this);
  do {
    if (GetCallbacks()) GetCallbacks()->Rollback();
    for (PageId page : GetTopLevel().pages.GetPages())
      if (PageCache::HasPageCopy(page)) PageCache::RestorePageCopy(page);
    levels_.pop_back();
  } while (allLevels && !levels_.empty());
  return static_cast<uint16_t>(levels_.size());
}

uint16_t CMemTransaction::CommitToParent(engine::CInfobase* infobase, common::CompletionProc progress,
                                         void* user) {
  DisableTimeSharing off(*this);
  const bool changed =
      (GetCallbacks() && GetCallbacks()->HasChanges()) ||
      std::any_of(levels_.begin(), levels_.end(), [](auto& level) { return level->changed; });
  // Moving the data to the master also changes pages of this transaction. The rollback below discards these
  // changes.
  StartSubtransaction();
  try {
    if (GetCallbacks() && changed) GetCallbacks()->CommitToMaster(infobase, progress, user);
  } catch (...) {
    Rollback();
    throw;
  }
  return Rollback();
}

void CMemTransaction::CommitInfobaseTitle() {
  const std::string* title = FindUnsavedTitle();
  if (!title) return;
  GetMaster()->SetTitle(*title);
  for (auto& level : levels_) level->title.reset();
}

uint32_t CMemTransaction::GetVersion() const {
  return static_cast<uint32_t>(levels_.size());
}

// Reports whether the page belongs to this transaction. Page numbers come from stored data, which may be
// damaged. A wrong number could be that of any other page in the cache.
bool CMemTransaction::IsPageOfThisTransaction(PageId page) const {
  const PageOwner* owner = PageCache::GetOwner(page);
  return std::any_of(levels_.rbegin(), levels_.rend(),
                     [owner](auto& level) { return &level->pages == owner; });
}

PageHandle CMemTransaction::GetPage(uint32_t pageNumber, Intent intent) {
  if (GetTimeObj()) GetTimeObj()->CallTimeSlice();
  if (!IsPageOfThisTransaction(pageNumber))
    common::CException::Throw(TAV_FAILED, msg::kDamagedInfobase, {GetFilePath(), pageNumber});
  if (intent == Intent::kWrite) {
    Level& top = GetTopLevel();
    top.changed = true;
    if (PageCache::GetOwner(pageNumber) != &top.pages) PageCache::SavePageCopy(pageNumber, top.pages);
  }
  return MakeHandle(pageNumber, intent == Intent::kWrite);
}

PageHandle CMemTransaction::MakeHandle(PageId page, bool writable) {
  return {this, page, PageCache::Lock(page), page, writable};
}

PageHandle CMemTransaction::NewPage() {
  Level& top = GetTopLevel();
  top.changed = true;
  if (top.free.empty()) return MakeHandle(top.pages.Allocate(), true);
  PageHandle page = GetPage(top.free.back(), Intent::kWrite);
  top.free.pop_back();
  std::memset(page.WritableBytes(), 0, kPageSize);
  return page;
}

void CMemTransaction::DeletePage(PageHandle page) {
  const PageId deleted = page.PageNumber();
  page.Release();
  GetPage(deleted, Intent::kWrite);
  // Keep the page until the level ends if a rollback may have to restore its old content, or if somebody is
  // still reading it.
  if (PageCache::HasPageCopy(deleted) || PageCache::GetLockCount(deleted) != 0)
    GetTopLevel().free.push_back(deleted);
  else
    PageCache::Free(deleted);
}

PageRun CMemTransaction::ReservePages(uint32_t) {
  return {NewPage().PageNumber(), 1};
}

void CMemTransaction::CancelPageReservation(PageRun unused) {
  for (uint32_t i = 0; i < unused.count; ++i) DeletePage(GetPage(unused.first + i, Intent::kWrite));
}

uint32_t CMemTransaction::GetPageLockCount(const PageHandle& page) const {
  return PageCache::GetLockCount(page.PageNumber());
}

void CMemTransaction::ReleasePage(const PageHandle& page) noexcept {
  PageCache::Unlock(page.PageNumber());
}

uint32_t CMemTransaction::GetAddress(YELLOW_NAME name) const {
  return GetTopLevel().roots.GetAddress(name);
}

void CMemTransaction::SetAddress(YELLOW_NAME name, uint32_t page) {
  GetTopLevel().roots.addresses[name] = page;
  GetTopLevel().changed = true;
}

VHANDLE CMemTransaction::GetStream(YELLOW_STREAM name) const {
  return GetTopLevel().roots.GetStream(name);
}

void CMemTransaction::SetStream(YELLOW_STREAM name, VHANDLE stream) {
  GetTopLevel().roots.streams[name] = stream;
  GetTopLevel().changed = true;
}

const std::string* CMemTransaction::FindUnsavedTitle() const {
  for (auto level = levels_.rbegin(); level != levels_.rend(); ++level)
    if ((*level)->title) return &*(*level)->title;
  return nullptr;
}

std::string CMemTransaction::GetTitle() const {
  if (const std::string* title = FindUnsavedTitle()) return *title;
  return GetMaster() ? GetMaster()->GetTitle() : std::string();
}

void CMemTransaction::SetTitle(std::string_view title) {
  GetTopLevel().title = title.substr(0, kMaxTitle);
  GetTopLevel().changed = true;
}

void CMemTransaction::FlushCache() {
  if (GetCallbacks()) GetCallbacks()->FlushCache();
}

LanguageInfo* CMemTransaction::GetLanguageInfo() const {
  return GetMaster() ? GetMaster()->GetLanguageInfo() : nullptr;
}

}  // namespace storage
