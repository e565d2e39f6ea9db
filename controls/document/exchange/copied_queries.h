// Converts the queries in the links of copied text. Queries refer to items (such as fields) by ID, but in
// another infobase, the same ID is a different item. So on the clipboard, queries contain the names of items
// instead.
#pragma once

#include "controls/document/text/token_writer.h"
#include "manager/tav.h"

namespace document {

// `SendWithItemNames` sends a token to the clipboard, with names instead of the IDs in the source infobase.
// `SendWithItemIds` sends a token from the clipboard to the text, with the IDs in the target infobase.
void SendWithItemNames(tagTAV* source, TokenSink& sink, uint32_t token, uintptr_t a, uintptr_t b);
void SendWithItemIds(tagTAV* target, TokenSink& sink, uint32_t token, uintptr_t a, uintptr_t b);

}  // namespace document
