/*
 * Keeps the members of a ranked set in position order and their ranks in two index lists that are
 * the inverse of each other. Reading by rank goes through `ranked_` to a member, and a search by
 * position goes through the member set and then through `ranks_` back to a rank. The free
 * functions never change a set. They compute the new members, adjust the ordinals to them and
 * build another CRankSet, so members, ordinals and relevances have to stay in step until its
 * constructor runs.
 */
#include "engine/retrieval/rank_set.h"

#include <algorithm>

namespace retrieval {

using storage::CRangeSet;
using storage::CSmartSet;
using storage::CTumbler;
using storage::SearchResult;
using storage::Set;
using storage::SetType;

CRankSet::CRankSet(std::shared_ptr<const storage::CBasicSet> members, std::vector<uint32_t> rankedOrdinals,
                   std::vector<double> relevances)
    : members_(std::move(members)),
      ranked_(std::move(rankedOrdinals)),
      ranks_(ranked_.size()),
      values_(std::move(relevances)) {
  // Inverts the list: ranked ordinals 2 0 1 give the ranks 1 2 0, because ordinal 0 has rank 1.
  // Each ordinal from 0 to the count minus one must occur exactly once. A larger one would write
  // past the end of `ranks_`.
  for (uint32_t rank = 0; rank < ranked_.size(); ++rank) ranks_[ranked_[rank]] = rank;
}

CRankSet::CRankSet(CSmartSet records, std::vector<uint32_t> rankedOrdinals, std::vector<double> relevances)
    : CRankSet(std::make_shared<const CSmartSet>(std::move(records)), std::move(rankedOrdinals),
               std::move(relevances)) {}
CRankSet::CRankSet(CRangeSet ranges, std::vector<uint32_t> rankedOrdinals, std::vector<double> relevances)
    : CRankSet(std::make_shared<const CRangeSet>(std::move(ranges)), std::move(rankedOrdinals),
               std::move(relevances)) {}

// The dynamic type of `members_` is the only record of which kind of set this is. The public
// constructors accept just these two kinds, so exactly one of GetRecords and GetRanges returns a
// non-null pointer.
const CSmartSet* CRankSet::GetRecords() const {
  return dynamic_cast<const CSmartSet*>(members_.get());
}
const CRangeSet* CRankSet::GetRanges() const {
  return dynamic_cast<const CRangeSet*>(members_.get());
}
SetType CRankSet::GetType(SetType) const {
  return GetRanges() ? SetType::RankedRanges : SetType::RankedRecords;
}

// A rank past the end returns false before `ranked_` is indexed, so callers can loop until ReadAt
// fails.
bool CRankSet::ReadAt(uint32_t rank, CTumbler& position) const {
  return rank < ranked_.size() && members_->ReadAt(ranked_[rank], position);
}

// Only the ordinal is translated. `order` still tells how the position compares with the member
// that was found, and an ordinal past the last member stays as it is.
SearchResult CRankSet::ConvertOrdinalToRank(SearchResult ordinalResult) const {
  if (ordinalResult.ordinal < ranks_.size()) ordinalResult.ordinal = ranks_[ordinalResult.ordinal];
  return ordinalResult;
}
SearchResult CRankSet::FindTumbler(const CTumbler& position) const {
  return ConvertOrdinalToRank(members_->FindTumbler(position));
}
SearchResult CRankSet::FindExactTumbler(const CTumbler& position) const {
  return ConvertOrdinalToRank(members_->FindExactTumbler(position));
}

std::vector<uint32_t> RenumberOrdinals(std::vector<uint32_t>& rankedOrdinals) {
  std::vector<uint32_t> kept = rankedOrdinals;
  std::sort(kept.begin(), kept.end());
  // The place of an ordinal in the sorted copy is its new ordinal, because the kept members stay
  // in position order.
  for (uint32_t& ordinal : rankedOrdinals)
    ordinal = static_cast<uint32_t>(std::lower_bound(kept.begin(), kept.end(), ordinal) - kept.begin());
  return kept;
}

std::vector<uint32_t> FindOrdinals(const Set& set, const Set& subset) {
  std::vector<uint32_t> ordinals;
  ordinals.reserve(subset.GetCount());
  // One cursor is enough, because both sets are read in position order and it only has to move
  // forward. Each member of `subset` must also be in `set`. This isn't checked, and the ordinal
  // pushed for another position would belong to a different member.
  storage::SetCursor in(set);
  for (storage::SetCursor at(subset); !at.AtEnd(); at.Next()) {
    in.SkipTo(at.GetPackedPosition());
    ordinals.push_back(in.Ordinal());
  }
  return ordinals;
}

std::shared_ptr<const CRankSet> InsertRecordAtRank(const CRankSet& set, const CTumbler& record,
                                                   uint32_t rank) {
  // The set must consist of records, since GetRecords is dereferenced without a check. The new
  // record must not be in it yet, and `rank` can be at most the current count.
  CSmartSet all = Merge(*set.GetRecords(), CSmartSet(Set{record}, set.GetRecords()->GetHitData()), {});
  const uint32_t added = all.FindTumbler(record).ordinal;
  std::vector<uint32_t> ranked = set.GetRankedOrdinals();
  // Members behind the new record move up by one ordinal. If it gets ordinal 1, the list 2 0 1
  // becomes 3 0 2, and inserting it at rank 1 then gives 3 1 0 2.
  for (uint32_t& ordinal : ranked) ordinal += ordinal >= added;
  std::vector<double> values;
  // Reads the relevances one by one because the set may have none. GetRelevance then returns 0,
  // and `values` still gets one entry per rank, which the insertion at `rank` relies on.
  for (uint32_t i = 0; i < set.GetCount(); ++i) values.push_back(set.GetRelevance(i));
  ranked.insert(ranked.begin() + rank, added);
  // At rank 0 there is no record before the new one, so it shares the relevance of the one that
  // was best so far.
  values.insert(values.begin() + rank, set.GetRelevance(rank > 0 ? rank - 1 : 0));
  return std::make_shared<const CRankSet>(std::move(all), std::move(ranked), std::move(values));
}

std::shared_ptr<const CRankSet> RemoveRankedRecord(const CRankSet& set, const CTumbler& record) {
  // Searches the ordered set because an ordinal is needed here. FindTumbler of the ranked set
  // would return a rank.
  const SearchResult deletedRecord = set.GetOrderedSet().FindTumbler(record);
  if (deletedRecord.order != 0) return std::make_shared<const CRankSet>(set);
  std::vector<uint32_t> ranked;
  std::vector<double> values;
  for (uint32_t rank = 0; rank < set.GetCount(); ++rank) {
    const uint32_t ordinal = set.GetRankedOrdinals()[rank];
    if (ordinal == deletedRecord.ordinal) continue;
    // Closes the gap that the removed member leaves: without ordinal 1, the list 2 1 0 3 becomes 1
    // 0 2.
    ranked.push_back(ordinal - (ordinal > deletedRecord.ordinal));
    values.push_back(set.GetRelevance(rank));
  }
  if (const CSmartSet* records = set.GetRecords())
    return std::make_shared<const CRankSet>(RemoveRecords(*records, Set{record}), std::move(ranked),
                                            std::move(values));
  const CRangeSet& ranges = *set.GetRanges();
  // Appends the remaining ranges in their old order, which is what the adjusted ordinals in
  // `ranked` refer to.
  CRangeSet left;
  for (uint32_t i = 0; i < ranges.GetCount(); ++i)
    if (i != deletedRecord.ordinal) left.Append(ranges.Starts().At(i), ranges.Ends().At(i));
  return std::make_shared<const CRankSet>(std::move(left), std::move(ranked), std::move(values));
}

std::shared_ptr<const CRankSet> Union(const CRankSet& hits, const CRankSet& ranges) {
  // `hits` must hold records and `ranges` must hold ranges. Neither pointer is checked.
  const CSmartSet& records = *hits.GetRecords();
  const CRangeSet& spans = *ranges.GetRanges();
  const CSmartSet heads(spans.Starts());
  const CSmartSet* const sets[] = {&records, &heads};
  CSmartSet all = Union(sets, records.GetHitData());

  // A record of the new set. Records are sorted by the rank of their range, then by their own rank. The first
  // record of a range always comes first.
  struct Member {
    uint32_t range, rank, ordinal;
    bool operator<(const Member& other) const {
      return std::tie(range, rank) < std::tie(other.range, other.rank);
    }
  };
  std::vector<Member> members;
  CTumbler position;
  for (uint32_t i = 0; all.ReadAt(i, position); ++i) {
    const SearchResult range = ranges.FindTumbler(position), head = spans.FindExactTumbler(position);
    // The first record of a range gets 0, even if it is a hit itself. Other records get their rank
    // plus 1, so that the best hit, with rank 0, doesn't tie with it. In the range of rank 2, the
    // first record sorts as (2, 0) and the best hit as (2, 1).
    const uint32_t rank = head.order == 0 ? 0 : hits.FindExactTumbler(position).ordinal + 1;
    members.push_back({range.order == 0 ? range.ordinal : UINT32_MAX, rank, i});
  }
  std::sort(members.begin(), members.end());
  std::vector<uint32_t> ranked;
  std::vector<double> values;
  for (const Member& member : members) {
    ranked.push_back(member.ordinal);
    // For hits outside of all ranges, `range` is UINT32_MAX. GetRelevance returns 0 for such a
    // rank.
    values.push_back(ranges.GetRelevance(member.range));
  }
  return std::make_shared<const CRankSet>(std::move(all), std::move(ranked), std::move(values));
}

}  // namespace retrieval
