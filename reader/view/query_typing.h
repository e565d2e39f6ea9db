// Where typed letters go. Who has searched reads on, marks words and writes notes, and then types the next
// question, mostly without a look at where the caret stands. So while a view has a query, letters that reach
// its text, or that of a popup, go into the query box, until something shows that one writes there.
#pragma once

#include <string_view>

#include "platform/desk/types.h"

namespace reader {

// To be called after a search, at a hit, and when words are marked or a popup is closed.
void StartTypingIntoQueryBox(ZWND view);
// To be called after a click into the text, and by a command that puts something there. Keys are noted
// without this.
void StopTypingIntoQueryBox(ZWND view);
// For DOCUMENT_EVENT_TYPED, whose answer it gives.
int32_t HandleTypedText(ZWND view, std::string_view text);

}  // namespace reader
