// For tests: a view that shows nothing and notes what it is asked. It opens any name that does not hold
// "missing"; a file that exists it opens as a real infobase.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "reader/shell/tav_view.h"

namespace reader::test {

struct StandIn {
  std::vector<std::string> log;  // "open a.tav", "query love", "end view"
  std::string failingStep;       // of the start, as the log calls it
  bool mayClose = true;
  int32_t bold = 0;  // or 1, or 2 for mixed
  ZWND popup = nullptr;
  std::vector<std::string> templates;
  ObjectVerbs object;
  std::function<bool()> save;  // what the command does

  // All views share their preferences: the plain ones by the getter's name.
  std::map<std::string, int32_t> values;
  ViewFont font{"Arial", 9};
  std::optional<ViewFont> infobaseFont;
  tagDOCUMENTPRINTOPTIONS print{.pathFontSize = 12, .pathFontName = "Arial", .columns = 1};
  tagPAGEMARGINS margins{};
  tagTAVCREATEOPTIONSA created{};
};
StandIn& TheStandIn();

}  // namespace reader::test
