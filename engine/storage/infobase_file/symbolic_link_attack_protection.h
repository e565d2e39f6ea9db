// Protection against symbolic links. An infobase that was received from somebody else may come with links
// that have the names of its lock file and undo files. Writing to such a link, or deleting its target, would
// damage the user's other files, so check these names with `IsSymbolicLink` before opening them. If other
// users may write to the folder, they could create a link right after this check. Only the flag
// `platform::kOpenNoLink` protects against that.
#pragma once

#include <filesystem>
#include <string>

namespace storage {

inline bool IsSymbolicLink(const std::string& path) {
  std::error_code missing;
  return std::filesystem::is_symlink(path, missing);
}

}  // namespace storage
