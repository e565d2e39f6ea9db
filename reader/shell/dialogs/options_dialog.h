// The Options dialog: the preferences of the frame and of one view, and the pages that extensions have added.
#pragma once

#include <map>
#include <string>

#include "reader/shell/infobase_view_api.h"

namespace reader::shell {

struct tagOPTIONS {
  uint32_t pages = 0;             // one bit for each page to display
  std::map<int, int32_t> values;  // the key is the ID of the control
  ViewFont font, printFont;
  // If true, `font` is the infobase's own font, and the user can't change it.
  bool infobaseHasFont = false;
  std::string infobaseDirectory, webBrowser;
};

tagOPTIONS Options_Get(ZWND view);
bool Options_Dialog(ZWND parent, tagOPTIONS* options);  // returns true if the user has clicked OK
// Sets only the options that the user has changed in the dialog. `before` is the result of `Options_Get`.
// Each changed option also becomes the default for new views. The other defaults may have been set in another
// view, so they aren't replaced with the values from this view.
void Options_Set(ZWND view, const tagOPTIONS& options, const tagOPTIONS& before);

}  // namespace reader::shell
