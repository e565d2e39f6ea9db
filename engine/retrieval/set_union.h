// Combines the records of very many words, such as those that match a wildcard. Most of these words are rare.
#pragma once

#include <vector>

#include "engine/retrieval/query_backend.h"

namespace retrieval {

class SetUnion {
 public:
  // `records` should include nearly all members of the sets that will be added, because adding other members
  // is slow.
  SetUnion(SetPtr records, storage::HitData hitsToKeep)
      : records_(std::move(records)), hitsToKeep_(hitsToKeep) {}

  void Add(HitSetPtr set);
  storage::CSmartSet FinishUnion();

 private:
  void MarkRecords(const storage::Set& set);
  storage::Set TakeMarkedRecords();
  void MergeSetsOfTier(size_t tier);

  SetPtr records_;
  storage::HitData hitsToKeep_;
  // Sets that still have to be combined. If hits are kept, tier 1 contains unions of many sets from tier 0,
  // tier 2 contains unions of many sets from tier 1, and so on.
  std::vector<std::vector<HitSetPtr>> tiers_{1};
  std::vector<uint64_t> marks_;  // if no hits are kept: a bit for each of `records_`
  storage::Set others_;          // members that aren't in `records_`
};

}  // namespace retrieval
