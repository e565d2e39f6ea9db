// Commands that are displayed as controls on a toolbar. Their update procedures also update what the control
// displays.
#pragma once

#include "reader/editing/commands/active_document_lookup.h"

namespace reader {

EXECUTE_PROC(Doc_DoStyleList);
UPDATE_PROC(Doc_DoStyleListUI);
EXECUTE_PROC(Doc_DoHighlighterList);
UPDATE_PROC(Doc_DoHighlighterListUI);
EXECUTE_PROC(Doc_DoFont);
UPDATE_PROC(Doc_DoFontUI);
EXECUTE_PROC(Doc_DoFontSize);
UPDATE_PROC(Doc_DoFontSizeUI);

}  // namespace reader
