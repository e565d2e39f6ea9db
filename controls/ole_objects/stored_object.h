// Reads and writes embedded objects in an infobase. All functions throw if they fail.
#pragma once

#include "manager/tav.h"
#include "platform/ole/object_picture.h"
#include "platform/ole/packaged_file.h"

namespace controls {

struct StoredObject {
  std::string className;
  bool isStatic = false;  // the object consists only of a picture
  std::optional<ole::ObjectPicture> picture;
  std::optional<ole::PackagedFile> package;
};

// Reads the whole object and closes it again.
StoredObject ReadStoredObject(tagTAV* infobase, const tagTAVID& id);

ole::PackagedFile ReadPackageFromFile(const std::string& path);
// Stores this package as a new object in the infobase. If that fails, nothing is created.
tagTAVID StorePackage(tagTAV* infobase, const ole::PackagedFile& package);

}  // namespace controls
