// Copies objects, such as pictures, from one infobase to another. No object is left open, because that would
// prevent the infobase from being saved.
#pragma once

#include "controls/document/clipboard/style_and_field_serialization.h"

namespace document {

// These functions throw if the manager reports an error.

// Reads the class, data and properties of the object with the ID `object.id` into `object`. If the object is
// a picture with links, also stores the names of their targets. Returns TAV_OK.
int32_t ReadObject(tagTAV* infobase, Definition& object);
// Adds the objects to the infobase `target`. If a name is already used there, " 1", " 2" and so on is
// appended until the name is free, or belongs to an object with the same content. Adds the new IDs to `ids`,
// which must already contain all other definitions, because the links in pictures are updated with these IDs.
void TransferObjects(tagTAV* target, std::vector<const Definition*> objects, IdMapping& ids);

}  // namespace document
