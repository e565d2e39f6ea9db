// The changes of a set that is too large to be written anew for each of them.
#pragma once

#include "engine/storage/sets/record_set.h"

namespace storage {

// What has come to the set and what has left it; no record is in both. Only records that the set lacks are
// added, only its members removed.
struct DeltaSets {
  Set added, removed;

  void Add(const Set& records) { Move(records, removed, added); }
  void Remove(const Set& records) { Move(records, added, removed); }
  Set ApplyTo(const Set& base) const { return Merge(base, added, removed); }

 private:
  // A record that goes back to where it was needs no note.
  static void Move(const Set& records, Set& from, Set& to) {
    to = Union(to, Difference(records, from));
    from = Difference(from, records);
  }
};

}  // namespace storage
