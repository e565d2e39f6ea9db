// Embedded objects as an infobase holds them. Failures are thrown.
#pragma once

#include "manager/tav.h"
#include "platform/ole/package.h"
#include "platform/ole/presentation.h"

namespace controls {

struct StoredObject {
  std::string className;
  bool isStatic = false;  // only a picture is left of it
  std::optional<ole::Presentation> picture;
  std::optional<ole::Package> package;
};

// Reads it whole, and leaves nothing open.
StoredObject ReadStoredObject(tagTAV* infobase, const tagTAVID& id);

ole::Package ReadPackageFromFile(const std::string& path);
// Makes a new object of it, whole or not at all.
tagTAVID StorePackage(tagTAV* infobase, const ole::Package& package);

}  // namespace controls
