// Sets of records, headings and partitions that binders, pages and queries need.
#pragma once

#include "engine/retrieval/searched_infobase.h"

namespace retrieval {

SetPtr GetEffectiveUniverseSet(SearchedInfobase& infobase);  // the records that the user is allowed to see

// Returns a range for each heading of a level, from the heading to the end of its branch. Like those of the
// next function, the ranges are kept in the infobase's set cache.
RangeSetPtr GetLevelBranches(SearchedInfobase& infobase, const STAVID& level);
// Returns a range for each heading of this or a higher level, and one for the text before the first heading.
RangeSetPtr GetPartitionRanges(SearchedInfobase& infobase, const STAVID& level);

// Returns the partitions of a level that contain at least one record of the set.
RangeSetPtr PartitionRangeSet(SearchedInfobase& infobase, const STAVID& level, const storage::Set& records);
// Converts ranges to the set of all visible records in them. Returns any other set unchanged.
AnySetPtr CreatePartitionSet(SearchedInfobase& infobase, const AnySetPtr& set);

// Returns the visible headings from the top level down to `maxDepth`, where 1 is the top level. If there are
// fewer levels, all headings are included.
storage::Set LevelsSet(SearchedInfobase& infobase, uint32_t maxDepth);
// Does the same, but returns only headings whose range contains a record of the filter.
storage::Set LevelsSetwFilter(SearchedInfobase& infobase, uint32_t maxDepth, const storage::Set& filter);

// Returns the fields whose words don't belong to the text field (engine::kIndexLeftOutOfText).
std::vector<STAVID> FindFieldsNotInTextField(SearchedInfobase& infobase);
// Returns the records that contain such fields. In these records, words of other fields may be missing from
// the text field, too, because fields can be nested.
storage::Set GetRecordsWithFieldsNotInTextField(SearchedInfobase& infobase);

}  // namespace retrieval
