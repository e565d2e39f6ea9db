// The framework's sheets of options, with the program's own pages among those of the tools.
#pragma once

#include <string>
#include <vector>

#include "filters/kit/pages.h"
#include "production/document/atelier_doc.h"

class QWidget;

namespace production {

struct SheetEntry {
  const char* type = nullptr;  // null: `page` in place of a tool
  std::string key;
  std::string* options = nullptr;  // in and out; null: the tool's stored ones
  bool isStart = false;
  const char* file = nullptr;  // the source that the options are for
  flt::OptionPage page;
};
// Each answers true after OK, and has changed nothing otherwise.
bool RunOptionSheet(QWidget* parent, const std::string& caption, const std::vector<SheetEntry>& entries);
bool ToolOptionDialog(QWidget* parent, const char* type, const Tool& tool);
// The caller stores the build. Without a document there is no intermediate file to choose.
bool BuildOptionDialog(QWidget* parent, CBuild& build, CAtelierDoc* document);
bool SourceOptionDialog(QWidget* parent, CAtelierDoc& document, size_t row);

}  // namespace production
