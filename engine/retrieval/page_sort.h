// Results in the order of field values.
#pragma once

#include "engine/retrieval/page_description.h"
#include "engine/retrieval/rank_set.h"

namespace retrieval {

// The first of the records, as many as the description wants.
std::shared_ptr<const CRankSet> SortRecords(SearchedInfobase& infobase, const storage::CBasicSet& records,
                                            const PageDescription& description);
// The same for ranges. Each is sorted by the first value that its records have for a field.
std::shared_ptr<const CRankSet> SortRanges(SearchedInfobase& infobase, const storage::CRangeSet& ranges,
                                           const PageDescription& description);
// The rank that a further record has among sorted ones; none when it lies behind as many as the description
// wants.
std::optional<uint32_t> FindSortedRank(SearchedInfobase& infobase, const CRankSet& sorted,
                                       const storage::CTumbler& record, const PageDescription& description);

}  // namespace retrieval
