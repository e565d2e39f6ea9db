#pragma once

#include <string>

namespace platform {

// An entry in the list of file types in a file dialog.
struct FileFilter {
  std::string name;
  std::string patterns;  // such as "*.tav;*.sdw"; not case-sensitive, and "*.*" matches all files
  bool operator==(const FileFilter&) const = default;
};

}  // namespace platform
