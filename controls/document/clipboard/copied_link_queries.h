// Converts the queries in the links of copied text. Queries refer to items (such as fields) by ID, but in
// another infobase, the same ID belongs to a different item. Queries on the clipboard therefore also contain
// the current names of their items.
#pragma once

#include "controls/document/text/token_sink.h"
#include "manager/tav.h"

namespace document {

// Sends a token to the clipboard. Adds the names of the items in the source infobase to the queries in this
// token.
void SendWithItemNames(tagTAV* source, TokenSink& sink, uint32_t token, uintptr_t a, uintptr_t b);
// Sends a token from the clipboard to the text. Adds the IDs of the items in the target infobase to the
// queries in this token. If `isFromTarget` is true, the text was copied from this infobase. Its items are
// then found by ID instead of by name, because they may have been renamed since.
void SendWithItemIds(tagTAV* target, bool isFromTarget, TokenSink& sink, uint32_t token, uintptr_t a,
                     uintptr_t b);

}  // namespace document
