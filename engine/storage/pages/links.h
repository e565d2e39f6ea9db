// An infobase that somebody has sent may come with links under the names of its lock and undo files. Whoever
// opens such a name asks `IsLink` first: a link would lead writes and deletions to the user's other files.
// Where other users may write in the folder, only `platform::kOpenNoLink` is safe.
#pragma once

#include <filesystem>
#include <string>

namespace storage {

inline bool IsLink(const std::string& path) {
  std::error_code missing;
  return std::filesystem::is_symlink(path, missing);
}

}  // namespace storage
