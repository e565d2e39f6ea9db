// The dialog that finds and replaces text in a document, starting at the caret.
#pragma once

#include <functional>

#include "platform/desk/types.h"

namespace reader {

// The dialog displays its own error messages, and opens with the texts and options that were used last.
// `onMoved` is called whenever the position in the document may have changed.
int ReplaceDialog(ZWND owner, ZWND document, std::function<void()> onMoved = {});

}  // namespace reader
