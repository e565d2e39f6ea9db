// Gives out pages of a file to the user who may save it, free ones first, and takes back what he frees.
//
// A free page: 0 u16 1   4 u32 version   8 u32 next free page, 0 at the end of the chain
//
// `Take` makes the file longer when it has no free page, but changes only memory otherwise: an edit that is
// given up leaves the free pages as they were. `Store` writes the header before a save writes its first page.
// Freed pages join the chain only after the save. A crash before that loses them, but a page that is in use
// never gets into the chain.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "engine/storage/pages/page_file.h"
#include "engine/storage/pages/transaction.h"

namespace storage {

class PageSpace {
 public:
  // `isInUse` says whether the caller has taken a page already: a damaged chain may offer it again.
  PageSpace(PageFile& file, std::function<bool(uint32_t)> isInUse)
      : file_(file), isInUse_(std::move(isInUse)) {}

  void ReadHeader();  // reads the header, with edit control
  uint32_t TakePage();
  PageRun TakePages(uint32_t count);
  void ReturnPage(uint32_t page);  // one that was taken and is not needed

  void Store();  // the header agrees with what was taken
  // When the save is finished: frees these pages and those given back. `flush` is called in between.
  void Free(std::vector<uint32_t> pages, uint32_t version, const std::function<void()>& flush);
  void Cancel() noexcept;  // forgets what was taken

 private:
  uint32_t GetReserved();
  uint32_t Grow(uint32_t count);
  uint32_t TakeFreePage();  // 0: none
  void TruncateToUsedPages();

  PageFile& file_;
  std::function<bool(uint32_t)> isInUse_;
  uint32_t pageCount_ = 0;          // in use
  uint32_t storedPageCount_ = 0;    // in use by the header
  uint32_t reservedPageCount_ = 0;  // pages that the file has room for
  uint32_t firstFree_ = 0;
  bool changed_ = false;
  std::vector<uint32_t> returned_;
};

}  // namespace storage
