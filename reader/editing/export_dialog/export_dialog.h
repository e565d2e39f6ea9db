// The dialog in which the user chooses what to export: the records, the file and the export filter.
#pragma once

#include <string>
#include <vector>

#include "filters/filter_framework_interface.h"
#include "platform/desk/types.h"
#include "platform/file_dialog_filter.h"

namespace reader {

enum EXPORT_RANGE { kExportAll, kExportShown, kExportTagged, kExportSelection, kExportChecked };

// The options from which the user can choose.
struct ExportOptions {
  std::string folder;
  bool hasSelection = false, hasTagged = false, hasChecked = false;
  tagTOOLSESSION* tools = nullptr;
  std::vector<platform::FileDialogFilter> types;
  std::vector<std::string> toolNames;  // the name of the export filter for each type
};

// The initial values when the dialog opens, and the user's choice after it has closed.
struct ExportChoice {
  // If the user types a name without an extension, it gets the extension of the file type.
  std::string path;
  // The selected file type, as an index into `ExportOptions::types`. It is updated even if the user cancels
  // the dialog.
  int typeIndex = 0;
  EXPORT_RANGE range = kExportShown;
};

// Returns false if the user cancels the dialog.
bool ExportDialog(ZWND owner, const ExportOptions& options, ExportChoice* choice);

}  // namespace reader
