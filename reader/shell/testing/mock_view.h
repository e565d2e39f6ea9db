// For tests of the shell: replaces the code in reader/view with mock views. They display nothing, but record
// which functions are called. They accept any infobase name. If a file with this name exists, it is opened as
// a real infobase. Names that contain "missing" or "declined" can't be opened.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "reader/shell/infobase_view_api.h"

namespace reader::test {

struct MockView {
  std::vector<std::string> log;  // such as "open a.tav", "query love", "end view"
  std::string failingStep;       // the startup step that must fail, such as "view"
  bool mayClose = true;
  int32_t bold = 0;  // the state of the Bold command: 0 for off, 1 for on, 2 for mixed
  ZWND popup = nullptr;
  std::vector<std::string> templates;
  ObjectVerbs object;
  std::function<bool()> save;  // called by the Save command

  // Preferences, which all views share. The keys of `values` are usually the names of the getter functions.
  std::map<std::string, int32_t> values;
  ViewFont font{"Arial", 9};
  std::optional<ViewFont> infobaseFont;
  tagDOCUMENTPRINTOPTIONS print{.pathFontSize = 12, .pathFontName = "Arial", .columns = 1};
  tagPAGEMARGINS margins{};
  tagTAVCREATEOPTIONSA created{};
};
MockView& GetMockView();

}  // namespace reader::test
