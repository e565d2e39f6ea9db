// The records that an item refers to.
#pragma once

#include <functional>

#include "engine/storage/encoding/item_encoding.h"
#include "engine/storage/records/record_store.h"

namespace storage {

// Calls `visit` for every handle in the item that is not null, with the partition of its record. `item` is an
// object of the class for which the table was made; its handles may be changed.
void VisitStreams(ElementTable elements, void* item,
                  const std::function<void(VHANDLE& record, VSTREAM_PARTITION partition)>& visit);

// Frees the records that `before` refers to and `after` does not. `after` may be null.
void FreeReferences(ElementTable elements, void* oldItem, void* newItem, CTransaction& transaction);

// Copies the item's records from one transaction to another and puts their new handles into the item.
void CopyReferences(ElementTable elements, void* item, CTransaction& from, CTransaction& to);

}  // namespace storage
