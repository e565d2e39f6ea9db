#include "platform/temp_folder.h"

#include <cerrno>
#include <cstdlib>
#include <filesystem>

#include "platform/error_text.h"
#include "platform/path.h"

namespace platform {

int TempFolder::Create() {
  if (!path_.empty()) return 0;
  std::string pattern = GetTempPath() + "/brixa_XXXXXX";
  if (!mkdtemp(pattern.data())) return ErrorFromErrno(errno);
  if (!GetFullPath(pattern, &path_)) path_ = pattern;
  return 0;
}

void TempFolder::Remove() {
  std::error_code ignored;
  if (!path_.empty()) std::filesystem::remove_all(path_, ignored);
  path_.clear();
}

}  // namespace platform
