// Keeps the hits of a query in the same order while the infobase changes, so that a user who goes from hit to
// hit sees each of them exactly once.
#pragma once

#include "engine/retrieval/rank_set.h"

namespace retrieval {

// Sorts the members of `current` in the order of `previous`. Those that aren't in any member of `previous`
// come last, in their own order. Both sets must contain records, or both must contain ranges.
std::shared_ptr<const CRankSet> ApplyPreviousOrder(const CRankSet& previous, const CRankSet& current);
std::shared_ptr<const CRankSet> ApplyPreviousOrder(const CRankSet& previous, storage::CRangeSet current);
// Does the same for records that are all in `previous`.
std::shared_ptr<const CRankSet> ApplyPreviousOrder(const CRankSet& previous, storage::CSmartSet records);
// Returns those of `records` that are in `selection`, in the same order.
std::shared_ptr<const CRankSet> Intersect(const CRankSet& records, const storage::Set& selection);
// Returns the members of both sets, those of `a` first. The sets must not have any members in common.
std::shared_ptr<const CRankSet> Concatenate(const CRankSet& a, const CRankSet& b);
// Sorts hits by the rank of the range that contains them.
std::shared_ptr<const CRankSet> OrderByRanges(const CRankSet& ranges, const CRankSet& hits);

// Returns the rank of a restored record that was in `previousSet`. The record comes directly after the
// nearest one that preceded it there and is still in `set`.
uint32_t GetIndexOfRestoredRecord(const CRankSet& set, const storage::CBasicSet& previousSet,
                                  const storage::CTumbler& record);
// Returns the rank that a record with this relevance gets in `set`.
uint32_t FindRankForRelevance(const CRankSet& set, const storage::CTumbler& record, double relevance);

}  // namespace retrieval
