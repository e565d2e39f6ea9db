#pragma once

#include <string>

namespace platform {

// An entry in the list of file types in a file dialog.
struct FileDialogFilter {
  std::string name;
  std::string patterns;  // such as "*.tav;*.sdw"; not case-sensitive, and "*.*" matches all files
  bool operator==(const FileDialogFilter&) const = default;
};

}  // namespace platform
