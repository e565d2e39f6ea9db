// Sorts results by the values of their fields.
#pragma once

#include "engine/retrieval/rank_set.h"
#include "engine/retrieval/search_result_page_options.h"

namespace retrieval {

// Sorts records by the fields in the description. If the description limits the number of records, returns
// only the first ones.
std::shared_ptr<const CRankSet> SortRecords(QueryBackend& infobase, const storage::CBasicSet& records,
                                            const SearchResultPageOptions& description);
// Does the same for ranges of records. For each field, the first value in a range is used.
std::shared_ptr<const CRankSet> SortRanges(QueryBackend& infobase, const storage::CRangeSet& ranges,
                                           const SearchResultPageOptions& description);
// Returns the rank that another record would have among the sorted ones. Returns nothing if it would come
// last and the maximum number of records is already reached.
std::optional<uint32_t> FindSortedRank(QueryBackend& infobase, const CRankSet& sorted,
                                       const storage::CTumbler& record,
                                       const SearchResultPageOptions& description);

}  // namespace retrieval
