// Open and New. Both begin in the folder of the file that was chosen last, at first in the infobase
// directory.
#pragma once

#include <optional>
#include <string>

#include "manager/tav.h"

namespace reader::shell {

struct tagOPENDLG {
  std::string path;
  tagTAVOPENOPTIONSA options{.size = sizeof(tagTAVOPENOPTIONSA)};  // with the pass phrase, if one was typed
};
std::optional<tagOPENDLG> OpenDialog();  // none when cancelled

struct tagNEWDLG {
  std::string path;
  tagTAVCREATEOPTIONSA options{.size = sizeof(tagTAVCREATEOPTIONSA), .compression = 1};
  bool indexPopups = false;
  bool indexNotes = false;
};
// Also offers a shadow of the active infobase, where that allows one.
std::optional<tagNEWDLG> NewDialog();

}  // namespace reader::shell
