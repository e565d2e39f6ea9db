// Finds and replaces text in a document, from its caret on.
#pragma once

#include "platform/desk/types.h"

namespace reader {

// It shows its failures itself, and opens with the texts and options of the last time.
int ReplaceDialog(ZWND owner, ZWND document);

}  // namespace reader
