// Checks whether the trees and records in a transaction are consistent.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "engine/storage/records/btree.h"
#include "engine/storage/records/record_store.h"

namespace storage {

// Finds pages that are used twice, keys in the wrong order, links that don't match, and blocks that don't
// belong to a record. All trees and records must be passed to the checker, which collects a list of problems.
// Damage never causes an exception.
class BtreeChecker {
 public:
  explicit BtreeChecker(CTransaction& transaction) : transaction_(transaction) {}

  void CheckTree(const CBPlusTree& tree);
  void CheckRecord(VSTREAM_PARTITION partition, VHANDLE record);
  // Checks the lists of pages with free space, and the blocks in all pages that were found before. Call this
  // function last.
  void CheckRecordStore();

  void Add(std::string problem) { problems_.push_back(std::move(problem)); }
  const std::vector<std::string>& Problems() const { return problems_; }
  // Returns the pages that the checks have found so far, with their page types.
  const std::map<uint32_t, uint16_t>& Pages() const { return pages_; }

 private:
  struct TreeWalk;

  template <typename Work>
  void RunCheck(Work check);
  void Require(bool condition, uint32_t page, const char* problem);
  bool MarkPageAsUsed(uint32_t page, uint16_t kind);
  void CheckPage(TreeWalk& walk, uint32_t pageNumber, size_t depth, common::Bytes minKey,
                 common::Bytes maxKey);
  void CheckLeaf(TreeWalk& walk, const PageHandle& page, common::Bytes minKey, common::Bytes maxKey);
  void CheckFreeList(uint32_t head, uint16_t kind, size_t minRoom, std::set<uint32_t>& listedPages);

  CTransaction& transaction_;
  std::vector<std::string> problems_;
  std::map<uint32_t, uint16_t> pages_;
  std::map<uint32_t, std::vector<bool>> usedSlots_;  // for each page, the slots that belong to a record
};

}  // namespace storage
