// Objects on their way from one infobase to another. None is left open: that would block every save.
#pragma once

#include "controls/document/exchange/copied_definitions.h"

namespace document {

// These throw what the manager refuses.

// Class, bytes and properties of the object that has the definition's ID. The links of a picture know their
// targets by name too.
int32_t ReadObject(tagTAV* infobase, Definition& object);
// Each gets the first of its name, and that with " 1", " 2" and so on, which is free or has the same content.
// Adds the target's IDs to `ids`, which has all else that comes along: a picture's links lead there too.
void TransferObjects(tagTAV* target, std::vector<const Definition*> objects, IdMapping& ids);

}  // namespace document
