// The dialog that lists the pictures and other objects in an infobase, loads them from files, stores them in
// files, and lets the user choose one. It displays its own error messages, and changes its argument only if
// the user clicks OK.
#pragma once

#include <string>

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace dialogs {

// Initially selects `*object`, which may be an empty ID.
bool ObjectManagerDialog(ZWND owner, tagTAV* infobase, tagTAVID* object);

struct ObjectTarget {
  tagTAVID object{};  // ID of the object in the infobase that contains it
  std::string name;
  tagTAVID infobase{};  // output only; empty for the infobase that contains the link
  // The infobase that contains the object, or empty if it is the one that contains the link. In any other
  // infobase, the object is found by its name.
  std::string locator;
};
// Lets the user choose the object for a link in `infobase`. The object may be in another infobase.
bool ObjectManagerDialog(ZWND owner, tagTAV* infobase, ObjectTarget* target);

}  // namespace dialogs
