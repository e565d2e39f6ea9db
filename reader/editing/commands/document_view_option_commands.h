// Commands that change what the document pane displays, but not the text itself.
#pragma once

#include "reader/view/command_handler_declaration_macros.h"

namespace reader {

EXECUTE_PROC(Doc_DoViewRuler);
UPDATE_PROC(Doc_DoViewRulerUI);
EXECUTE_PROC(Doc_DoViewCodes);
UPDATE_PROC(Doc_DoViewCodesUI);
EXECUTE_PROC(Doc_DoViewHidden);
UPDATE_PROC(Doc_DoViewHiddenUI);

EXECUTE_PROC(Doc_DoViewAllRecords);
UPDATE_PROC(Doc_DoViewAllRecordsUI);
EXECUTE_PROC(Doc_DoViewRecordsWithHits);
UPDATE_PROC(Doc_DoViewRecordsWithHitsUI);
EXECUTE_PROC(Doc_DoViewTaggedRecords);
UPDATE_PROC(Doc_DoViewTaggedRecordsUI);
EXECUTE_PROC(Doc_DoViewPartitionsWithHits);
UPDATE_PROC(Doc_DoViewPartitionsWithHitsUI);
EXECUTE_PROC(Doc_DoViewReconciledRecords);
UPDATE_PROC(Doc_DoViewReconciledRecordsUI);
EXECUTE_PROC(Doc_DoViewCheckedBranches);
UPDATE_PROC(Doc_DoViewCheckedBranchesUI);

EXECUTE_PROC(Doc_DoTagRecord);
UPDATE_PROC(Doc_DoTagRecordUI);
EXECUTE_PROC(Doc_DoClearAllTags);
UPDATE_PROC(Doc_DoClearAllTagsUI);

EXECUTE_PROC(Doc_DoSetCaption);
UPDATE_PROC(Doc_DoSetCaptionUI);

}  // namespace reader
