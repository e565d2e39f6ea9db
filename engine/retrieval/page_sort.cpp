/*
 * Ranks records or ranges by keys made from their field values, and keeps only as many as the sort
 * limit allows. Both functions build one key for each candidate and let FirstMembers select the
 * best, so no more keys are stored than the limit. The chosen members and their ranking then form
 * a CRankSet.
 */
#include "engine/retrieval/page_sort.h"

#include <queue>

#include "engine/retrieval/infobase_sets.h"
#include "engine/storage/sets/smart_set.h"

namespace retrieval {
namespace {

// Keeps the first so many members by their keys, then by their ordinals.
class FirstMembers {
 public:
  explicit FirstMembers(uint32_t most) : most_(most) {}

  // With room for 2 and the keys b and d present, c replaces d, but e is dropped. If keys are
  // equal, the lower ordinal wins.
  void Add(std::string key, uint32_t ordinal) {
    Member member(std::move(key), ordinal);
    if (members_.size() == most_) {
      if (!(member < members_.top())) return;
      members_.pop();
    }
    members_.push(std::move(member));
  }
  std::vector<uint32_t> Finish() {
    std::vector<uint32_t> ordinals(members_.size());
    // The heap returns its last member first, so the ranking is filled from the back. Afterwards,
    // the heap is empty.
    for (size_t i = ordinals.size(); i-- > 0; members_.pop()) ordinals[i] = members_.top().second;
    return ordinals;
  }

 private:
  using Member = std::pair<std::string, uint32_t>;
  const uint32_t most_;
  std::priority_queue<Member> members_;  // the last one on top
};

}  // namespace

std::shared_ptr<const CRankSet> SortRecords(SearchedInfobase& infobase, const storage::CBasicSet& records,
                                            const PageDescription& description) {
  const storage::Set& all = records.GetOrderedSet();
  SortParseInfo parser(infobase, description.sortFields);
  FirstMembers first(description.sortCount);
  for (storage::SetCursor at(all); !at.AtEnd(); at.Next()) {
    parser.Read(at.Position());
    // The ordinal is the position in `all`, by which the record is found again below.
    first.Add(parser.TakeKey(), at.Ordinal());
  }
  std::vector<uint32_t> ranked = first.Finish();
  storage::Set members;
  storage::SetWriter writer(members);
  for (const uint32_t ordinal : TakeOrdinals(ranked)) writer.Append(all.At(ordinal));
  const auto* hits = dynamic_cast<const storage::CSmartSet*>(&all);
  return std::make_shared<const CRankSet>(hits ? Within(*hits, members) : storage::CSmartSet(members),
                                          std::move(ranked));
}

std::shared_ptr<const CRankSet> SortRanges(SearchedInfobase& infobase, const storage::CRangeSet& ranges,
                                           const PageDescription& description) {
  const SetPtr universe = GetEffectiveUniverseSet(infobase);
  SortParseInfo parser(infobase, description.sortFields);
  FirstMembers first(description.sortCount);
  for (uint32_t i = 0; i < ranges.GetCount(); ++i) {
    storage::SetCursor at(*universe);
    const storage::CTumbler start = ranges.Starts().At(i), end = ranges.Ends().At(i);
    // Stops as soon as the key is complete, so later records in the range don't affect the order.
    // The record at `end` is excluded.
    for (at.SkipTo(start); !at.AtEnd() && at.Position() < end && !parser.IsFull(); at.Next())
      parser.Read(at.Position());
    // Also runs if no record was read, so no range is skipped.
    first.Add(parser.TakeKey(), i);
  }
  std::vector<uint32_t> ranked = first.Finish();
  storage::CRangeSet members;
  for (const uint32_t i : TakeOrdinals(ranked)) members.Append(ranges.Starts().At(i), ranges.Ends().At(i));
  return std::make_shared<const CRankSet>(std::move(members), std::move(ranked));
}

}  // namespace retrieval
