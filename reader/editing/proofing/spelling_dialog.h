// The dialog that checks the spelling of a document, starting at the caret.
#pragma once

#include <functional>

#include "platform/desk/font.h"
#include "uikit/base/key.h"

namespace reader {

// Call these functions when the reader starts and exits. `configuration` contains the path of the user's
// dictionary, and can be null. Until the reader exits, the dialog remembers which words to ignore and which
// ones to change everywhere.
void SpellDialogStart(const uikit::Key* configuration);
void SpellDialogStop(const uikit::Key* configuration);

// Returns 0 if the dialog has run. Otherwise, the current error contains the reason. If the dialog covers the
// word that it asks about, it moves. `onMoved` is called whenever the position in the document may have
// changed. `font` can be null.
int32_t SpellDialog(ZWND owner, const desk::Font* font, ZWND document, std::function<void()> onMoved = {});

}  // namespace reader
