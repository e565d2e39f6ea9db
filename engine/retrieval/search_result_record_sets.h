// Functions that add records, other sets, or branches of the table of contents to the sets of a page, or
// remove them. They return new sets and don't change their parameters.
//
// The parameters can be plain sets or range sets. Most functions use only the start of each range. Ranked
// sets have their own functions in rank_set.h.
#pragma once

#include "engine/retrieval/query_backend.h"

namespace retrieval {

inline const storage::CTumbler kRoot{0};  // root of the table of contents; before all records

inline AnySetPtr MakeSharedSet(storage::Set set) {
  return std::make_shared<const storage::Set>(std::move(set));
}

inline bool Contains(const AnySetPtr& set, const storage::CTumbler& record) {
  return set->FindExactTumbler(record).order == 0;
}

AnySetPtr AddSet(const AnySetPtr& a, const AnySetPtr& b);  // either can be null
// Adds only `count` members of `b`, starting with the one at index `first`.
AnySetPtr AddSet(const AnySetPtr& a, const AnySetPtr& b, uint32_t first, uint32_t count);
AnySetPtr RemoveSet(const AnySetPtr& a, const AnySetPtr& b);
AnySetPtr RemoveSet(const AnySetPtr& a, const AnySetPtr& b, uint32_t first, uint32_t count);

// Adds a record. In a range set, the record ends the range that contains it. If `startsRange` is set, a new
// range starts there.
AnySetPtr AddRecord(QueryBackend& infobase, const AnySetPtr& set, const storage::CTumbler& record,
                    bool startsRange);
AnySetPtr RemoveRecord(QueryBackend& infobase, const AnySetPtr& set, const storage::CTumbler& record);
// Returns the index that a new record gets in a set. The record was inserted after `predecessor`, or before
// all others if `predecessor` is empty. In a ranked set, it comes directly after its predecessor.
uint32_t GetIndexOfNewRecord(const storage::CBasicSet& set, const storage::CTumbler& record,
                             const storage::CTumbler& predecessor);

// The next two functions accept only plain sets, and throw msg::kNotImplemented for others.

// Adds the headings directly below a heading, or with `includeDescendants`, all headings below it. If
// `filter` isn't null, adds only headings whose branch contains a record from the filter. `addedCount`
// receives the number of these headings.
AnySetPtr ChildrenAdd(QueryBackend& infobase, const AnySetPtr& set, const storage::CTumbler& heading,
                      bool includeDescendants, const storage::Set* filter, uint32_t& addedCount);
AnySetPtr ChildrenRemove(QueryBackend& infobase, const AnySetPtr& set, const storage::CTumbler& heading);

// Returns the headings that a table of contents shows after headings have been added, deleted or moved to
// other levels. `shown` contains the headings that were shown before, including deleted ones. `known` also
// contains those in branches that the client has closed. `added` contains headings that the client has added.
//
// Open branches stay open and get their new headings, and closed ones stay closed. New branches are open down
// to the level `depth`. If a branch above this level directly contains deeper headings, they are shown only
// if something was shown at their position before, or if the branch is open and the client has added one of
// them. If `filter` isn't null, returns only headings whose branch contains a record from the filter.
storage::Set KeepOpenBranches(QueryBackend& infobase, const storage::Set& shown, const storage::Set& known,
                              const storage::Set& added, uint32_t depth, const storage::Set* filter);

// Reports whether there are headings below the one at `index`, and whether its branch is open. A branch is
// open if it contains records from `filter`. If `filter` is null, `set` is used instead.
enum class BranchKind : uint32_t { kNoChildren, kClosed, kOpen };
BranchKind BranchInfo(QueryBackend& infobase, const storage::CBasicSet& set, uint32_t index,
                      const storage::Set* filter);
uint32_t CountBranchHits(QueryBackend& infobase, const storage::CTumbler& heading,
                         const storage::CBasicSet& set);

}  // namespace retrieval
