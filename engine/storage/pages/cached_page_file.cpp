#include "engine/storage/pages/cached_page_file.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "common/exception.h"
#include "language/enu/strings.h"
#include "platform/clock.h"

namespace storage {

void CachedPageFile::Construct(const std::string& path, const PageFileOptions& options) {
  PageFile::Construct(path, options);
  pages_ = std::make_unique<PageOwner>(PageKind::kRead);
  SetSavedState(GetTransData());
}

// A stamp is the lower half of the version that has changed a page of the class: after many saves the same
// one may stand for a later version.
bool CachedPageFile::IsNewerThanCached(uint16_t stamp, const TransData& currentState) const {
  return static_cast<uint16_t>(stamp - state_.version - 1) < currentState.version - state_.version;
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
}

// Reads this page and some behind it in one access, as many as were read one after another before it: the
// reader is likely to go on. Pages that such a reader has left far behind are dropped.
void CachedPageFile::PrefetchPages(uint32_t firstPage) {
  constexpr uint32_t kMaxPrefetch = 8, kKeptPages = 4096;
  const uint32_t pagesJustRead = firstPage == lastRead_.first + lastRead_.count ? lastRead_.count : 0;
  uint32_t count = 1;
  while (count < kMaxPrefetch && count < firstPage &&
         (count <= pagesJustRead || pages_->Find(firstPage - count)) && !pages_->Find(firstPage + count))
    ++count;
  lastRead_ = {firstPage, count};
  if (count == 1) return;
  if (count == kMaxPrefetch && firstPage > kKeptPages + 2 * kMaxPrefetch)
    for (uint32_t i = 0; i < 2 * kMaxPrefetch; ++i) DropPage(firstPage - kKeptPages - i);

  // Memory comes first: making room may write pages of this very file.
  std::array<PageLock, kMaxPrefetch> pages;
  for (uint32_t i = 0; i < count; ++i) pages[i] = PageLock(pages_->Allocate());
  if (!prefetchBuffer_) prefetchBuffer_.reset(new uint8_t[kMaxPrefetch * kPageSize]);
  count = ReadAhead(firstPage, {prefetchBuffer_.get(), count * kPageSize});
  for (uint32_t i = 0; i < count; ++i) {
    const uint8_t* const bytes = &prefetchBuffer_[i * kPageSize];
    if (GetStamp(bytes) > state_.version) continue;  // written by a save that is not finished
    memcpy(pages[i].Bytes(), bytes, kPageSize);
    pages_->SetKey(pages[i].Id(), firstPage + i);
  }
}

// What others save in the known state shows by its pages: whoever began again at each new version might never
// end.
//
// The header is read so seldom that this takes less than a hundredth of the time, also in a slow network
// folder.
bool CachedPageFile::IsReplacedByOtherEdition() {
  const uint64_t start = platform::GetMonotonicMicroseconds();
  if (start < nextEditionCheck_ || !CanOthersWritePages()) return false;
  uint64_t shortestPause = 100'000;  // in microseconds
  TransData now = state_;
  try {
    file_.DropStaleContent();
    now = GetTransData();
  } catch (const common::CException&) {
    shortestPause = 0;  // an edition may just be on its way; else whoever needs the file says what is wrong
  }
  const uint64_t end = platform::GetMonotonicMicroseconds();
  nextEditionCheck_ = end + std::clamp<uint64_t>(200 * (end - start), shortestPause, 10'000'000);
  if (now.version == state_.version) return false;
  bool isOtherEdition = now.version - state_.version > UINT16_MAX;  // or later than the stamps can tell
  for (size_t i = 0; i < now.stamps.size(); ++i)
    isOtherEdition |= now.stamps[i] != state_.stamps[i] && !IsNewerThanCached(now.stamps[i], now);
  return isOtherEdition;
}

PageLock CachedPageFile::GetPage(uint32_t pageNumber) {
  if (PageId cached = pages_->Find(pageNumber)) return PageLock(cached);
  if (IsReplacedByOtherEdition()) common::CException::Throw(TAV_CHANGED, msg::kStampOutOfDate, {GetPath()});
  PrefetchPages(pageNumber);
  if (PageId cached = pages_->Find(pageNumber)) return PageLock(cached);
  PageLock page(pages_->Allocate());
  ReadPage(pageNumber, page.Bytes());
  pages_->SetKey(page.Id(), pageNumber);
  return page;
}

PageLock CachedPageFile::GetPageForWriting(uint32_t pageNumber, PageOwner& owner, CBackupFile* backup) {
  const PageId copy = owner.Allocate();
  try {
    PageLock page(copy);
    if (PageId cached = pages_->Find(pageNumber)) {
      memcpy(page.Bytes(), PageLock(cached).Bytes(), kPageSize);
    } else {
      ReadPage(pageNumber, page.Bytes());
    }
    if (backup) LogPage(pageNumber, page.Bytes(), *backup);
    owner.SetKey(copy, pageNumber);
    return page;
  } catch (...) {
    PageCache::Free(copy);
    throw;
  }
}

void CachedPageFile::DropPage(uint32_t pageNumber) {
  if (!pages_) return;
  if (PageId cached = pages_->Find(pageNumber)) pages_->RemoveKey(cached);
}

}  // namespace storage
