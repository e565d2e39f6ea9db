// The dialogs that open an infobase and create a new one. Both start in the folder of the last chosen file,
// or initially in the infobase directory.
#pragma once

#include <optional>
#include <string>

#include "manager/tav.h"

namespace reader::shell {

struct tagOPENDLG {
  std::string path;
  // Contains the password if the user has typed one.
  tagTAVOPENOPTIONSA options{.size = sizeof(tagTAVOPENOPTIONSA)};
};
std::optional<tagOPENDLG> OpenDialog();  // nullopt if the user has canceled the dialog

struct tagNEWDLG {
  std::string path;
  tagTAVCREATEOPTIONSA options{.size = sizeof(tagTAVCREATEOPTIONSA), .compression = 1};
  bool indexPopups = true;
  bool indexNotes = true;
};
// Lets the user create a new infobase. If the active infobase permits it, the user can also create a shadow,
// which is a file with the user's own notes and changes to the active infobase.
std::optional<tagNEWDLG> NewDialog();

}  // namespace reader::shell
