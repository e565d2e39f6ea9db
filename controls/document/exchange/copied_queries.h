// The queries of links in copied text. The same ID is another item in another infobase, so on the clipboard
// the queries have the names of their items.
#pragma once

#include "controls/document/text/token_writer.h"
#include "manager/tav.h"

namespace document {

// The first hands on a token for the clipboard, with names in place of the source's IDs. The second hands on
// one from the clipboard, with the target's IDs.
void SendWithItemNames(tagTAV* source, TokenSink& sink, uint32_t token, uintptr_t a, uintptr_t b);
void SendWithItemIds(tagTAV* target, TokenSink& sink, uint32_t token, uintptr_t a, uintptr_t b);

}  // namespace document
