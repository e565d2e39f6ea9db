// Converts the queries in the links of copied text. Queries refer to items (such as fields) by ID, but in
// another infobase, the same ID is a different item. So queries on the clipboard also contain the current
// names of their items.
#pragma once

#include "controls/document/text/token_writer.h"
#include "manager/tav.h"

namespace document {

// Sends a token to the clipboard, with the names that the items have in the source infobase.
void SendWithItemNames(tagTAV* source, TokenSink& sink, uint32_t token, uintptr_t a, uintptr_t b);
// Sends a token from the clipboard to the text, with the IDs that the items have in the target infobase. If
// `isFromTarget` is true, the text was copied from this infobase. Its items are then found by ID instead of
// by name, because they may have been renamed since.
void SendWithItemIds(tagTAV* target, bool isFromTarget, TokenSink& sink, uint32_t token, uintptr_t a,
                     uintptr_t b);

}  // namespace document
