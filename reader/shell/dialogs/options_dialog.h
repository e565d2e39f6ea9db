// The Options dialog: the preferences of the frame and of one view, and the pages that extensions have added.
#pragma once

#include <map>
#include <string>

#include "reader/shell/tav_view.h"

namespace reader::shell {

struct tagOPTIONS {
  uint32_t pages = 0;             // a bit for each
  std::map<int, int32_t> values;  // by the number of the control
  ViewFont font, printFont;
  bool infobaseHasFont = false;  // `font` is then that, and can't be changed
  std::string infobaseDirectory, webBrowser;
};

tagOPTIONS Options_Get(ZWND view);
bool Options_Dialog(ZWND parent, tagOPTIONS* options);  // true for OK
void Options_Set(ZWND view, const tagOPTIONS& options);

}  // namespace reader::shell
