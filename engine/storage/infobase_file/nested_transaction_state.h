// The data that a transaction on a page file keeps in memory for each level of nested changes.
#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "engine/storage/infobase_file/page_cache.h"
#include "engine/storage/infobase_file/page_file_transaction.h"
#include "engine/storage/infobase_file/root_page_table.h"

namespace storage {

struct CPageFileTransaction::Level {
  // The pages that were changed in this level. Their keys are the page numbers.
  PageOwner pages{PageKind::kWork};
  // New pages of a file that has never been saved. They may be written to the file even before the first
  // save.
  std::unique_ptr<PageOwner> newPages;
  uint32_t firstNewPage = 0;
  std::set<uint32_t> freed;  // pages freed in this level; the lowest numbers are reused first
  // New pages that were allocated in this level. If the level is rolled back, they become available again.
  // The outermost level doesn't need this list.
  std::vector<uint32_t> taken;
  RootPageTable roots;  // only used while the transaction has write control
  std::optional<std::string> title;
  bool changed = false;
  uint64_t undoStart = CBackupFile::kFirstRecord;
  size_t firstItemLock = 0;

  PageOwner& GetPageOwner(uint32_t pageNumber) {
    return newPages && pageNumber >= firstNewPage ? *newPages : pages;
  }
  PageId Find(uint32_t pageNumber) { return GetPageOwner(pageNumber).Find(pageNumber); }
};

// Reports the progress of a save to the caller.
class CPageFileTransaction::Report {
 public:
  Report(common::CompletionProc progress, void* user) : progress_(progress), user_(user) {}
  void operator()(uint32_t percent, const char* step = "PC-01-00000") const {
    if (progress_) progress_(user_, percent, step);
  }

 private:
  common::CompletionProc progress_;
  void* user_;
};

}  // namespace storage
