// Finds and replaces text in a document, from its caret on.
#pragma once

#include <functional>

#include "platform/desk/types.h"

namespace reader {

// It shows its failures itself, and opens with the texts and options of the last time. `moved` is called when
// the document's place may have changed.
int ReplaceDialog(ZWND owner, ZWND document, std::function<void()> onMoved = {});

}  // namespace reader
