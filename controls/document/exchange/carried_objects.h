// Objects on their way from one infobase to another. None is left open: that would block every save.
#pragma once

#include "controls/document/exchange/carried_definitions.h"

namespace document {

// Both throw, or answer with the manager's code.

// Class, bytes and properties of the object that has the definition's ID.
int32_t ReadObject(tagTAV* infobase, Definition& object);
// Under the first of its name, and that with " 1", " 2" and so on, which is free or has the same bytes.
int32_t FindOrAddObject(tagTAV* infobase, const Definition& object, tagTAVID* id);

}  // namespace document
