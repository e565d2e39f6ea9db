// Finds out whether what is stored in the pages of a transaction hangs together.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "engine/storage/records/btree.h"
#include "engine/storage/records/record_store.h"

namespace storage {

// Shown everything that the pages hold, it walks all of it and collects what is wrong: pages with two owners,
// trees out of order, chains and lists whose links do not agree, blocks that no record names.
class TreeChecker {
 public:
  explicit TreeChecker(CTransaction& transaction) : transaction_(transaction) {}

  void CheckTree(const CBPlusTree& tree);
  void CheckRecord(const CVRTLSession& session, VHANDLE record);
  // Once all trees and records have been shown: the lists of pages with room, and every block of the pages seen.
  void CheckStore();

  const std::vector<std::string>& Problems() const { return problems_; }
  // The pages seen, with what each is used for.
  const std::map<uint32_t, std::string>& Pages() const { return pages_; }

 private:
  void Claim(uint32_t page, const std::string& owner);
  void Problem(uint32_t page, const std::string& what);

  CTransaction& transaction_;
  std::vector<std::string> problems_;
  std::map<uint32_t, std::string> pages_;
  std::map<uint32_t, std::vector<bool>> blocks_;  // of each record page: those that a record names
};

}  // namespace storage
