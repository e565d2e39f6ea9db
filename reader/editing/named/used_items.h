// The fields or groups that the selection of a document has.
#pragma once

#include <vector>

#include "controls/document.h"
#include "reader/editing/named/item_dialog.h"

namespace reader {

// With Document_GetFields or Document_GetGroups as `walk`, whose code it answers. Each comes once, in the
// order of their names; an ID that has no name is left out.
int32_t GetUsedItems(ZWND document, int32_t (*walk)(ZWND, DOCUMENTIDPROC, void*), tagTAV* infobase,
                     const ItemKind& kind, std::vector<NamedItem>* items);

}  // namespace reader
