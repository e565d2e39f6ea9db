#include "engine/storage/pages/cached_page_file.h"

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
    for (size_t i = 0; i < now.stamps.size(); ++i) {
      if (now.stamps[i] != state_.stamps[i]) pages_->ForgetClass(static_cast<uint8_t>(i));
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

PageLock CachedPageFile::GetPage(uint32_t number) {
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
