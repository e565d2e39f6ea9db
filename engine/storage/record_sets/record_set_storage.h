// Reads and writes record sets in an infobase.
#pragma once

#include <optional>

#include "engine/storage/infobase_file/transaction.h"
#include "engine/storage/infobase_file/vhandle.h"
#include "engine/storage/record_sets/smart_set.h"

namespace storage {

Set LoadSet(CTransaction& transaction, VHANDLE stored);  // returns an empty set for a null handle
VHANDLE StoreSet(CTransaction& transaction, const Set& set);
void FreeSet(CTransaction& transaction, VHANDLE stored);

// The stored data for a term: the records that contain it, and its hits. Handles are null if the index
// doesn't contain this kind of data.
struct StoredHits {
  VHANDLE set, frequencies, offsets;
  friend bool operator==(const StoredHits&, const StoredHits&) = default;
};

// Reads a set with the selected kinds of hit data.
CSmartSet LoadHits(CTransaction& transaction, const StoredHits& stored, HitData hitsToLoad);
// Like `LoadHits` above, but reads only records that are also in `selection`. For a common word, this saves
// much time and memory.
CSmartSet LoadHits(CTransaction& transaction, const StoredHits& stored, HitData hitsToLoad,
                   const Set& selection);
StoredHits StoreHits(CTransaction& transaction, const CSmartSet& set);
void FreeHits(CTransaction& transaction, const StoredHits& stored);

// Removes members from a stored set and adds others, like `Merge`, but writes only the pages near the changed
// members. Returns the change in the number of members. `stored` receives the new handles, and the old ones
// must not be freed.
//
// If no members would be left, or if so much would change that it is better to store the whole set again, the
// function returns std::nullopt and changes nothing.
std::optional<int64_t> UpdateStoredHits(CTransaction& transaction, StoredHits& stored, const Set& removed,
                                        const CSmartSet& added);

}  // namespace storage
