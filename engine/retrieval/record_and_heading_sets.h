// Sets of records, of headings, and of partitions, which are sections such as chapters. Queries need these
// sets, and so do the binders and pages that hold their results.
#pragma once

#include "engine/retrieval/query_backend.h"

namespace retrieval {

SetPtr GetEffectiveUniverseSet(QueryBackend& infobase);  // the records that the user is allowed to see

// Returns a range for each heading of a level, from the heading to the end of its branch. The results of this
// function and the next one are kept in the infobase's set cache.
RangeSetPtr GetLevelBranches(QueryBackend& infobase, const STAVID& level);
// Returns a range for each heading of this or a higher level, and one for the text before the first heading.
RangeSetPtr GetPartitionRanges(QueryBackend& infobase, const STAVID& level);

// Returns the partitions of a level, such as chapters, that contain at least one of these records.
RangeSetPtr PartitionRangeSet(QueryBackend& infobase, const STAVID& level, const storage::Set& records);
// If the set contains ranges, returns the set of all visible records in them. Otherwise, returns the set
// unchanged.
AnySetPtr CreatePartitionSet(QueryBackend& infobase, const AnySetPtr& set);

// Returns the visible headings from the top level down to `maxDepth`, where 1 is the top level. If there are
// fewer levels, all headings are included.
storage::Set LevelsSet(QueryBackend& infobase, uint32_t maxDepth);
// Does the same, but returns only headings whose branch contains a record from the filter.
storage::Set LevelsSetwFilter(QueryBackend& infobase, uint32_t maxDepth, const storage::Set& filter);

// Returns the fields whose words aren't indexed as part of the ordinary text (engine::kIndexLeftOutOfText).
std::vector<STAVID> FindFieldsNotInTextField(QueryBackend& infobase);
// Returns the records that contain such fields. Because fields can be nested, the index of the ordinary text
// may also lack words of other fields in these records.
storage::Set GetRecordsWithFieldsNotInTextField(QueryBackend& infobase);

}  // namespace retrieval
