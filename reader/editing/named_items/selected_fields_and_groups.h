// Finds the fields or groups of the selected text in a document.
#pragma once

#include <vector>

#include "controls/document.h"
#include "reader/editing/named_items/style_and_bookmark_dialog_base.h"

namespace reader {

// `walk` is Document_GetFields, Document_GetGroups or a similar function, whose error code is returned. Each
// item is listed once, and the items are sorted by name. IDs without a name are ignored.
int32_t GetUsedItems(ZWND document, int32_t (*walk)(ZWND, DOCUMENTIDPROC, void*), tagTAV* infobase,
                     const NamedItemKind& kind, std::vector<NamedItem>* items);

}  // namespace reader
