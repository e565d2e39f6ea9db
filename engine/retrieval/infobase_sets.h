// Sets that binders, pages and queries ask of an infobase.
#pragma once

#include "engine/retrieval/searched_infobase.h"

namespace retrieval {

SetPtr GetEffectiveUniverseSet(SearchedInfobase& infobase);  // the records that the user may see

// These come from the infobase's set cache, or are built into it.
RangeSetPtr GetRangeSet(SearchedInfobase& infobase, const STAVID& level);  // each of its headings, and below
// One range for each heading of the level or a higher one, and one for the text before the first.
RangeSetPtr GetPartitionSet(SearchedInfobase& infobase, const STAVID& level);

// The partitions of a level that hold a member of the set.
RangeSetPtr PartitionRangeSet(SearchedInfobase& infobase, const STAVID& level, const storage::Set& set);
// The visible records that lie in the ranges of a range set; any other set itself.
AnySetPtr CreatePartitionSet(SearchedInfobase& infobase, const AnySetPtr& set);

// The visible headings of the level at a depth; a greater one stands for the deepest.
storage::Set LevelsSet(SearchedInfobase& infobase, uint32_t depth);
// The visible headings down to a depth that have a member of the filter in their range.
storage::Set LevelsSetwFilter(SearchedInfobase& infobase, uint32_t depth, const storage::Set& filter);

}  // namespace retrieval
