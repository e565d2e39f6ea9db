#include "engine/retrieval/set_union.h"

#include <bit>

#include "engine/retrieval/query_node.h"
#include "engine/storage/record_sets/set_traversal.h"

namespace retrieval {
namespace {

constexpr size_t kMany = 64;
constexpr uint32_t kWord = 64;

void SetBits(std::vector<uint64_t>& marks, uint32_t first, uint32_t count) {
  while (count > 0) {
    const uint32_t bit = first % kWord, here = std::min(count, kWord - bit);
    marks[first / kWord] |= (~uint64_t{0} >> (kWord - here)) << bit;
    first += here;
    count -= here;
  }
}

// Returns the first index from `from` up to `end` whose bit is equal to `set`. Returns `end` if there is
// none.
uint32_t FindBit(const std::vector<uint64_t>& marks, bool set, uint32_t from, uint32_t end) {
  while (from < end) {
    const uint64_t word = (set ? marks[from / kWord] : ~marks[from / kWord]) >> from % kWord;
    if (word) return std::min(end, from + static_cast<uint32_t>(std::countr_zero(word)));
    from += kWord - from % kWord;
  }
  return end;
}

}  // namespace

void SetUnion::Add(HitSetPtr set) {
  if (set->Empty()) return;
  if (!marks_.empty()) return MarkRecords(*set);
  tiers_[0].push_back(std::move(set));
  if (tiers_[0].size() < kMany) return;
  if (hitsToKeep_.HasAny()) return MergeSetsOfTier(0);
  marks_.resize(records_->GetCount() / kWord + 1);
  for (const HitSetPtr& waiting : tiers_[0]) MarkRecords(*waiting);
  tiers_[0].clear();
}

// Combines all sets of a tier into a single set in the next tier. This way, each hit is copied only a few
// times, and few sets are in memory at the same time.
void SetUnion::MergeSetsOfTier(size_t tier) {
  if (tier + 1 == tiers_.size()) tiers_.emplace_back();
  tiers_[tier + 1].push_back(MakeHitSet(UnionOfWords(GetSetPointers(tiers_[tier]), hitsToKeep_)));
  tiers_[tier].clear();
  if (tiers_[tier + 1].size() == kMany) MergeSetsOfTier(tier + 1);
}

void SetUnion::MarkRecords(const storage::Set& set) {
  storage::Set others;
  storage::SetWriter out(others);
  storage::SetCursor at(set), in(*records_);
  storage::VisitBoth(
      at, in,
      [&](const storage::SetCursor& at, uint32_t count) { out.Append(at.GetPackedPosition(), count); },
      storage::SkipMembers(),
      [&](const storage::SetCursor&, const storage::SetCursor& in, uint32_t count) {
        SetBits(marks_, in.Ordinal(), count);
      });
  if (!others.Empty()) others_ = Union(others_, others);
}

storage::Set SetUnion::TakeMarkedRecords() {
  storage::Set marked;
  storage::SetWriter out(marked);
  for (storage::SetCursor at(*records_); !at.AtEnd();) {
    const uint32_t first = at.Ordinal(), end = first + at.CountRemainingInRun();
    const uint32_t from = FindBit(marks_, true, first, end), to = FindBit(marks_, false, from, end);
    if (from < to) out.Append(at.GetPackedPosition().AdvanceBy(from - first), to - from);
    at.Skip(to - first);
  }
  return others_.Empty() ? marked : Union(marked, others_);
}

storage::CSmartSet SetUnion::FinishUnion() {
  if (!marks_.empty()) return storage::CSmartSet(TakeMarkedRecords());
  std::vector<HitSetPtr> all;
  for (const auto& tier : tiers_) all.insert(all.end(), tier.begin(), tier.end());
  return UnionOfWords(GetSetPointers(all), hitsToKeep_);
}

}  // namespace retrieval
