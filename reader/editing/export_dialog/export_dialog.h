// Asks which records to export, into which file and through which filter.
#pragma once

#include <string>
#include <vector>

#include "filters/tavflt.h"
#include "platform/desk/types.h"
#include "platform/file_filter.h"

namespace reader {

enum EXPORT_RANGE { kExportAll, kExportShown, kExportTagged, kExportSelection, kExportChecked };

// What there is to choose from.
struct ExportOptions {
  std::string folder;
  bool hasSelection = false, hasTagged = false, hasChecked = false;
  tagTOOLSESSION* tools = nullptr;
  std::vector<platform::FileFilter> types;
  std::vector<std::string> toolNames;  // one for each type
};

struct ExportChoice {
  std::string path;   // in and out; one that is typed without an extension gets that of its type
  int typeIndex = 0;  // in and out, also after Cancel
  EXPORT_RANGE range = kExportShown;
};

// False when cancelled.
bool ExportDialog(ZWND owner, const ExportOptions& options, ExportChoice* choice);

}  // namespace reader
