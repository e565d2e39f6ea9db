#pragma once

#include <string>

namespace platform {

// One entry of a file dialog's list of types.
struct FileFilter {
  std::string name;
  std::string patterns;  // "*.tav;*.sdw": any case matches, and "*.*" is all files
  bool operator==(const FileFilter&) const = default;
};

}  // namespace platform
