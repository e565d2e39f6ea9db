// Sets in the record store.
#pragma once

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
};

// Reads no more hit data than asked for.
CSmartSet LoadHits(CTransaction& transaction, const StoredHits& stored, Hits want);
StoredHits StoreHits(CTransaction& transaction, const CSmartSet& set);
void FreeHits(CTransaction& transaction, const StoredHits& stored);

}  // namespace storage
