// A name leads to one place of the text.
#pragma once

#include "controls/document/editor/editor.h"

namespace document {

// Takes the destinations and bookmarks out of a fragment that the infobase's text has already: a copy leaves
// them with its original.
void RemoveDuplicateMarks(Editor& editor, Fragment& fragment);

}  // namespace document
