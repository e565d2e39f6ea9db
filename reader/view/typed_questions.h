// After a search one types the next question, mostly without a look at where the caret stands. So letters
// that reach a text of the view, its own or that of a popup with a hit, go into the query box, until a click
// into the text, or a key that types nothing, shows that the text is meant.
#pragma once

#include <string_view>

#include "platform/desk/types.h"

namespace reader {

void BeginTypedQuestions(ZWND view);
void EndTypedQuestions(ZWND view);
// For DOCUMENT_EVENT_TYPED, whose answer it gives.
int32_t OfferTyped(ZWND view, std::string_view letters);

}  // namespace reader
