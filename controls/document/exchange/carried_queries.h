// The queries of links in copied text. Every infobase counts its IDs alike, so they name their items by the
// names that these have at the source.
#pragma once

#include "controls/document/text/token_writer.h"
#include "manager/tav.h"

namespace document {

// Hands the token on for the clipboard, and from there for the target.
void SendWithItemNames(tagTAV* source, TokenSink& sink, uint32_t token, uintptr_t a, uintptr_t b);
void SendWithItemIds(tagTAV* target, TokenSink& sink, uint32_t token, uintptr_t a, uintptr_t b);

}  // namespace document
