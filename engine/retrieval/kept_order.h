// What a query has found keeps its order while the infobase changes, so that whoever walks the hits passes
// each of them once.
#pragma once

#include "engine/retrieval/rank_set.h"

namespace retrieval {

// The members of `now` in the order of `before`. Those that lie in no member of `before` come behind, in
// their own order. Both have records, or both have ranges.
std::shared_ptr<const CRankSet> OrderLike(const CRankSet& previous, const CRankSet& current);
std::shared_ptr<const CRankSet> OrderLike(const CRankSet& previous, storage::CRangeSet current);
// The same for `records` that are all in `before`.
std::shared_ptr<const CRankSet> OrderLike(const CRankSet& previous, storage::CSmartSet records);
// Those of `records` that are in `some`.
std::shared_ptr<const CRankSet> Intersect(const CRankSet& records, const storage::Set& selection);
// The members of both, `a` first. They have none in common.
std::shared_ptr<const CRankSet> Concatenate(const CRankSet& a, const CRankSet& b);
// The hits of ranked ranges, range by range.
std::shared_ptr<const CRankSet> OrderByRanges(const CRankSet& ranges, const CRankSet& hits);

// Where a record comes in `set` that was already there in `before`: behind those that stood in front of it.
uint32_t GetIndexOfRestoredRecord(const CRankSet& set, const storage::CBasicSet& previousSet,
                                  const storage::CTumbler& record);
// Where a record with this value comes.
uint32_t FindRank(const CRankSet& set, const storage::CTumbler& record, double value);

}  // namespace retrieval
