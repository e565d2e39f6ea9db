// Property sheets with the options of filters and steps. The filter framework shows them; this program adds
// pages of its own.
#pragma once

#include <string>
#include <vector>

#include "filters/kit/option_pages.h"
#include "infobase_builder/document/atelier_doc.h"

class QWidget;

namespace infobase_builder {

struct SheetEntry {
  const char* type = nullptr;  // type of the tool whose pages are shown; null to show `page` instead
  std::string key;
  // The options to change; null for those that are stored in the tool's settings
  std::string* options = nullptr;
  bool isStart = false;
  const char* file = nullptr;  // the source file to which the options apply
  flt::OptionPage page;
};
// These functions return true if the user clicked OK. Otherwise, nothing has changed.
bool RunOptionSheet(QWidget* parent, const std::string& caption, const std::vector<SheetEntry>& entries);
bool ToolOptionDialog(QWidget* parent, const char* type, const Tool& tool);
// The caller must store the build afterwards. If `document` is null, the intermediate file can't be selected.
bool BuildOptionDialog(QWidget* parent, CBuild& build, CAtelierDoc* document);
bool SourceOptionDialog(QWidget* parent, CAtelierDoc& document, size_t row);

}  // namespace infobase_builder
