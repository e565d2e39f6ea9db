#include "infobase_builder/base/folder_creation.h"

#include <filesystem>

#include "filters/kit/file_and_path_utilities.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/base/user_messages.h"
#include "infobase_builder/resources/messages.enu.h"
#include "platform/path.h"

namespace infobase_builder {

bool AT_CreateDirectory(const std::string& path) {
  return IsDirectory(path) ||
         (ATMessage(kQuestion, msg::kCreateDirectory, {path}) && AT_CreateDirectoryNoUserConfirm(path));
}

bool AT_CreateDirectoryNoUserConfirm(const std::string& path) {
  return flt::CreateDirRecursive(path) || ShowErrorAndFail(kError, kNoDirectory, {path});
}

std::string EnsureParentDirectory(const std::string& filePath, const std::string& fallbackDirectory) {
  return AT_CreateDirectory(platform::GetDir(filePath))
             ? filePath
             : JoinPath(fallbackDirectory, flt::GetPtrToBaseFileName(filePath));
}

bool DeleteValidatorFiles(const std::string& directory) {
  namespace fs = std::filesystem;
  std::string resolved;
  if (!directory.ends_with(kValidatorDirectorySuffix) || !flt::CreateDirRecursive(directory) ||
      !platform::GetFullPath(directory, &resolved) || !resolved.ends_with(kValidatorDirectorySuffix))
    return false;
  std::error_code error, passedOver;
  for (fs::directory_iterator entry(resolved, error), end; !error && entry != end; entry.increment(error)) {
    if (!entry->is_directory(passedOver)) fs::remove(*entry, passedOver);
  }
  return true;
}

}  // namespace infobase_builder
