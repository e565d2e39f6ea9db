// Lists the pictures and other objects of an infobase, loads them from files and stores them to files, and
// lets the user choose one. It shows its failures itself, and changes its argument only when it is accepted.
#pragma once

#include <string>

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace dialogs {

// `*object`, which may be none, is selected at first.
bool ObjectManagerDialog(ZWND owner, tagTAV* infobase, tagTAVID* object);

struct ObjectTarget {
  tagTAVID object{};  // in the infobase that has it
  std::string name;
  tagTAVID infobase{};  // out; none: the link's own
  std::string locator;  // empty: the link's own. Else the object is found there by its name
};
// For a link in `infobase`, which may lead into another.
bool ObjectManagerDialog(ZWND owner, tagTAV* infobase, ObjectTarget* target);

}  // namespace dialogs
