// A package is an embedded object that contains a file.
#pragma once

#include "platform/ole/storage_tree.h"

namespace ole {

struct PackagedFile {
  bool operator==(const PackagedFile&) const = default;

  std::string name;                 // UTF-8, as stored in the object; not safe as a file name
  std::optional<std::string> file;  // missing for links and commands, which are never opened
};

// Returns std::nullopt if the object has another class or is damaged.
std::optional<PackagedFile> ReadPackage(const StorageTree& object);
// Creates a package. `fileName` is UTF-8 and must not contain a folder. It is also stored in place of the
// source path and the temporary path.
StorageTree MakePackage(std::string_view fileName, std::string_view fileContent);

}  // namespace ole
