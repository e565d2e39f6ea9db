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
  TakeOver(GetTransData());
}

// A stamp is the lower half of the version that has changed a page of the class: after many saves the same
// one may stand for a later version.
bool CachedPageFile::IsLaterThanKnown(uint16_t stamp, const TransData& now) const {
  return static_cast<uint16_t>(stamp - state_.version - 1) < now.version - state_.version;
}

bool CachedPageFile::FlushCache() {
  TransData now = GetTransData();
  const bool isNewer = now.version != state_.version;
  if (isNewer) {
    for (size_t i = 0; i < now.stamps.size(); ++i)
      if (now.stamps[i] != state_.stamps[i] || IsLaterThanKnown(now.stamps[i], now))
        pages_->ForgetClass(static_cast<uint8_t>(i));
  } else {
    now.stamps = state_.stamps;
  }
  TakeOver(now);
  return isNewer;
}

void CachedPageFile::TakeOver(const TransData& written) {
  state_ = written;
  knownVersion_ = written.version;
}

// Reads this page and some behind it in one access, as many as were read one after another before it: the
// reader is likely to go on. Pages that such a reader has left far behind are dropped.
void CachedPageFile::CacheAhead(uint32_t first) {
  constexpr uint32_t kMostAhead = 8, kKeptBehind = 4096;
  const uint32_t justRead = first == lastRead_.first + lastRead_.count ? lastRead_.count : 0;
  uint32_t count = 1;
  while (count < kMostAhead && count < first && (count <= justRead || pages_->Find(first - count)) &&
         !pages_->Find(first + count))
    ++count;
  lastRead_ = {first, count};
  if (count == 1) return;
  if (count == kMostAhead && first > kKeptBehind + 2 * kMostAhead)
    for (uint32_t i = 0; i < 2 * kMostAhead; ++i) ForgetPage(first - kKeptBehind - i);

  // Memory comes first: making room may write pages of this very file.
  std::array<PageLock, kMostAhead> pages;
  for (uint32_t i = 0; i < count; ++i) pages[i] = PageLock(pages_->Allocate());
  if (!ahead_) ahead_.reset(new uint8_t[kMostAhead * kPageSize]);
  count = ReadAhead(first, {ahead_.get(), count * kPageSize});
  for (uint32_t i = 0; i < count; ++i) {
    const uint8_t* const bytes = &ahead_[i * kPageSize];
    if (GetStamp(bytes) > state_.version) continue;  // written by a save that is not finished
    memcpy(pages[i].Bytes(), bytes, kPageSize);
    pages_->SetKey(pages[i].Id(), first + i);
  }
}

// What others save in the known state shows by its pages: whoever began again at each new version might never
// end.
//
// The header is read so seldom that this takes less than a hundredth of the time, also in a slow network
// folder.
bool CachedPageFile::IsOtherEdition() {
  const uint64_t start = platform::Microseconds();
  if (start < nextLook_ || !OthersMayWritePages()) return false;
  uint64_t shortestPause = 100'000;  // in microseconds
  TransData now = state_;
  try {
    file_.ForgetOldContent();
    now = GetTransData();
  } catch (const common::CException&) {
    shortestPause = 0;  // an edition may just be on its way; else whoever needs the file says what is wrong
  }
  const uint64_t end = platform::Microseconds();
  nextLook_ = end + std::clamp<uint64_t>(200 * (end - start), shortestPause, 10'000'000);
  if (now.version == state_.version) return false;
  bool isOther = now.version - state_.version > UINT16_MAX;  // or later than the stamps can tell
  for (size_t i = 0; i < now.stamps.size(); ++i)
    isOther |= now.stamps[i] != state_.stamps[i] && !IsLaterThanKnown(now.stamps[i], now);
  return isOther;
}

PageLock CachedPageFile::GetPage(uint32_t number) {
  if (PageId cached = pages_->Find(number)) return PageLock(cached);
  if (IsOtherEdition()) common::CException::Throw(TAV_CHANGED, msg::kStampOutOfDate, {GetPath()});
  CacheAhead(number);
  if (PageId cached = pages_->Find(number)) return PageLock(cached);
  PageLock page(pages_->Allocate());
  ReadPage(number, page.Bytes());
  pages_->SetKey(page.Id(), number);
  return page;
}

PageLock CachedPageFile::GetPageToChange(uint32_t number, PageOwner& owner, CBackupFile* backup) {
  const PageId copy = owner.Allocate();
  try {
    PageLock page(copy);
    if (PageId cached = pages_->Find(number)) {
      memcpy(page.Bytes(), PageLock(cached).Bytes(), kPageSize);
    } else {
      ReadPage(number, page.Bytes());
    }
    if (backup) LogPage(number, page.Bytes(), *backup);
    owner.SetKey(copy, number);
    return page;
  } catch (...) {
    PageCache::Free(copy);
    throw;
  }
}

void CachedPageFile::ForgetPage(uint32_t number) {
  if (!pages_) return;
  if (PageId cached = pages_->Find(number)) pages_->Forget(cached);
}

}  // namespace storage
