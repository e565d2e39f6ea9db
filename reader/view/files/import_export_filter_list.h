// The filters that can be chosen for an import or export, and the tool session to which they belong.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/file_dialog_filter.h"
#include "reader/view/files/filter_runs/filter_smart_pointers.h"

namespace reader {

struct ImportExportFilterList {
  ToolSession session;
  // Names of the filters. For imports, the first one is empty and stands for automatic detection.
  std::vector<std::string> keys;
  std::vector<platform::FileDialogFilter> types;  // the file type for each filter
};

// Lists all import filters (FLTTYPE_FROM) or export filters (FLTTYPE_TO) for files. If there are none,
// returns nullopt and writes the reason to `error`.
std::optional<ImportExportFilterList> ListTools(const char* toolType, std::string* error);

// Returns the filter that is best suited for this file, judging by its contents and its name.
std::optional<std::string> DetectFilter(const ImportExportFilterList& tools, const std::string& path);

}  // namespace reader
