#include "engine/storage/infobase_file/cached_page_file.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "common/exception.h"
#include "language/enu/strings.h"
#include "platform/clock.h"

namespace storage {
namespace {

constexpr uint32_t kFarAhead = 60;  // seconds; the clocks of computers often differ by less

}  // namespace

void CachedPageFile::Construct(const std::string& path, const PageFileOptions& options) {
  PageFile::Construct(path, options);
  pages_ = std::make_unique<PageOwner>(PageKind::kRead);
  SetSavedState(GetTransData());
}

// Reports whether pages with this change stamp may have changed since they were cached. The stamp contains
// only the lower 16 bits of the version that last changed the pages. After many saves, an old stamp can
// therefore look like a new one. The function then returns true, although the pages haven't changed.
bool CachedPageFile::IsNewerThanCached(uint16_t stamp, const TransData& currentState) const {
  return static_cast<uint16_t>(stamp - state_.version - 1) < currentState.version - state_.version;
}

bool CachedPageFile::MayVersionRepeat() const {
  return wasVersionFarAheadOfClock_ || state_.version > platform::SecondsSince2000();
}

bool CachedPageFile::FlushCache() {
  TransData now = GetTransData();
  const bool isNewer = now.version != state_.version;
  if (isNewer) {
    for (size_t i = 0; i < now.stamps.size(); ++i)
      if (now.stamps[i] != state_.stamps[i] || IsNewerThanCached(now.stamps[i], now))
        pages_->FreePagesByKey(static_cast<uint8_t>(i));
  } else {
    now.stamps = state_.stamps;
  }
  SetSavedState(now);
  return isNewer;
}

void CachedPageFile::SetSavedState(const TransData& state) {
  state_ = state;
  knownVersion_ = state.version;
  wasVersionFarAheadOfClock_ |= state.version > platform::SecondsSince2000() + kFarAhead;
  checkedPages_.clear();
}

// Reads this page and some of the following ones with a single call. After a longer sequence of consecutive
// pages, more pages are read at once, because the sequence will probably continue. During a long sequence,
// pages that are at least kKeptPages before this one are dropped from the cache.
void CachedPageFile::PrefetchPagesFrom(uint32_t firstPage) {
  constexpr uint32_t kMaxPrefetch = 8, kKeptPages = 4096;
  const uint32_t pagesJustRead = firstPage == lastRead_.first + lastRead_.count ? lastRead_.count : 0;
  uint32_t count = 1;
  while (count < kMaxPrefetch && count < firstPage &&
         (count <= pagesJustRead || pages_->Find(firstPage - count)) && !pages_->Find(firstPage + count))
    ++count;
  lastRead_ = {firstPage, count};
  if (count == 1) return;
  if (count == kMaxPrefetch && firstPage > kKeptPages + 2 * kMaxPrefetch)
    for (uint32_t i = 0; i < 2 * kMaxPrefetch; ++i) DropCachedPage(firstPage - kKeptPages - i);

  // Allocate the memory before reading. To make room, the cache may have to write changed pages to this file,
  // and content that was already read would then be outdated.
  std::array<PageLock, kMaxPrefetch> pages;
  for (uint32_t i = 0; i < count; ++i) pages[i] = PageLock(pages_->Allocate());
  if (!prefetchBuffer_) prefetchBuffer_.reset(new uint8_t[kMaxPrefetch * kPageSize]);
  count = ReadAhead(firstPage, {prefetchBuffer_.get(), count * kPageSize});
  for (uint32_t i = 0; i < count; ++i) {
    const uint8_t* const bytes = &prefetchBuffer_[i * kPageSize];
    if (GetStamp(bytes) > state_.version) continue;  // the page belongs to an unfinished save
    memcpy(pages[i].Bytes(), bytes, kPageSize);
    pages_->SetKey(pages[i].Id(), firstPage + i);
  }
}

// Detects only that another edition of the infobase was copied over the file, not that another program has
// saved. Normal saves are detected when a changed page is read. If this function reported every save, readers
// would have to start again each time, and might never finish.
//
// The file header is read so rarely that this takes less than one percent of the time, even in a slow network
// folder.
bool CachedPageFile::IsReplacedByOtherEdition() {
  const uint64_t start = platform::GetMonotonicMicroseconds();
  if (start < nextEditionCheck_ || !CanOthersWritePages()) return false;
  uint64_t shortestPause = 100'000;  // in microseconds
  TransData now = state_;
  try {
    file_.DropStaleCachedContent();
    now = GetTransData();
  } catch (const common::CException&) {
    // Check again soon, because somebody may be copying a new edition over the file right now. If the file is
    // damaged, the next function that needs it reports this.
    shortestPause = 0;
  }
  // Don't throw if the user is editing. Such a user still needs the cached pages to export the changes.
  if (GetOpenType() == kOpenForReading) CheckContentNotReplaced();
  const uint64_t end = platform::GetMonotonicMicroseconds();
  nextEditionCheck_ = end + std::clamp<uint64_t>(200 * (end - start), shortestPause, 10'000'000);
  if (now.version == state_.version) return false;
  // After more than 65,535 saves, the change stamps can't show which pages have changed. Treat this like
  // another edition.
  bool isOtherEdition = now.version - state_.version > UINT16_MAX;
  for (size_t i = 0; i < now.stamps.size(); ++i)
    isOtherEdition |= now.stamps[i] != state_.stamps[i] && !IsNewerThanCached(now.stamps[i], now);
  return isOtherEdition;
}

PageLock CachedPageFile::GetPage(uint32_t pageNumber) {
  if (PageId cached = pages_->Find(pageNumber)) {
    PageLock page(cached);
    if (isOnlyEditor_) CheckBelongsToFile(pageNumber, page.Bytes());
    return page;
  }
  if (IsReplacedByOtherEdition()) common::CException::Throw(TAV_CHANGED, msg::kStampOutOfDate, {GetPath()});
  PrefetchPagesFrom(pageNumber);
  if (PageId cached = pages_->Find(pageNumber)) return PageLock(cached);
  PageLock page(pages_->Allocate());
  ReadPage(pageNumber, page.Bytes());
  pages_->SetKey(page.Id(), pageNumber);
  return page;
}

// Throws if the cached page doesn't match the page in the file, although the cache and the file have the same
// version number. This happens if a backup is copied over the file after this program has saved, and another
// program's save then gets the same version number. Without this check, the changes of the other program
// would be lost, and the infobase would be damaged.
//
// All pages that are read or changed during a save are checked once. Nothing is checked in new files, because
// nobody else can have saved them. If the folder hides the locks of other machines, nothing is checked
// either, because reading is slow there.
void CachedPageFile::CheckBelongsToFile(uint32_t pageNumber, const uint8_t* cachedPage) {
  if (GetOpenType() == kOpenForCreating || file_.AreLocksHidden()) return;
  if (pageNumber >= checkedPages_.size()) checkedPages_.resize(2 * size_t{pageNumber} + 1);
  if (checkedPages_[pageNumber]) return;
  if (GetStampIfDifferent(pageNumber, cachedPage)) {
    state_.version = UINT32_MAX;  // makes the next `FlushCache` drop all pages
    common::CException::Throw(TAV_FAILED, msg::kRemovedOrReplaced, {GetPath()});
  }
  checkedPages_[pageNumber] = true;
}

// Compares the page in the file with the cached page. If their content differs, returns the version number of
// the page in the file.
std::optional<uint32_t> CachedPageFile::GetStampIfDifferent(uint32_t pageNumber, const uint8_t* cachedPage) {
  if (HasStoredChecksum(pageNumber, cachedPage)) return {};
  // If the save of a crashed program was undone, pages may have a new version number, but the same content.
  constexpr size_t kContent = 8;
  std::array<uint8_t, kPageSize> stored;
  ReadPage(pageNumber, stored.data());
  if (std::equal(stored.begin() + kContent, stored.end(), cachedPage + kContent)) return {};
  return GetStamp(stored.data());
}

bool CachedPageFile::HasPagesOfOtherSave() {
  if (GetOpenType() == kOpenForCreating || file_.AreLocksHidden()) return false;
  const uint32_t pageCount = GetFileData().pageCount;
  const TransData now = GetTransData();
  if (now.version > state_.version) return false;
  const auto isFromOtherSave = [&](PageId page) {
    const uint32_t pageNumber = PageCache::GetKey(page);
    if (pageNumber == 0 || pageNumber >= pageCount) return false;
    try {
      // Higher stamps belong to a save that another program hasn't finished yet.
      const auto stamp = GetStampIfDifferent(pageNumber, PageLock(page).Bytes());
      return stamp && *stamp <= state_.version;
    } catch (const common::CException&) {
      return false;  // the page in the file is damaged
    }
  };
  const bool hasSameRoots =
      now.roots.addresses == state_.roots.addresses && now.roots.streams == state_.roots.streams;
  if (hasSameRoots && std::ranges::none_of(pages_->GetPages(), isFromOtherSave)) return false;
  state_.version = UINT32_MAX;  // makes the next `FlushCache` drop all pages
  return true;
}

PageLock CachedPageFile::GetPageForWriting(uint32_t pageNumber, PageOwner& owner, CBackupFile* backup) {
  const PageId copy = owner.Allocate();
  try {
    PageLock page(copy);
    if (PageId cached = pages_->Find(pageNumber)) {
      memcpy(page.Bytes(), PageLock(cached).Bytes(), kPageSize);
      CheckBelongsToFile(pageNumber, page.Bytes());
    } else {
      ReadPage(pageNumber, page.Bytes());
    }
    if (backup) BackUpPage(pageNumber, page.Bytes(), *backup);
    owner.SetKey(copy, pageNumber);
    return page;
  } catch (...) {
    PageCache::Free(copy);
    throw;
  }
}

void CachedPageFile::DropCachedPage(uint32_t pageNumber) {
  if (!pages_) return;
  if (PageId cached = pages_->Find(pageNumber)) pages_->RemoveKey(cached);
}

}  // namespace storage
