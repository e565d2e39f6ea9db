// Functions for the stored records that an item refers to, such as the text of a paragraph.
#pragma once

#include <functional>

#include "engine/storage/encoding/item_encoding.h"
#include "engine/storage/records/record_store.h"

namespace storage {

// Calls `visit` for each record that the item refers to. `visit` can change the handle in the item. `item`
// must be an object of the class for which the element table was made.
void VisitReferencedRecords(ElementTable elements, void* item,
                            const std::function<void(VHANDLE& record, VSTREAM_PARTITION partition)>& visit);

// Deletes the records that `oldItem` refers to, except those that `newItem` also refers to. `newItem` can be
// null.
void FreeReferences(ElementTable elements, void* oldItem, void* newItem, CTransaction& transaction);

// Copies the records that an item refers to from one transaction to another, and stores the new handles in
// the item.
void CopyReferencedRecords(ElementTable elements, void* item, CTransaction& source, CTransaction& target);

}  // namespace storage
