#pragma once

#include "reader/editing/item_kinds/style_and_bookmark_kinds.h"

namespace reader {

// Renames an item. If the infobase's default query contains its name, the query gets the new one. Returns the
// manager library's error code.
int32_t RenameItemAndUpdateDefaultQuery(tagTAV* infobase, const NamedItemKind& kind, const char* oldName,
                                        const char* newName);

}  // namespace reader
