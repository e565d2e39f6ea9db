// The view's commands that read and write files, and its small dialogs.
#pragma once

#include <optional>

#include "reader/view/command_procedure.h"
#include "reader/view/view.h"

namespace reader {

EXECUTE_PROC(TavView_DoImport);
UPDATE_PROC(TavView_DoImportUI);
EXECUTE_PROC(TavView_DoExport);
UPDATE_PROC(TavView_DoExportUI);
EXECUTE_PROC(TavView_DoCreateShortcut);

EXECUTE_PROC(TavView_DoPrint);
UPDATE_PROC(TavView_DoPrintUI);
EXECUTE_PROC(TavView_DoPageSetup);

// Lists, imports, exports, renames and deletes them. False only when the dialog can't be made.
bool QueryTemplateDialog(ZWND owner, tagTAV* infobase);
// In percent. None when cancelled.
std::optional<int32_t> ZoomDialog(ZWND owner, int32_t zoom, int32_t max = 500);
// Folds the contents to the level that the user chooses. False when cancelled.
bool ExpandToLevelDialog(ZWND owner, tagTAV* infobase, ZWND contents);

}  // namespace reader
