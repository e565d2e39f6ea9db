#include "engine/storage/infobase_file/page_file_transaction.h"

#include <pthread.h>

#include <algorithm>
#include <cstring>
#include <utility>

#include "common/exception.h"
#include "engine/storage/encoding/varint.h"
#include "engine/storage/infobase_file/active_user_table_lock.h"
#include "engine/storage/infobase_file/nested_transaction_state.h"
#include "engine/storage/infobase_file/share_time.h"
#include "language/enu/strings.h"

namespace storage {

using common::CException;

namespace {

constexpr char kWordCountValue[] = "pwc";

// Whether this process was created by `fork` after this library was loaded. Only then do changes check the
// process ID. Reading it for each change in every process would take too long.
bool isForked = false;
[[maybe_unused]] const int forkHandler = pthread_atfork(nullptr, nullptr, [] { isForked = true; });

}  // namespace

CPageFileTransaction::CPageFileTransaction(CPageFileView& view, CTransaction* master, const Options& options)
    : CTransaction(master),
      view_(view),
      userName_(options.userName),
      openType_(std::min(options.openType, view.GetAccess())),
      internal_(options.internal),
      disconnect_(options.disconnect),
      version_(view.GetVersion()),
      space_(view, [this](uint32_t page) {
        return FindPrivateCopy(page) != 0 || GetTopLevel().freed.contains(page);
      }) {
  CreateServices();
  if (!internal_ && openType_ != kOpenForReading) user_ = view_.RegisterUser(userName_);
  view_.AddCacheNotifyClass(this);
}

CPageFileTransaction::~CPageFileTransaction() {
  if (view_.IsInheritedFromParentProcess())
    MarkFailed();  // keeps the user's entry, which belongs to the process that has opened the file
  try {
    // Restore a lost connection first. Otherwise, the user can't be removed from the user table.
    if (user_ != 0) view_.Reconnect();
  } catch (const CException&) {
  }
  view_.RemoveCacheNotifyClass(this);
  try {
    Rollback(true);
  } catch (const CException&) {
  }
  DestroyCallbacks();
  DropAllLevels();
  if (user_ != 0) {
    EndEditing();
    UnregisterUser();
  }
  if (disconnect_) view_.Disconnect(openType_);
}

// Removes the user from the user table. If this fails, the user seems to have crashed, and the next program
// removes the entry.
void CPageFileTransaction::UnregisterUser() noexcept {
  const uint16_t user = std::exchange(user_, uint16_t{0});
  try {
    view_.UnregisterUser(user);
  } catch (const CException&) {
    view_.ReleaseUserLocks(user);
  }
}

// ---- Levels.

void CPageFileTransaction::CheckHasNotFailed() const {
  if (hasFailed_ || (isForked && GetDepth() <= 1 && view_.IsInheritedFromParentProcess()))
    CException::Throw(TAV_FAILED, msg::kNoLongerEdited, {view_.GetPath()});
}

CPageFileTransaction::Level& CPageFileTransaction::GetTopLevel() {
  if (levels_.empty()) throw CException(TAV_FAILED, "A transaction was changed outside its levels.");
  return *levels_.back();
}

uint16_t CPageFileTransaction::StartSubtransaction() {
  CheckHasNotFailed();
  if (internal_ || (view_.IsNew() && !levels_.empty())) {
    ++levelsWithoutRollback_;
    if (GetCallbacks()) GetCallbacks()->StartTransactionLevel();
    return GetDepth();
  }
  auto level = std::make_unique<Level>();
  if (levels_.empty()) {
    version_ = view_.GetVersion();
    if (hasWriteControl_) level->roots = view_.GetSavedRoots();
  } else {
    level->roots = GetTopLevel().roots;
    level->freed = GetTopLevel().freed;
    level->undoStart = backup_ ? backup_->GetPos() : CBackupFile::kFirstRecord;
    level->firstItemLock = itemLocks_.GetEndOffset();
  }
  levels_.push_back(std::move(level));
  if (GetCallbacks()) GetCallbacks()->StartTransactionLevel();
  return GetDepth();
}

uint16_t CPageFileTransaction::Commit(common::CompletionProc progress, void* user) {
  CheckHasNotFailed();
  const DisableTimeSharing off(*this);
  const Report report(progress, user);
  if (levelsWithoutRollback_ == 0 && levels_.size() <= 1) {
    Save(report);
  } else {
    if (GetCallbacks()) GetCallbacks()->Commit();
    report(1);
    if (levelsWithoutRollback_ != 0)
      --levelsWithoutRollback_;
    else
      EndInnerLevel(true);
  }
  report(99);
  return GetDepth();
}

uint16_t CPageFileTransaction::Rollback(bool allLevels) {
  const DisableTimeSharing off(*this);
  do {
    if (GetCallbacks()) GetCallbacks()->Rollback();
    if (levelsWithoutRollback_ != 0) {
      --levelsWithoutRollback_;
    } else if (levels_.size() > 1) {
      EndInnerLevel(false);
    } else {
      DropAllLevels();
      EndEditing();
    }
  } while (allLevels && GetDepth() != 0);
  return GetDepth();
}

void CPageFileTransaction::EndInnerLevel(bool commit) {
  Level& top = *levels_.back();
  Level& below = *levels_[levels_.size() - 2];
  if (commit) {
    for (PageId page : top.pages.GetPages()) {
      const uint32_t number = PageCache::GetKey(page);
      PageCache::CommitPageChanges(page, below.pages);
      below.pages.SetKey(page, number);
    }
    for (uint32_t number : top.freed)
      if (PageId page = below.pages.Find(number); page != 0 && !PageCache::HasPageCopy(page))
        PageCache::Free(page);
    below.freed = std::move(top.freed);
    below.roots = std::move(top.roots);
    if (levels_.size() > 2) below.taken.insert(below.taken.end(), top.taken.begin(), top.taken.end());
    if (top.title) below.title = std::move(top.title);
    below.changed |= top.changed;
  } else {
    for (PageId page : top.pages.GetPages()) {
      if (!PageCache::HasPageCopy(page)) continue;
      const uint32_t number = PageCache::GetKey(page);
      PageCache::RestorePageCopy(page);
      PageCache::GetOwner(page)->SetKey(page, number);
    }
    wordCount_.reset();
    for (uint32_t number : top.taken) space_.ReturnUnusedPage(number);
    ReleaseItemLocks(top.firstItemLock);
    if (backup_) backup_->SetPos(top.undoStart);
  }
  levels_.pop_back();
}

void CPageFileTransaction::DropAllLevels() noexcept {
  wordCount_.reset();
  levels_.clear();
  levelsWithoutRollback_ = 0;
}

uint16_t CPageFileTransaction::CommitToParent(engine::CInfobase* infobase, common::CompletionProc progress,
                                              void* user) {
  const DisableTimeSharing off(*this);
  // Moving the data to the master also changes pages of this transaction. The rollback below discards these
  // changes.
  StartSubtransaction();
  try {
    if (GetCallbacks()) GetCallbacks()->CommitToMaster(infobase, progress, user);
  } catch (...) {
    Rollback();
    throw;
  }
  return Rollback();
}

// ---- Write control.

void CPageFileTransaction::GetWriteControl() {
  CheckHasNotFailed();
  if (hasWriteControl_) return;
  if (user_ == 0) throw CException(TAV_FAILED, "A transaction that only reads was to change its file.");
  if (view_.MustFlushToDisk()) CreateBackup();  // for lock files, `LogLockFile` does this
  view_.GetEditControl(user_);
  SetWriteControl(true);
  version_ = view_.GetVersion();
  for (auto& level : levels_) level->roots = view_.GetSavedRoots();
  space_.ReadHeader();
  if (view_.IsNew() && !levels_.empty() && !levels_[0]->newPages) {
    levels_[0]->newPages = std::make_unique<PageOwner>(PageKind::kSaved, static_cast<PageSaver*>(this));
    levels_[0]->firstNewPage = view_.GetFileSizeInPages();
  }
}

void CPageFileTransaction::SetWriteControl(bool hasWriteControl) noexcept {
  if (hasWriteControl_ != hasWriteControl) view_.isOnlyEditor_ = hasWriteControl;
  hasWriteControl_ = hasWriteControl;
}

bool CPageFileTransaction::HasUnsavedChanges() const {
  return std::any_of(levels_.begin(), levels_.end(), [](auto& level) { return level->changed; });
}

void CPageFileTransaction::ReleaseWriteControl() {
  if (!hasWriteControl_ || HasUnsavedChanges()) return;
  space_.Cancel();
  SetWriteControl(false);
  view_.ReleaseEditControl(user_);
  KeepOnlyItemLocks();
}

// Must be called before every change. Throws TAV_CHANGED if another program has saved since this transaction
// read the file, because the change would be based on an old state.
void CPageFileTransaction::PrepareToWrite() {
  Level& top = GetTopLevel();
  if (!hasWriteControl_) {
    const uint32_t version = version_;
    GetWriteControl();
    if (version_ != version) {
      view_.NotifyStampDate();
      CException::Throw(TAV_CHANGED, msg::kStampOutOfDate, {view_.GetPath()});
    }
  }
  top.changed = true;
}

bool CPageFileTransaction::ChangeAccess(TAV_OPENTYPE access) {
  CheckHasNotFailed();
  if (access == openType_) return true;
  const bool isEditor = access != kOpenForReading;
  if (!isEditor && HasUnsavedChanges()) return false;
  const bool needsUser = isEditor && user_ == 0;
  if (needsUser && view_.CanWrite()) {
    view_.TestUserConnections(0, access);  // frees slots in case the user table is full of crashed users
  } else if (needsUser) {
    view_.CheckMayWrite();
    view_.TryReopenForWriting();
  }
  if (needsUser && view_.CanWrite()) user_ = view_.RegisterUser(userName_);
  if (!view_.ChangeAccess(openType_, access, user_)) {
    if (needsUser && user_ != 0) UnregisterUser();
    return false;
  }
  openType_ = access;
  if (isEditor && user_ == 0) user_ = view_.RegisterUser(userName_);
  if (!isEditor && user_ != 0) {
    EndEditing();
    UnregisterUser();
  }
  return true;
}

void CPageFileTransaction::ChangeUserName(std::string_view name) {
  userName_ = name;
  if (user_ != 0) view_.SetUserName(user_, name);
}

// ---- Pages.

PageId CPageFileTransaction::FindPrivateCopy(uint32_t pageNumber) const {
  for (auto level = levels_.rbegin(); level != levels_.rend(); ++level)
    if (PageId page = (*level)->Find(pageNumber)) return page;
  return 0;
}

PageHandle CPageFileTransaction::MakeHandle(uint32_t pageNumber, PageLock page, bool writable) {
  uint8_t* bytes = page.Bytes();
  return {this, pageNumber, bytes, page.Detach(), writable};
}

void CPageFileTransaction::ReleasePage(const PageHandle& page) noexcept {
  PageCache::Unlock(static_cast<PageId>(page.CacheId()));
}

uint32_t CPageFileTransaction::GetPageLockCount(const PageHandle& page) const {
  return PageCache::GetLockCount(static_cast<PageId>(page.CacheId()));
}

PageHandle CPageFileTransaction::GetPage(uint32_t pageNumber, Intent intent) {
  if (GetTimeObj()) GetTimeObj()->CallTimeSlice();
  if (intent == Intent::kWrite) {
    PrepareToWrite();
    return MakeHandle(pageNumber, GetPrivateCopy(pageNumber), true);
  }
  if (PageId page = FindPrivateCopy(pageNumber)) return MakeHandle(pageNumber, PageLock(page), false);
  PageLock page = ReadSharedPage(pageNumber);
  if (intent == Intent::kReadOnce) view_.DropCachedPage(pageNumber);
  return MakeHandle(pageNumber, std::move(page), false);
}

PageLock CPageFileTransaction::GetPrivateCopy(uint32_t pageNumber) {
  Level& top = GetTopLevel();
  if (PageId page = top.Find(pageNumber)) return PageLock(page);
  if (PageId page = FindPrivateCopy(pageNumber)) {
    PageCache::SavePageCopy(page, top.pages);
    top.pages.SetKey(page, pageNumber);
    return PageLock(page);
  }
  if (pageNumber < kFirstDataPage || top.freed.contains(pageNumber))
    CException::Throw(TAV_FAILED, msg::kDamagedInfobase, {view_.GetPath(), pageNumber});
  return view_.GetPageForWriting(pageNumber, top.GetPageOwner(pageNumber), backup_.get());
}

// Returns a page as it was in the version that this transaction sees. If the page in the file is newer, it
// belongs to a save that is still in progress and may be undone, so this function waits. If that save is
// completed, this throws TAV_CHANGED, and the caller must start the entire operation again.
PageLock CPageFileTransaction::ReadSharedPage(uint32_t pageNumber) {
  const auto read = [&] {
    try {
      return view_.GetPage(pageNumber);
    } catch (const CException& failure) {
      // The file no longer contains the page, or another edition was copied over the file. Load the new state
      // before the caller starts the operation again.
      if (failure.GetCode() == TAV_CHANGED) {
        view_.FlushCache(false);
        ResetVersion();
        view_.NotifyStampDate();
      }
      throw;
    }
  };
  PageLock page = read();
  if (GetStamp(page.Bytes()) <= version_) return page;
  int roundsWithoutSave = 0;
  for (RetryTimer timer(5 * GetTimeoutMilliseconds(), 3);;) {
    page = PageLock();
    view_.DropCachedPage(pageNumber);
    // If this is the view's own transaction, `FlushCache` changes `version_`. Therefore, remember the old
    // value.
    const uint32_t seen = version_;
    if (view_.CountConnections(false, kUserSaving) == 0)
      ++roundsWithoutSave;
    else if (view_.isOnlyEditor_)
      // A callback that is called during a save of this program has tried to read the page. The save can't
      // continue until the callback returns, so waiting would be useless.
      CException::Throw(TAV_REFUSED, msg::kRefusedDuringQuery);
    else
      view_.TestUserConnections();
    // Check all crashed users again, because this page may come from one of their saves.
    view_.harmlessCrashedUsers_.reset();
    view_.DropStaleCachedContent();
    view_.AskWhetherToKeepWaiting();
    view_.FlushCache(false);
    if (view_.GetVersion() != seen) {
      version_ = view_.GetVersion();
      view_.NotifyStampDate();
      if (view_.GetAccess() < kOpenWithoutItemLocks)
        CException::Throw(TAV_CHANGED, msg::kStampOutOfDate, {view_.GetPath()});
    }
    page = read();
    if (GetStamp(page.Bytes()) <= version_) return page;
    // If nobody is saving, and the page is still newer than the header, it is damaged.
    if (roundsWithoutSave == 3 || !timer.WaitForRetry()) break;
  }
  page = PageLock();
  view_.DropCachedPage(pageNumber);
  CException::Throw(TAV_FAILED, msg::kDamagedInfobase, {view_.GetPath(), pageNumber});
}

PageHandle CPageFileTransaction::NewPage() {
  PrepareToWrite();
  Level& top = GetTopLevel();
  uint32_t number;
  if (top.freed.empty()) {
    number = space_.AllocatePage();
    if (levels_.size() > 1) top.taken.push_back(number);
  } else {
    // Reuse a page that was freed in this level. Its old image is already in the undo file.
    number = *top.freed.begin();
    top.freed.erase(top.freed.begin());
    if (FindPrivateCopy(number) != 0) {
      PageLock page = GetPrivateCopy(number);
      std::memset(page.Bytes(), 0, kPageSize);
      return MakeHandle(number, std::move(page), true);
    }
  }
  return MakeHandle(number, PageLock(AllocatePrivateCopy(number)), true);
}

PageId CPageFileTransaction::AllocatePrivateCopy(uint32_t pageNumber) {
  PageOwner& owner = GetTopLevel().GetPageOwner(pageNumber);
  const PageId page = owner.Allocate();
  owner.SetKey(page, pageNumber);
  return page;
}

void CPageFileTransaction::DeletePage(PageHandle page) {
  const uint32_t number = page.PageNumber();
  page.Release();
  PrepareToWrite();
  // `GetPrivateCopy` writes the old image of the page to the undo file, so that the page can be reused.
  GetPrivateCopy(number);
  Level& top = GetTopLevel();
  const PageId deleted = top.Find(number);
  if (!PageCache::HasPageCopy(deleted) && PageCache::GetLockCount(deleted) == 0) PageCache::Free(deleted);
  top.freed.insert(number);
}

PageRun CPageFileTransaction::ReservePages(uint32_t maxCount) {
  PrepareToWrite();
  // Reuse freed pages only in a new file. In an existing file, a rollback may have to restore their old
  // content.
  if (view_.IsNew() && !GetTopLevel().freed.empty()) {
    PageRun run{NewPage().PageNumber(), 1};
    for (; run.count < maxCount && GetTopLevel().freed.contains(run.first + run.count); ++run.count)
      NewPage();
    return run;
  }
  const PageRun run = space_.AllocatePages(std::clamp(maxCount, 1u, 65535u));
  for (uint32_t i = 0; i < run.count; ++i) {
    AllocatePrivateCopy(run.first + i);
    if (levels_.size() > 1) GetTopLevel().taken.push_back(run.first + i);
  }
  return run;
}

void CPageFileTransaction::CancelPageReservation(PageRun unused) {
  for (uint32_t i = unused.count; i-- != 0;) {
    const uint32_t number = unused.first + i;
    const PageId page = GetTopLevel().Find(number);
    if (page == 0) continue;
    PageCache::Free(page);
    std::erase(GetTopLevel().taken, number);
    space_.ReturnUnusedPage(number);
  }
}

// Called by the page cache when it needs the memory of a page that belongs to a new file.
void CPageFileTransaction::SavePage(PageId id, uint32_t pageNumber) {
  PageHandle page = MakeHandle(pageNumber, PageLock(id), true);
  if (PageFlushProc flush = GetPageFlushProc(GetPageKind(page.Bytes()))) flush(*this, page);
  SetStamp(page.WritableBytes(), version_);
  view_.WritePage(pageNumber, page.Bytes());
}

// ---- Root pages and title.

const RootPageTable& CPageFileTransaction::GetRoots() const {
  return hasWriteControl_ && !levels_.empty() ? levels_.back()->roots : view_.GetSavedRoots();
}

void CPageFileTransaction::SetAddress(YELLOW_NAME name, uint32_t page) {
  PrepareToWrite();
  GetTopLevel().roots.addresses[name] = page;
}

void CPageFileTransaction::SetStream(YELLOW_STREAM name, VHANDLE stream) {
  PrepareToWrite();
  GetTopLevel().roots.streams[name] = stream;
}

std::string CPageFileTransaction::GetTitle() const {
  for (auto level = levels_.rbegin(); level != levels_.rend(); ++level)
    if ((*level)->title) return *(*level)->title;
  return view_.GetTitle();
}

void CPageFileTransaction::SetTitle(std::string_view title) {
  PrepareToWrite();
  GetTopLevel().title = title.substr(0, kMaxTitle);
}

// ---- Changes by other programs.

void CPageFileTransaction::FlushCache() {
  view_.FlushCache(false);
  PageCacheFlushed();
}

void CPageFileTransaction::PageCacheFlushed() {
  wordCount_.reset();
  if (GetCallbacks()) GetCallbacks()->FlushCache();
}

// Called after the file has been opened again because its connection was lost. All writes that were not
// flushed may be missing, such as the latest records in the undo file and the user's position in the queue.
// Therefore, the next save needs a new undo file, and the user must join the queue again.
void CPageFileTransaction::OnReconnected(bool isOurs) {
  if (user_ == 0) return;
  if (!isOurs || !view_.GetUserInfo(user_)) return MarkFailed();
  needsNewBackup_ = backup_ != nullptr;
  ActiveUserTableLock users(view_);
  users.Dequeue(user_);
  users.SetState(user_, kUserRegistered);
  users.Write();
}

int64_t CPageFileTransaction::GetMyWordCount() {
  if (!wordCount_) {
    wordCount_ = 0;
    if (GetCallbacks()) {
      if (auto value = GetCallbacks()->ReadValue(kWordCountValue)) {
        common::ByteReader in(*value);
        wordCount_ = static_cast<int64_t>(ReadVarint64(in));
      }
    }
  }
  return *wordCount_;
}

void CPageFileTransaction::UpdateWordCount(int64_t delta) {
  wordCount_.reset();
  const int64_t words = GetMyWordCount() + delta;
  common::ByteWriter out;
  WriteVarint(out, static_cast<uint64_t>(words));
  if (GetCallbacks()) GetCallbacks()->SaveValue(kWordCountValue, out.Get());
  wordCount_ = words;
}

}  // namespace storage
