// A package: an embedded object that wraps a file.
#pragma once

#include "platform/ole/tree.h"

namespace ole {

struct Package {
  bool operator==(const Package&) const = default;

  std::string name;                 // UTF-8, as it came from outside: it is not safe as a file's name
  std::optional<std::string> file;  // none for a link or a command, which is never opened
};

// None when the object is of another class, or damaged.
std::optional<Package> ReadPackage(const Tree& object);
// The name, in UTF-8 and without a folder, also stands for both paths.
Tree MakePackage(std::string_view name, std::string_view file);

}  // namespace ole
