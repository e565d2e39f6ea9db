// Chooses the paths of the files that contain the objects of a flat file, such as pictures. All of them are
// in a folder next to the definition file. Even if an infobase contains harmful names, no file is written
// outside this folder or replaces another object's file.
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>

namespace flat {

class EmbeddedObjectFilePaths {
 public:
  explicit EmbeddedObjectFilePaths(std::string folder = {}) : folder_(std::move(folder)) {}

  // Chooses the path of the file for another object, and creates the folder for it. For data objects and
  // properties, the file has the same name as `sourcePath`.
  std::string Add(std::string_view className, std::string_view sourcePath, std::string_view extension);
  bool Contains(std::string_view path) const { return path.starts_with(folder_ + '/'); }

 private:
  std::string FindFreePath(const std::string& classFolder, const std::string& name);

  std::string folder_;
  uint32_t count_ = 0;
  std::set<std::string> files_, numberedFolders_;  // all these paths are inside the folder, and in lowercase
  // For each file name, the number of the last folder that was checked for a free path.
  std::map<std::string, uint32_t> lastNumbers_;
};

constexpr char kPropertyClass[] = "Property";

}  // namespace flat
