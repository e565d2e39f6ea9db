/*
 * Builds ranked sets whose members keep the ranks and relevances of an earlier set. Each result
 * consists of an ordered set, the ordinals of its members listed by rank, and a relevance for each
 * rank. Ordinals are only valid within one ordered set, so they have to be looked up again
 * whenever members are added or removed. The functions that return sets leave their arguments as
 * they are and create a new CRankSet. The last two functions only calculate the rank at which a
 * single record belongs.
 */
#include "engine/retrieval/hit_order_during_edits.h"

#include <algorithm>
#include <numeric>
#include <tuple>

namespace retrieval {

using storage::CRangeSet;
using storage::CSmartSet;
using storage::CTumbler;
using storage::SearchResult;

namespace {

struct Member {
  uint32_t previousRank, rank;
  uint32_t ordinal;
  double value;

  // The new rank only matters if the previous ranks are equal, as for members that are new, which
  // all have UINT32_MAX, or for records in the same range.
  friend bool operator<(const Member& a, const Member& b) {
    return std::tie(a.previousRank, a.rank) < std::tie(b.previousRank, b.rank);
  }
};

// If the members with ordinals 0, 1 and 2 had the previous ranks 1, UINT32_MAX and 0, `ranked`
// becomes 2, 0, 1.
template <class Set>
std::shared_ptr<const CRankSet> MakeSortedSet(Set set, std::vector<Member> members) {
  std::sort(members.begin(), members.end());
  std::vector<uint32_t> ranked;
  std::vector<double> values;
  for (const Member& member : members) {
    ranked.push_back(member.ordinal);
    values.push_back(member.value);
  }
  return std::make_shared<const CRankSet>(std::move(set), std::move(ranked), std::move(values));
}

template <class Set>
std::shared_ptr<const CRankSet> MakeJoinedSet(Set all, const CRankSet& a, const CRankSet& b) {
  std::vector<uint32_t> ranked;
  std::vector<double> values;
  for (const CRankSet* part : {&a, &b}) {
    // The ordinals of a part change when the other part's members come between its own. If `a` has
    // records at 10 and 30, ranked 1, 0, and `b` has one at 20, the ordinals of `a` become 0 and
    // 2, and the result is ranked 2, 0, 1.
    const std::vector<uint32_t> ordinals = FindOrdinals(all.GetOrderedSet(), part->GetOrderedSet());
    for (uint32_t rank = 0; rank < part->GetCount(); ++rank) {
      ranked.push_back(ordinals[part->GetRankedOrdinals()[rank]]);
      values.push_back(part->GetRelevance(rank));
    }
  }
  return std::make_shared<const CRankSet>(std::move(all), std::move(ranked), std::move(values));
}

CRangeSet Merge(const CRangeSet& a, const CRangeSet& b) {
  CRangeSet all;
  uint32_t i = 0, j = 0;
  while (i < a.GetCount() || j < b.GetCount()) {
    // The test of `j` must come first, because it prevents reading behind the end of `b`. If only
    // `b` has ranges left, the test of `i` does the same for `a`.
    const bool isFirst = j == b.GetCount() || (i < a.GetCount() && a.Starts().At(i) < b.Starts().At(j));
    const CRangeSet& next = isFirst ? a : b;
    uint32_t& at = isFirst ? i : j;
    all.Append(next.Starts().At(at), next.Ends().At(at));
    ++at;
  }
  return all;
}

}  // namespace

// Searches `previous` for each member of `current`. If `previous` has A, B, C and `current` has C,
// D, A, the pairs of ranks are (2, 0), (UINT32_MAX, 1) and (0, 2), which gives A, C, D. Members
// that were there before also keep their old relevance.
std::shared_ptr<const CRankSet> ApplyPreviousOrder(const CRankSet& previous, const CRankSet& current) {
  std::vector<Member> members;
  CTumbler position;
  for (uint32_t rank = 0; current.ReadAt(rank, position); ++rank) {
    const SearchResult found = previous.FindTumbler(position);
    const bool wasThere = found.order == 0;
    members.push_back({wasThere ? found.ordinal : UINT32_MAX, rank, current.GetRankedOrdinals()[rank],
                       wasThere ? previous.GetRelevance(found.ordinal) : current.GetRelevance(rank)});
  }
  if (const CSmartSet* records = current.GetRecords()) return MakeSortedSet(*records, std::move(members));
  return MakeSortedSet(*current.GetRanges(), std::move(members));
}

std::shared_ptr<const CRankSet> ApplyPreviousOrder(const CRankSet& previous, CRangeSet current) {
  std::vector<uint32_t> asStored(current.GetCount());
  std::iota(asStored.begin(), asStored.end(), 0);
  return ApplyPreviousOrder(previous, CRankSet(std::move(current), std::move(asStored)));
}

std::shared_ptr<const CRankSet> ApplyPreviousOrder(const CRankSet& previous, CSmartSet records) {
  constexpr uint32_t kRemoved = UINT32_MAX;
  // For each member of `previous`: its ordinal in `records`, or kRemoved.
  std::vector<uint32_t> ordinals(previous.GetCount(), kRemoved);
  // Goes through the ordinals only once instead of searching for each record. If `previous` is
  // ranked 2, 0, 1 and its second member in stored order is gone, `ordinals` is 0, kRemoved, 1,
  // and the new ranking is 1, 0.
  for (uint32_t now = 0; const uint32_t then : FindOrdinals(previous.GetOrderedSet(), records))
    ordinals[then] = now++;
  std::vector<uint32_t> ranked;
  std::vector<double> values;
  ranked.reserve(records.GetCount());
  values.reserve(records.GetCount());
  for (uint32_t rank = 0; rank < previous.GetCount(); ++rank) {
    const uint32_t ordinal = ordinals[previous.GetRankedOrdinals()[rank]];
    if (ordinal == kRemoved) continue;
    ranked.push_back(ordinal);
    values.push_back(previous.GetRelevance(rank));
  }
  return std::make_shared<const CRankSet>(std::move(records), std::move(ranked), std::move(values));
}

// An intersection contains nothing that isn't in `records`, as the overload for smart sets
// requires. `records` must not consist of ranges.
std::shared_ptr<const CRankSet> Intersect(const CRankSet& records, const storage::Set& selection) {
  return ApplyPreviousOrder(records, Intersect(*records.GetRecords(), selection));
}

std::shared_ptr<const CRankSet> Concatenate(const CRankSet& a, const CRankSet& b) {
  // The kind of `a` decides how both sets are read, so `b` must be of the same kind.
  if (a.GetRanges()) return MakeJoinedSet(Merge(*a.GetRanges(), *b.GetRanges()), a, b);
  const CSmartSet* const parts[] = {a.GetRecords(), b.GetRecords()};
  const storage::HitData own = parts[0]->GetHitData(), others = parts[1]->GetHitData();
  // Asks for frequencies or offsets if at least one of the two sets has them.
  return MakeJoinedSet(Union(parts, {own.frequencies || others.frequencies, own.offsets || others.offsets}),
                       a, b);
}

std::shared_ptr<const CRankSet> OrderByRanges(const CRankSet& ranges, const CRankSet& hits) {
  std::vector<Member> members;
  const storage::Set& records = *hits.GetRecords();
  for (uint32_t ordinal = 0; ordinal < records.GetCount(); ++ordinal) {
    const SearchResult range = ranges.FindTumbler(records.At(ordinal));
    // Hits in the same range get the same previous rank and therefore stay in stored order. Hits
    // outside all ranges come last, with relevance 0.
    members.push_back({range.order == 0 ? range.ordinal : UINT32_MAX, ordinal, ordinal,
                       range.order == 0 ? ranges.GetRelevance(range.ordinal) : 0});
  }
  return MakeSortedSet(*hits.GetRecords(), std::move(members));
}

uint32_t GetIndexOfRestoredRecord(const CRankSet& set, const storage::CBasicSet& previousSet,
                                  const CTumbler& record) {
  CTumbler other;
  // Goes backwards from the record's old rank. If `previousSet` was A, B, C, D and `set` is A, D,
  // restoring C skips B, finds A at 0 and returns 1. Without any predecessor the record comes
  // first.
  for (uint32_t rank = previousSet.FindExactTumbler(record).ordinal; rank-- > 0;) {
    previousSet.ReadAt(rank, other);
    if (const SearchResult found = set.FindExactTumbler(other); found.order == 0) return found.ordinal + 1;
  }
  return 0;
}

uint32_t FindRankForRelevance(const CRankSet& set, const CTumbler& record, double relevance) {
  uint32_t rank = 0;
  // Relevances are negated so that higher ones come first while equal ones are ordered by
  // position. With relevances 9, 5, 2, a later record with relevance 5 gets rank 2. If it precedes
  // no member, it goes to the end.
  for (CTumbler other; set.ReadAt(rank, other); ++rank)
    if (std::pair(-relevance, record) < std::pair(-set.GetRelevance(rank), other)) break;
  return rank;
}

}  // namespace retrieval
