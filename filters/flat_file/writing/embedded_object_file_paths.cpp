/*
 * Chooses a path for each embedded object and creates its folder. Add keeps the source's file name
 * for data objects and properties if it is usable, and otherwise makes up a numbered "TMF" name.
 * FindFreePath resolves collisions with lowercase keys, so that paths stay distinct where case
 * doesn't matter.
 */
#include "filters/flat_file/writing/embedded_object_file_paths.h"

#include <algorithm>

#include "filters/flat_file/syntax/keywords.h"
#include "filters/kit/file_and_path_utilities.h"
#include "platform/code_page.h"
#include "platform/path.h"

namespace flat {
namespace {

constexpr size_t kMaxNameLength = 200;

// The bytes are compared as unsigned, so letters above 127 don't count as control characters.
bool IsValidName(std::string_view text) {
  return !text.empty() && text.size() <= kMaxNameLength &&
         std::ranges::none_of(text, [](uint8_t c) { return c < ' ' || c == '/' || c == '\\'; });
}

}  // namespace

std::string EmbeddedObjectFilePaths::Add(std::string_view className, std::string_view sourcePath,
                                         std::string_view extension) {
  // Without a separator, find_last_of returns npos, and npos + 1 is 0, so the whole path is the
  // name.
  const std::string name(sourcePath.substr(sourcePath.find_last_of("/\\") + 1));
  std::string path = folder_ + '/';
  if ((className == kDataClass || className == kPropertyClass) && IsValidName(name) && name != "." &&
      name != "..") {
    path += FindFreePath(std::string(className) + '/', name);
  } else {
    if (extension.empty() && name.find('.') != name.npos)
      extension = std::string_view(name).substr(name.rfind('.'));
    extension.remove_prefix(std::min(extension.find_first_not_of('.'), extension.size()));
    path += "TMF" + std::to_string(++count_) + '.' + std::string(IsValidName(extension) ? extension : "OB");
  }
  // If this fails, the error is reported when the file is written.
  flt::CreateDirRecursive(platform::GetDir(path));
  return path;
}

std::string EmbeddedObjectFilePaths::FindFreePath(const std::string& classFolder, const std::string& name) {
  const std::string key = platform::ToLower(classFolder + name);
  if (!numberedFolders_.contains(key) && files_.insert(key).second) return classFolder + name;
  // This file name is already used in all folders that were tried before, so continue with the next folder
  // number.
  uint32_t& number = lastNumbers_.try_emplace(key, 1).first->second;
  while (true) {
    const std::string folder = classFolder + std::to_string(++number);
    // A file may already have the name of this folder: after a file "2", the folder "Data/2" is
    // impossible, so number 3 is next.
    if (files_.contains(platform::ToLower(folder)) ||
        !files_.insert(platform::ToLower(folder + '/' + name)).second)
      continue;
    numberedFolders_.insert(platform::ToLower(folder));
    return folder + '/' + name;
  }
}

}  // namespace flat
