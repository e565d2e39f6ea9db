// Keeps destinations and bookmarks unique when text is copied. A destination or bookmark can mark only one
// position in the infobase.
#pragma once

#include "controls/document/editor/editor.h"

namespace document {

// Removes destinations and bookmarks from the fragment (a piece of text to be inserted) if they already exist
// in the infobase. They therefore stay with the original text instead of moving to the copy. Those in the
// record `replacedRecord` don't count.
void RemoveDuplicateMarks(Editor& editor, Fragment& fragment, const tagTAVID& replacedRecord = {});

}  // namespace document
