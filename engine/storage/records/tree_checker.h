// Finds out whether what is stored in the pages of a transaction hangs together.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "engine/storage/records/btree.h"
#include "engine/storage/records/record_store.h"

namespace storage {

// Shown every tree and every record, it walks all of them and collects what is wrong: pages with two owners,
// keys out of order, links that do not agree, blocks that no record names. It never throws for damage.
class TreeChecker {
 public:
  explicit TreeChecker(CTransaction& transaction) : transaction_(transaction) {}

  void CheckTree(const CBPlusTree& tree);
  void CheckRecord(VSTREAM_PARTITION partition, VHANDLE record);
  // Last: the lists of pages with room, and the blocks of every page seen.
  void CheckRecordStore();

  void Add(std::string problem) { problems_.push_back(std::move(problem)); }
  const std::vector<std::string>& Problems() const { return problems_; }
  // The pages seen, each with the kind of its page.
  const std::map<uint32_t, uint16_t>& Pages() const { return pages_; }

 private:
  struct TreeWalk;

  template <typename Work>
  void RunCheck(Work check);
  void Require(bool condition, uint32_t page, const char* problem);
  bool ClaimPage(uint32_t page, uint16_t kind);
  void CheckPage(TreeWalk& walk, uint32_t pageNumber, size_t depth, common::Bytes minKey,
                 common::Bytes maxKey);
  void CheckLeaf(TreeWalk& walk, const PageHandle& page, common::Bytes minKey, common::Bytes maxKey);
  void CheckList(uint32_t head, uint16_t kind, size_t minRoom, std::set<uint32_t>& listedPages);

  CTransaction& transaction_;
  std::vector<std::string> problems_;
  std::map<uint32_t, uint16_t> pages_;
  std::map<uint32_t, std::vector<bool>> usedSlots_;  // the slots of each record page that a record has
};

}  // namespace storage
