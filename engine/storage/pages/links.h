// A folder that was sent may hold links under the names of control files. They are not followed.
#pragma once

#include <filesystem>
#include <string>

namespace storage {

inline bool IsLink(const std::string& path) {
  std::error_code missing;
  return std::filesystem::is_symlink(path, missing);
}

}  // namespace storage
