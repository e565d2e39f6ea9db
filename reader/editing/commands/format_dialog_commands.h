// Commands that open the format dialogs.
#pragma once

#include "reader/editing/commands/table_commands.h"

namespace reader {

EXECUTE_PROC(Doc_DoCharacter);
EXECUTE_PROC(Doc_DoParagraph);
EXECUTE_PROC(Doc_DoTabs);
EXECUTE_PROC(Doc_DoBorder);
EXECUTE_PROC(Doc_DoStyle);
constexpr CmdUpdateProc Doc_DoLayoutUI = ViewUI<kNeedsEditing>;

EXECUTE_PROC(Doc_DoTextProperties);
constexpr CmdUpdateProc Doc_DoTextPropertiesUI = ViewUI<kNeedsDocumentFocus>;
EXECUTE_PROC(Doc_DoObjectProperties);
UPDATE_PROC(Doc_DoObjectPropertiesUI);

EXECUTE_PROC(Doc_DoInsertTable);
UPDATE_PROC(Doc_DoInsertTableUI);
EXECUTE_PROC(Doc_DoTableFormat);
EXECUTE_PROC(Doc_DoCellFormat);
EXECUTE_PROC(Doc_DoTableBorder);
EXECUTE_PROC(Doc_DoCellBorder);
constexpr CmdUpdateProc Doc_DoTableFormatUI = Doc_DoInsertRowsUI, Doc_DoCellFormatUI = Doc_DoInsertRowsUI,
                        Doc_DoTableBorderUI = Doc_DoInsertRowsUI, Doc_DoCellBorderUI = Doc_DoInsertRowsUI;

}  // namespace reader
