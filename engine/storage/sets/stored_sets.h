// Sets in the record store.
#pragma once

#include <optional>

#include "engine/storage/pages/transaction.h"
#include "engine/storage/pages/vhandle.h"
#include "engine/storage/sets/smart_set.h"

namespace storage {

Set LoadSet(CTransaction& transaction, VHANDLE stored);  // a null handle is an empty set
VHANDLE StoreSet(CTransaction& transaction, const Set& set);
void FreeSet(CTransaction& transaction, VHANDLE stored);

// The three records of a term. Hit data that the index does not keep has a null handle.
struct StoredHits {
  VHANDLE set, frequencies, offsets;
  friend bool operator==(const StoredHits&, const StoredHits&) = default;
};

// Reads no more hit data than asked for.
CSmartSet LoadHits(CTransaction& transaction, const StoredHits& stored, HitData hitsToLoad);
// Only what stands in records of `among`: of a common word this takes little time and memory.
CSmartSet LoadHits(CTransaction& transaction, const StoredHits& stored, HitData hitsToLoad,
                   const Set& selection);
StoredHits StoreHits(CTransaction& transaction, const CSmartSet& set);
void FreeHits(CTransaction& transaction, const StoredHits& stored);

// Changes a set where it is stored, as `Merge` does: only the pages around the records are written. Returns
// the change in the number of members. `stored` names the records of the store as they are then: those it
// named before need no freeing. Nothing is done when no member would be left, or so much changes that the set
// is better written anew.
std::optional<int64_t> UpdateStoredHits(CTransaction& transaction, StoredHits& stored, const Set& removed,
                                        const CSmartSet& added);

}  // namespace storage
