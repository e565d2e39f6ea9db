// Decides whether typed letters go into the text or into the query box. After a search, users read, highlight
// text and write notes. Then they type the next query, usually without checking where the caret is. So while
// a view has a query, letters that are typed in its text or in a popup go into the query box instead. This
// ends when the user does something that indicates writing, such as clicking in the text.
#pragma once

#include <string_view>

#include "platform/desk/types.h"

namespace reader {

// Call this function after a search, when moving to a hit, when highlighting text, and when closing a popup.
void StartTypingIntoQueryBox(ZWND view);
// Call this function after a click in the text, and in commands that insert something there. Key presses are
// detected automatically.
void StopTypingIntoQueryBox(ZWND view);
// Handles DOCUMENT_EVENT_TYPED. Returns the result code for that event.
int32_t HandleTypedText(ZWND view, std::string_view text);

}  // namespace reader
