// Functions that change the sets of a page by adding or removing other sets, single records, or branches of
// the table of contents.
//
// They return new sets and leave their parameters unchanged. They are for plain sets and for range sets, of
// which they use the start of each range. Ranked sets have their own functions in rank_set.h.
#pragma once

#include "engine/retrieval/searched_infobase.h"

namespace retrieval {

inline AnySetPtr ShareSet(storage::Set set) {
  return std::make_shared<const storage::Set>(std::move(set));
}

AnySetPtr AddSet(const AnySetPtr& a, const AnySetPtr& b);  // either can be null
// Adds only `count` members of `b`, starting with the one at index `first`.
AnySetPtr AddSet(const AnySetPtr& a, const AnySetPtr& b, uint32_t first, uint32_t count);
AnySetPtr RemoveSet(const AnySetPtr& a, const AnySetPtr& b);
AnySetPtr RemoveSet(const AnySetPtr& a, const AnySetPtr& b, uint32_t first, uint32_t count);

// Adds a record. In a range set, the record ends the range that contains it. If `startsRange` is set, a new
// range starts there.
AnySetPtr AddRecord(SearchedInfobase& infobase, const AnySetPtr& set, const storage::CTumbler& record,
                    bool startsRange);
AnySetPtr RemoveRecord(SearchedInfobase& infobase, const AnySetPtr& set, const storage::CTumbler& record);
// Returns the index for a new record that was inserted after `predecessor`, or before all others if
// `predecessor` is empty. In a ranked set, this is directly after the predecessor.
uint32_t GetIndexOfNewRecord(const storage::CBasicSet& set, const storage::CTumbler& record,
                             const storage::CTumbler& predecessor);

// The next two functions accept only plain sets, and throw msg::kNotImplemented for others.

// Adds the headings directly below a heading, or with `includeDescendants`, all headings below it. If
// `filter` isn't null, only those headings are added whose branch contains a record of the filter.
// `addedCount` receives the number of these headings.
AnySetPtr ChildrenAdd(SearchedInfobase& infobase, const AnySetPtr& set, const storage::CTumbler& heading,
                      bool includeDescendants, const storage::Set* filter, uint32_t& addedCount);
AnySetPtr ChildrenRemove(SearchedInfobase& infobase, const AnySetPtr& set, const storage::CTumbler& heading);

// Reports whether there are headings below the one at `index`, and whether its branch is open. It is open if
// it contains records of `filter`, or of `set` if `filter` is null.
enum class BranchKind : uint32_t { kNoChildren, kClosed, kOpen };
BranchKind BranchInfo(SearchedInfobase& infobase, const storage::CBasicSet& set, uint32_t index,
                      const storage::Set* filter);
uint32_t CountBranchHits(SearchedInfobase& infobase, const storage::CTumbler& heading,
                         const storage::CBasicSet& set);

}  // namespace retrieval
