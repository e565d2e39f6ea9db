#include "engine/storage/infobase_file/page_allocator.h"

#include <algorithm>
#include <array>
#include <limits>

#include "common/byte_reader_and_writer.h"
#include "common/exception.h"
#include "language/enu/strings.h"

namespace storage {

namespace {

constexpr uint32_t kMaxPages = std::numeric_limits<uint32_t>::max();

}  // namespace

void PageAllocator::ReadHeader() {
  const FileData data = file_.GetFileData();
  pageCount_ = storedPageCount_ = data.pageCount;
  firstFree_ = data.firstFreePage;
  reservedPageCount_ = GetReservedPageCount();
  changed_ = false;
  returned_.clear();
}

uint32_t PageAllocator::GetReservedPageCount() {
  return static_cast<uint32_t>(std::min<uint64_t>(file_.GetSize(), kMaxPages));
}

uint32_t PageAllocator::AllocatePage() {
  if (!returned_.empty()) {
    const uint32_t page = returned_.back();
    returned_.pop_back();
    return page;
  }
  changed_ = true;
  if (const uint32_t page = TakeFreePage()) return page;
  return GrowFile(1);
}

PageRun PageAllocator::AllocatePages(uint32_t pageCount) {
  changed_ = true;
  return {GrowFile(pageCount), pageCount};
}

// Takes the first page from the chain of free pages. Returns 0 if there is none. Also returns 0 if the page
// is damaged or not free. In this case, the rest of the chain is not used until the infobase is optimized.
uint32_t PageAllocator::TakeFreePage() {
  const uint32_t page = firstFree_;
  if (page == 0) return 0;
  firstFree_ = 0;
  if (page < kFirstDataPage || page >= pageCount_ || isInUse_(page)) return 0;
  std::array<uint8_t, kPageSize> bytes;
  try {
    file_.ReadPage(page, bytes.data());
  } catch (const common::CException&) {
    return 0;
  }
  const uint32_t next = common::LoadLittleEndian<uint32_t>(&bytes[8]);
  if (GetPageKind(bytes.data()) != kFreePage) return 0;
  if (next != 0 && (next < kFirstDataPage || next >= pageCount_)) return 0;
  firstFree_ = next;
  return page;
}

uint32_t PageAllocator::GrowFile(uint32_t pageCount) {
  const uint64_t needed = uint64_t{pageCount_} + pageCount;
  if (needed > kMaxPages) {
    const uint64_t bytes = needed * kPageSize;
    common::CException::ThrowSystem(TAV_FAILED, platform::kDiskFull, msg::kCannotResize,
                                    {bytes >> 32, bytes & 0xFFFFFFFF, file_.GetPath()});
  }
  // Check the size again. If a longer edition of the infobase was copied over the file, it must not be
  // truncated.
  if (needed > reservedPageCount_) reservedPageCount_ = GetReservedPageCount();
  if (needed > reservedPageCount_) {
    // Reserve as many additional pages as this save has needed so far. This keeps the time per page constant.
    // The number of unused pages, which must be cut off again, is never higher than the number of pages that
    // the save has needed.
    const uint64_t ahead = std::min(needed - storedPageCount_ - 1, uint64_t{16384});
    uint32_t size = static_cast<uint32_t>(std::min<uint64_t>(needed + ahead, kMaxPages));
    try {
      file_.SetSize(size);
    } catch (const common::CException&) {
      // The disk is almost full. Try again without reserving additional pages.
      size = static_cast<uint32_t>(needed);
      file_.SetSize(size);
    }
    reservedPageCount_ = size;
  }
  return std::exchange(pageCount_, static_cast<uint32_t>(needed));
}

void PageAllocator::ReturnUnusedPage(uint32_t page) {
  if (page + 1 == pageCount_ && page >= storedPageCount_)
    --pageCount_;
  else
    returned_.push_back(page);
}

void PageAllocator::Store() {
  if (!changed_) return;
  auto lock = file_.LockRegion(kFileDataRegion);
  FileData data = file_.GetFileData();
  data.pageCount = pageCount_;
  data.firstFreePage = firstFree_;
  file_.SetFileData(data);
  storedPageCount_ = pageCount_;
  changed_ = false;
}

void PageAllocator::Free(std::vector<uint32_t> pages, uint32_t version, const std::function<void()>& flush) {
  pages.insert(pages.end(), returned_.begin(), returned_.end());
  returned_.clear();
  std::sort(pages.begin(), pages.end());
  while (!pages.empty() && pages.back() + 1 == pageCount_) {
    pages.pop_back();
    --pageCount_;
    changed_ = true;
  }
  if (!pages.empty()) {
    PageFile::Writer writer(file_);
    std::array<uint8_t, kPageSize> bytes{};
    common::StoreLittleEndian(&bytes[0], kFreePage);
    SetStamp(bytes.data(), version);
    uint32_t next = firstFree_;
    for (uint32_t page : pages) {
      common::StoreLittleEndian(&bytes[8], next);
      writer.Write(page, bytes.data());
      next = page;
    }
    writer.Finish();
    Store();
    flush();
    firstFree_ = next;
    changed_ = true;
    Store();
  } else if (changed_) {
    Store();
    flush();
  }
  TruncateToUsedPages();
}

// Cuts unused pages off the end of the file, unless there are only a few. Those are kept for the next save,
// because truncating a file takes a long time. If another edition was copied over the file, the file is not
// changed.
void PageAllocator::TruncateToUsedPages() {
  if (reservedPageCount_ <= storedPageCount_ + 4 + storedPageCount_ / 256 ||
      file_.GetFileData().pageCount != storedPageCount_)
    return;
  file_.SetSize(storedPageCount_);
  reservedPageCount_ = storedPageCount_;
}

void PageAllocator::Cancel() noexcept {
  try {
    TruncateToUsedPages();
  } catch (const common::CException&) {
    // The file stays longer than necessary.
  }
  pageCount_ = storedPageCount_;
  returned_.clear();
  changed_ = false;
}

}  // namespace storage
