// Commands for the clipboard, for undoing changes, and for embedding files.
#pragma once

#include "reader/editing/commands/active_document_lookup.h"

namespace reader {

EXECUTE_PROC(Doc_DoCut);
UPDATE_PROC(Doc_DoCutUI);
EXECUTE_PROC(Doc_DoCopy);
UPDATE_PROC(Doc_DoCopyUI);
EXECUTE_PROC(Doc_DoPaste);
EXECUTE_PROC(Doc_DoPasteSpecial);
UPDATE_PROC(Doc_DoPasteUI);
EXECUTE_PROC(Doc_DoUndo);
UPDATE_PROC(Doc_DoUndoUI);

EXECUTE_PROC(Doc_DoInsertObject);
constexpr CmdUpdateProc Doc_DoInsertObjectUI = ViewUI<kNeedsEditing>;
UPDATE_PROC(Doc_DoEditLinksUI);

}  // namespace reader
