#include "uikit/base/linked_picture_file_search.h"

#include <filesystem>

#include "common/infobase_locator.h"
#include "platform/path.h"
#include "platform/paths_from_other_systems.h"

namespace uikit {

std::string FindLinkedFile(tagTAV* infobase, const std::string& path) {
  const std::string native = platform::ToNativePath(path);
  std::error_code ignored;
  if (std::filesystem::exists(native, ignored)) return path;
  for (const auto getLocator : {Tav_GetUILA, Tav_GetMasterUILA}) {
    char locator[TAV_PATH_SIZE] = "";
    if (getLocator(infobase, locator) != TAV_OK || !*locator) continue;
    const std::string folder = platform::GetDir(common::SplitUIL(locator).path);
    for (size_t start = 0; start != native.npos; start = native.find('/', start)) {
      start += native[start] == '/';
      const std::string found = platform::FindForeignPath(folder, std::string_view(native).substr(start));
      if (!found.empty()) return found;
    }
  }
  return path;
}

}  // namespace uikit
