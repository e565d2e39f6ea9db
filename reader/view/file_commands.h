// The view's commands for reading and writing files, and some small dialogs.
#pragma once

#include <optional>

#include "reader/view/command_handler_declaration_macros.h"
#include "reader/view/infobase_view.h"

namespace reader {

EXECUTE_PROC(TavView_DoImport);
UPDATE_PROC(TavView_DoImportUI);
EXECUTE_PROC(TavView_DoExport);
UPDATE_PROC(TavView_DoExportUI);
EXECUTE_PROC(TavView_DoCreateShortcut);

EXECUTE_PROC(TavView_DoPrint);
UPDATE_PROC(TavView_DoPrintUI);
EXECUTE_PROC(TavView_DoPageSetup);

// Lets the user import, export, rename and delete query templates. Returns false only if the dialog can't be
// created.
bool QueryTemplateDialog(ZWND owner, tagTAV* infobase);
// `zoom` and the result are percentages. Returns nullopt if the user cancels.
std::optional<int32_t> ZoomDialog(ZWND owner, int32_t zoom, int32_t max = 500);
// Expands the table of contents down to the level that the user chooses. Returns false if the user cancels.
bool ExpandToLevelDialog(ZWND owner, tagTAV* infobase, ZWND contents);

}  // namespace reader
