// Keeps the hits of a query in the same order while the infobase changes, so that a user who goes from hit to
// hit sees each of them exactly once.
#pragma once

#include "engine/retrieval/rank_set.h"

namespace retrieval {

// Sorts the members of `current` in the order of `previous`. Members that `previous` doesn't contain come
// last, in the order of `current`. Both sets must contain records, or both must contain ranges.
std::shared_ptr<const CRankSet> ApplyPreviousOrder(const CRankSet& previous, const CRankSet& current);
std::shared_ptr<const CRankSet> ApplyPreviousOrder(const CRankSet& previous, storage::CRangeSet current);
// Does the same for records that are all in `previous`.
std::shared_ptr<const CRankSet> ApplyPreviousOrder(const CRankSet& previous, storage::CSmartSet records);
// Returns the members of `records` that are also in `selection`, in the same order.
std::shared_ptr<const CRankSet> Intersect(const CRankSet& records, const storage::Set& selection);
// Returns the members of both sets, starting with the members of `a`. The sets must not have any members in
// common.
std::shared_ptr<const CRankSet> Concatenate(const CRankSet& a, const CRankSet& b);
// Sorts hits by the rank of the range that contains them.
std::shared_ptr<const CRankSet> OrderByRanges(const CRankSet& ranges, const CRankSet& hits);

// Returns the rank that a restored record gets in `set`. `previousSet` contained the record before it was
// deleted. The record is placed directly after the nearest record that came before it in `previousSet` and is
// still in `set`.
uint32_t GetIndexOfRestoredRecord(const CRankSet& set, const storage::CBasicSet& previousSet,
                                  const storage::CTumbler& record);
// Returns the rank that a record with this relevance gets in `set`.
uint32_t FindRankForRelevance(const CRankSet& set, const storage::CTumbler& record, double relevance);

}  // namespace retrieval
