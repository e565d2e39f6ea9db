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
  void CheckStore();

  void Add(std::string problem) { problems_.push_back(std::move(problem)); }
  const std::vector<std::string>& Problems() const { return problems_; }
  // The pages seen, each with the kind of its page.
  const std::map<uint32_t, uint16_t>& Pages() const { return pages_; }

 private:
  struct TreeWalk;

  template <typename Work>
  void Try(Work work);
  void Require(bool holds, uint32_t page, const char* what);
  bool Claim(uint32_t page, uint16_t kind);
  void CheckPage(TreeWalk& walk, uint32_t number, size_t depth, common::Bytes low, common::Bytes high);
  void CheckLeaf(TreeWalk& walk, const PageHandle& page, common::Bytes low, common::Bytes high);
  void CheckList(uint32_t head, uint16_t kind, size_t leastRoom, std::set<uint32_t>& listed);

  CTransaction& transaction_;
  std::vector<std::string> problems_;
  std::map<uint32_t, uint16_t> pages_;
  std::map<uint32_t, std::vector<bool>> named_;  // the slots of each record page that a record has
};

}  // namespace storage
