// What one level of changes to a page file holds in memory.
#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "engine/storage/pages/named_roots.h"
#include "engine/storage/pages/page_cache.h"
#include "engine/storage/pages/page_file_transaction.h"

namespace storage {

struct CPageFileTransaction::Level {
  PageOwner pages{PageKind::kWork};  // keyed by their numbers
  // Pages taken for a new file, which may reach it before the save.
  std::unique_ptr<PageOwner> newPages;
  uint32_t firstNewPage = 0;
  std::set<uint32_t> freed;     // the first ones are taken again first
  std::vector<uint32_t> taken;  // by an inner level from the file's free pages
  NamedRoots roots;             // while the transaction has write control
  std::optional<std::string> title;
  bool changed = false;
  uint64_t undoStart = CBackupFile::kFirstRecord;
  size_t firstItemLock = 0;

  PageOwner& GetPageOwner(uint32_t pageNumber) {
    return newPages && pageNumber >= firstNewPage ? *newPages : pages;
  }
  PageId Find(uint32_t pageNumber) { return GetPageOwner(pageNumber).Find(pageNumber); }
};

// Progress of a save.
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
