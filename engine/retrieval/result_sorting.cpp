/*
 * Ranks records, or ranges of records, by keys built from their field values, and keeps only as
 * many as the description asks for. The index first narrows the records to those that may have a
 * value, a parser then turns their texts into keys, and a bounded heap keeps the smallest keys
 * with their ordinals. Finding the rank of one more record reads texts again, because a rank set
 * is built from members and ranks, without the keys.
 */
#include "engine/retrieval/result_sorting.h"

#include <algorithm>
#include <queue>
#include <ranges>

#include "common/exception.h"
#include "engine/retrieval/multithreaded_text_parsing.h"
#include "engine/retrieval/record_and_heading_sets.h"
#include "engine/storage/record_sets/smart_set.h"

namespace retrieval {
namespace {

// Collects the first members in the order of their keys, up to a maximum number. Members with equal keys are
// sorted by their ordinals.
class FirstMembers {
 public:
  // The maximum must be at least 1, because Add looks at the top of the heap as soon as the size
  // equals it.
  explicit FirstMembers(uint32_t maxCount) : maxCount_(maxCount) {}

  void Add(std::string key, uint32_t ordinal) {
    Member member(std::move(key), ordinal);
    if (members_.size() == maxCount_) {
      // With a maximum of 2 and the keys b and d held, c replaces d, but e is dropped. For equal
      // keys, the lower ordinal wins.
      if (!(member < members_.top())) return;
      members_.pop();
    }
    members_.push(std::move(member));
  }
  // The order in which collections are merged doesn't matter, because the ordinals decide between
  // equal keys.
  void Add(FirstMembers others) {
    for (; !others.members_.empty(); others.members_.pop())
      Add(others.members_.top().first, others.members_.top().second);
  }
  std::vector<uint32_t> Finish() {
    std::vector<uint32_t> ordinals(members_.size());
    // The heap yields the last member first, so the list is filled from its end. This empties the
    // heap.
    for (size_t i = ordinals.size(); i-- > 0; members_.pop()) ordinals[i] = members_.top().second;
    return ordinals;
  }

 private:
  using Member = std::pair<std::string, uint32_t>;
  const uint32_t maxCount_;
  std::priority_queue<Member> members_;  // the last member is on top
};

// Returns the records that may contain a value in one of the fields.
storage::Set FindRecordsWithFields(QueryBackend& infobase, const std::vector<SortField>& fields) {
  // The index can't tell which fields these records contain, so all of them remain candidates.
  storage::Set recordsWithFields = *infobase.GetUnindexedRecords();
  for (const SortField& field : fields)
    recordsWithFields = Union(recordsWithFields, *infobase.FieldSetGet(field.field));
  return recordsWithFields;
}

// Returns the ordinals of the first records in the sort order. Records without a value aren't included.
std::vector<uint32_t> FindFirstRecords(QueryBackend& infobase, const storage::Set& records,
                                       const SearchResultPageOptions& description) {
  const storage::Set recordsWithFields =
      Intersection(records, FindRecordsWithFields(infobase, description.sortFields));
  // Each batch gets its own parser and collection, so calls share nothing that they change.
  const auto find = [&](const engine::ParsedInfobase& parsed, const TextBatch& batch) {
    SortParseInfo parser(parsed, description.sortFields);
    FirstMembers best(description.sortCount);
    for (uint32_t i = 0; i < batch.texts.size(); ++i) {
      parser.Read(Expand(batch.texts[i]));
      if (parser.HasSortValue()) best.Add(parser.TakeKey(), batch.first + i);
    }
    return best;
  };
  FirstMembers first(description.sortCount);
  ParseTexts(infobase, recordsWithFields, description.sortFields.size(), find,
             [&](FirstMembers found) { first.Add(std::move(found)); });
  std::vector<uint32_t> ranked = first.Finish();
  const std::vector<uint32_t> ordinals = FindOrdinals(records, recordsWithFields);
  // Up to here, ordinals count within recordsWithFields. If the records are A, B, C and D, and
  // only B and D may have values, the ranking 1, 0 becomes 3, 1.
  for (uint32_t& ordinal : ranked) ordinal = ordinals[ordinal];
  return ranked;
}

}  // namespace

std::shared_ptr<const CRankSet> SortRecords(QueryBackend& infobase, const storage::CBasicSet& records,
                                            const SearchResultPageOptions& description) {
  const storage::Set& all = records.GetOrderedSet();
  std::vector<uint32_t> ranked = FindFirstRecords(infobase, all, description);
  // Records without a value come last, in their original order.
  std::vector<bool> isRanked(all.GetCount());
  for (const uint32_t ordinal : ranked) isRanked[ordinal] = true;
  // With five records, a limit of 4 and the ranking 3, 1, this appends 0 and 2.
  for (uint32_t i = 0; i < all.GetCount() && ranked.size() < description.sortCount; ++i)
    if (!isRanked[i]) ranked.push_back(i);
  storage::Set members;
  if (ranked.size() == all.GetCount()) {
    members = all;
  } else {
    storage::SetWriter writer(members);
    // The ranks must refer to the smaller set from now on. If 3, 1, 0 are kept, the members are
    // written in the order 0, 1, 3, and the ranking becomes 2, 1, 0.
    for (const uint32_t ordinal : RenumberOrdinals(ranked)) writer.Append(all.At(ordinal));
  }
  // Only a smart set carries hits. They are kept for the members that remain.
  const auto* hits = dynamic_cast<const storage::CSmartSet*>(&all);
  return std::make_shared<const CRankSet>(hits ? Intersect(*hits, members) : storage::CSmartSet(members),
                                          std::move(ranked));
}

std::shared_ptr<const CRankSet> SortRanges(QueryBackend& infobase, const storage::CRangeSet& ranges,
                                           const SearchResultPageOptions& description) {
  const storage::Set recordsWithFields = Intersection(
      *GetEffectiveUniverseSet(infobase), FindRecordsWithFields(infobase, description.sortFields));
  SortParseInfo parser(infobase.GetParserContext(), description.sortFields);
  FirstMembers first(description.sortCount);
  for (uint32_t i = 0; i < ranges.GetCount(); ++i) {
    storage::SetCursor at(recordsWithFields);
    const storage::CTumbler start = ranges.Starts().At(i), end = ranges.Ends().At(i);
    // The end of a range is exclusive. Reading stops as soon as each field has a value, so later
    // records can't replace an earlier one.
    for (at.SkipTo(start); !at.AtEnd() && at.Position() < end && !parser.IsKeyComplete(); at.Next())
      parser.Read(infobase.ReadText(at.Position()));
    // Ranges without a value are added too, unlike records in FindFirstRecords, so they need no
    // separate step.
    first.Add(parser.TakeKey(), i);
  }
  std::vector<uint32_t> ranked = first.Finish();
  storage::CRangeSet members;
  for (const uint32_t i : RenumberOrdinals(ranked))
    members.Append(ranges.Starts().At(i), ranges.Ends().At(i));
  return std::make_shared<const CRankSet>(std::move(members), std::move(ranked));
}

std::optional<uint32_t> FindSortedRank(QueryBackend& infobase, const CRankSet& sorted,
                                       const storage::CTumbler& record,
                                       const SearchResultPageOptions& description) {
  SortParseInfo parser(infobase.GetParserContext(), description.sortFields);
  const auto readKey = [&](const storage::CTumbler& position) {
    try {
      parser.Read(infobase.ReadText(position));
    } catch (const common::CException& failure) {
      // Treat records that are damaged, or that others have deleted, as records without a value.
      if (failure.GetCode() == TAV_CHANGED) throw;
    }
    return std::pair(parser.TakeKey(), position);
  };
  const auto key = readKey(record);
  const auto ranks = std::views::iota(0u, sorted.GetCount());
  // A binary search, which reads only a few texts: about 10 for 1000 records. It requires that the
  // set was sorted by the same fields. The position decides between equal keys, as the ordinal
  // does when sorting.
  const auto rank = std::ranges::partition_point(ranks, [&](uint32_t other) {
    storage::CTumbler position;
    sorted.ReadAt(other, position);
    return readKey(position) < key;
  });
  // With a limit of 100, a record behind 100 others has no rank, but behind 40 others it gets rank
  // 40.
  const bool isBeyond = rank == ranks.end() && ranks.size() >= description.sortCount;
  return isBeyond ? std::nullopt : std::optional(static_cast<uint32_t>(rank - ranks.begin()));
}

}  // namespace retrieval
