// The changes to a set that is too large to be written again after each change.
#pragma once

#include "engine/storage/record_sets/record_set.h"

namespace storage {

// The members that were added to a set and removed from it. No record is in both sets. Call `Add` only with
// records that aren't in the set after all earlier changes, and `Remove` only with records that are.
struct LargeSetChanges {
  Set added, removed;

  void Add(const Set& records) { Move(records, removed, added); }
  void Remove(const Set& records) { Move(records, added, removed); }
  Set ApplyTo(const Set& baseSet) const { return Merge(baseSet, added, removed); }

 private:
  // If a change reverses an earlier one, neither of them has to be stored.
  static void Move(const Set& records, Set& from, Set& to) {
    to = Union(to, Difference(records, from));
    from = Difference(from, records);
  }
};

}  // namespace storage
