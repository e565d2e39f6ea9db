// Commands without a dialog, which format the selected text or insert breaks.
#pragma once

#include "reader/editing/commands/active_document_lookup.h"

namespace reader {

EXECUTE_PROC(Doc_DoBold);
UPDATE_PROC(Doc_DoBoldUI);
EXECUTE_PROC(Doc_DoItalic);
UPDATE_PROC(Doc_DoItalicUI);
EXECUTE_PROC(Doc_DoUnderline);
UPDATE_PROC(Doc_DoUnderlineUI);
EXECUTE_PROC(Doc_DoStrikeout);
UPDATE_PROC(Doc_DoStrikeoutUI);

EXECUTE_PROC(Doc_DoAlignLeft);
UPDATE_PROC(Doc_DoAlignLeftUI);
EXECUTE_PROC(Doc_DoCenter);
UPDATE_PROC(Doc_DoCenterUI);
EXECUTE_PROC(Doc_DoAlignRight);
UPDATE_PROC(Doc_DoAlignRightUI);
EXECUTE_PROC(Doc_DoFullJustify);
UPDATE_PROC(Doc_DoFullJustifyUI);

EXECUTE_PROC(Doc_DoLineBreak);
EXECUTE_PROC(Doc_DoParagraphBreak);
constexpr CmdUpdateProc Doc_DoBreakUI = ViewUI<kNeedsEditing>;
EXECUTE_PROC(Doc_DoRecordBreak);
EXECUTE_PROC(Doc_DoPageBreak);
constexpr CmdUpdateProc Doc_DoRecordBreakUI = ViewUI<kNeedsEditingRecords>;

EXECUTE_PROC(Doc_DoSetHeading);
UPDATE_PROC(Doc_DoSetHeadingUI);

}  // namespace reader
