// How the sets of a page change: by other sets, by single records, and by branches of the contents.
//
// The operands stay as they are. Plain sets and range sets are meant here; of a range set the starts count. A
// ranked set has operations of its own.
#pragma once

#include "engine/retrieval/searched_infobase.h"

namespace retrieval {

inline AnySetPtr ShareSet(storage::Set set) {
  return std::make_shared<const storage::Set>(std::move(set));
}

AnySetPtr AddSet(const AnySetPtr& a, const AnySetPtr& b);  // either may be null
AnySetPtr AddSet(const AnySetPtr& a, const AnySetPtr& b, uint32_t first, uint32_t count);  // some of b
AnySetPtr RemoveSet(const AnySetPtr& a, const AnySetPtr& b);
AnySetPtr RemoveSet(const AnySetPtr& a, const AnySetPtr& b, uint32_t first, uint32_t count);

// In a range set the record is a boundary; `split`: it begins a range of its own.
AnySetPtr AddRecord(SearchedInfobase& infobase, const AnySetPtr& set, const storage::CTumbler& record,
                    bool startsRange);
AnySetPtr RemoveRecord(SearchedInfobase& infobase, const AnySetPtr& set, const storage::CTumbler& record);
// Where a record comes that was put behind another one, or with an empty one before all others. In an order
// of its own a set has the two side by side.
uint32_t GetIndexOfNewRecord(const storage::CBasicSet& set, const storage::CTumbler& record,
                             const storage::CTumbler& predecessor);

// These are for plain sets, and throw msg::kNotImplemented for others.

// With the headings below a heading: its children, or everything. `filter`: only what has one of its members
// in its range; may be null. `added` is their number.
AnySetPtr ChildrenAdd(SearchedInfobase& infobase, const AnySetPtr& set, const storage::CTumbler& heading,
                      bool includeDescendants, const storage::Set* filter, uint32_t& addedCount);
AnySetPtr ChildrenRemove(SearchedInfobase& infobase, const AnySetPtr& set, const storage::CTumbler& heading);

// What stands below member n: headings at all, and any of the filter's members (of the set's own without
// one).
enum class BranchKind : uint32_t { kNoChildren, kClosed, kOpen };
BranchKind BranchInfo(SearchedInfobase& infobase, const storage::CBasicSet& set, uint32_t index,
                      const storage::Set* filter);
uint32_t CountBranchHits(SearchedInfobase& infobase, const storage::CTumbler& heading,
                         const storage::CBasicSet& set);

}  // namespace retrieval
