// Checks the spelling of a document's text from its caret on.
#pragma once

#include <functional>

#include "platform/desk/font.h"
#include "uikit/base/key.h"

namespace reader {

// With the reader's key, which may be null and keeps the path of the user's dictionary. The words to ignore
// and to change everywhere are kept from the start to the stop.
void SpellDialogStart(const uikit::Key* configuration);
void SpellDialogStop(const uikit::Key* configuration);

// `font` may be null. The dialog finds its place beside the word that it asks about. 0 when it has run; else
// the current error says why not. `moved` is called when the document's place may have changed.
int32_t SpellDialog(ZWND owner, const desk::Font* font, ZWND document, std::function<void()> onMoved = {});

}  // namespace reader
