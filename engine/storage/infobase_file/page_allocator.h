// Allocates pages for the user who has the right to save, and takes back the pages that this user frees. Free
// pages in the file are used first. They form a chain:
//
//   offset  size
//        0     2  page type: 1
//        4     4  version of the save that freed the page
//        8     4  number of the next free page; 0 at the end of the chain
//
// Until `Store` is called, taking pages changes only data in memory, except that the file is made longer if
// it has no free pages. If the changes are discarded, the chain in the file is therefore still intact.
// `Store` updates the file header before a save writes its first page. Pages that were freed are added to the
// chain only after the save. If the program crashes before that, these pages are wasted, but a page that is
// in use never gets into the chain.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "engine/storage/infobase_file/page_file.h"
#include "engine/storage/infobase_file/transaction.h"

namespace storage {

class PageAllocator {
 public:
  // `isInUse` reports whether the caller has already taken a page. This check is necessary because a damaged
  // chain may contain a page twice.
  PageAllocator(PageFile& file, std::function<bool(uint32_t)> isInUse)
      : file_(file), isInUse_(std::move(isInUse)) {}

  void ReadHeader();  // reads the header; only the user who has edit control may call this
  uint32_t AllocatePage();
  PageRun AllocatePages(uint32_t pageCount);
  void ReturnUnusedPage(uint32_t page);  // for a page that was taken but not needed

  void Store();  // updates the header, so that it includes the pages that were taken
  // Frees these pages and the ones passed to `ReturnUnusedPage`. This is called at the end of a save. `flush`
  // is called after the pages are written and before they are added to the chain.
  void Free(std::vector<uint32_t> pages, uint32_t version, const std::function<void()>& flush);
  void Cancel() noexcept;  // makes all pages that were taken available again

 private:
  uint32_t GetReservedPageCount();
  uint32_t GrowFile(uint32_t pageCount);
  uint32_t TakeFreePage();  // returns 0 if there is none
  void TruncateToUsedPages();

  PageFile& file_;
  std::function<bool(uint32_t)> isInUse_;
  uint32_t pageCount_ = 0;          // pages in use, including those that were taken
  uint32_t storedPageCount_ = 0;    // pages in use according to the header
  uint32_t reservedPageCount_ = 0;  // size of the file in pages
  uint32_t firstFree_ = 0;
  bool changed_ = false;
  std::vector<uint32_t> returned_;
};

}  // namespace storage
