#include "engine/storage/pages/cached_page_file.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace storage {

void CachedPageFile::Construct(const std::string& path, const PageFileOptions& options) {
  PageFile::Construct(path, options);
  pages_ = std::make_unique<PageOwner>(PageKind::kRead);
  TakeOver(GetTransData());
}

bool CachedPageFile::FlushCache() {
  TransData now = GetTransData();
  const bool isNewer = now.version != state_.version;
  if (isNewer) {
    // A stamp is the lower half of the version that has changed a page of the class: after many saves the
    // same one may stand for a later version.
    const uint32_t saves = now.version - state_.version;
    for (size_t i = 0; i < now.stamps.size(); ++i) {
      const auto savesBefore = static_cast<uint16_t>(now.stamps[i] - state_.version - 1);
      if (now.stamps[i] != state_.stamps[i] || savesBefore < saves)
        pages_->ForgetClass(static_cast<uint8_t>(i));
    }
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

PageLock CachedPageFile::GetPage(uint32_t number) {
  if (PageId cached = pages_->Find(number)) return PageLock(cached);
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
