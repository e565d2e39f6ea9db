// Commands that add a link to the selected text, or change the link at the caret.
#pragma once

#include "reader/editing/commands/active_document_lookup.h"

namespace reader {

EXECUTE_PROC(Doc_DoJumpLink);
UPDATE_PROC(Doc_DoJumpLinkUI);
EXECUTE_PROC(Doc_DoPopupLink);
UPDATE_PROC(Doc_DoPopupLinkUI);
EXECUTE_PROC(Doc_DoNamedPopupLink);
UPDATE_PROC(Doc_DoNamedPopupLinkUI);
EXECUTE_PROC(Doc_DoEndNoteLink);
UPDATE_PROC(Doc_DoEndNoteLinkUI);
EXECUTE_PROC(Doc_DoQueryLink);
UPDATE_PROC(Doc_DoQueryLinkUI);
EXECUTE_PROC(Doc_DoDataLink);
UPDATE_PROC(Doc_DoDataLinkUI);
EXECUTE_PROC(Doc_DoObjectLink);
UPDATE_PROC(Doc_DoObjectLinkUI);
EXECUTE_PROC(Doc_DoProgramLink);
UPDATE_PROC(Doc_DoProgramLinkUI);
EXECUTE_PROC(Doc_DoCommandLink);
UPDATE_PROC(Doc_DoCommandLinkUI);
EXECUTE_PROC(Doc_DoWebLink);
UPDATE_PROC(Doc_DoWebLinkUI);

EXECUTE_PROC(Doc_DoRemoveLink);
UPDATE_PROC(Doc_DoRemoveLinkUI);
EXECUTE_PROC(Doc_DoJumpDest);
UPDATE_PROC(Doc_DoJumpDestUI);

}  // namespace reader
