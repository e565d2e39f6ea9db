// The union of the sets of very many words, of which most are small.
#pragma once

#include <vector>

#include "engine/retrieval/searched_infobase.h"

namespace retrieval {

class SetUnion {
 public:
  // `records`: where nearly all members come from.
  SetUnion(SetPtr records, storage::HitData hitsToKeep)
      : records_(std::move(records)), hitsToKeep_(hitsToKeep) {}

  void Add(HitSetPtr set);
  storage::CSmartSet Finish();

 private:
  void MarkRecords(const storage::Set& set);
  storage::Set TakeMarkedRecords();
  void MergeTier(size_t tier);

  SetPtr records_;
  storage::HitData hitsToKeep_;
  // Sets that wait, and with hits also the unions of many, of many of those, and so on.
  std::vector<std::vector<HitSetPtr>> tiers_{1};
  std::vector<uint64_t> marks_;  // without hits: a bit for each of the records
  storage::Set others_;          // members that are not among them
};

}  // namespace retrieval
