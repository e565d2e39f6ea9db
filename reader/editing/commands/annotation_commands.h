// The commands with which readers mark the text.
#pragma once

#include "reader/editing/commands/active_document.h"

namespace reader {

EXECUTE_PROC(Doc_DoNote);
UPDATE_PROC(Doc_DoNoteUI);
EXECUTE_PROC(Doc_DoRemoveNote);
UPDATE_PROC(Doc_DoRemoveNoteUI);

EXECUTE_PROC(Doc_DoRemoveHighlighter);
UPDATE_PROC(Doc_DoRemoveHighlighterUI);

}  // namespace reader
