// Chooses the paths of the files that contain a flat file's objects. They are in a folder next to the
// definition file. Whatever names an infobase contains, no file gets outside this folder or replaces another.
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>

namespace flat {

class ObjectFiles {
 public:
  explicit ObjectFiles(std::string folder = {}) : folder_(std::move(folder)) {}

  // Returns the path for another object, and creates the folders. The files of data objects and properties
  // keep the names of their sources.
  std::string Add(std::string_view className, std::string_view source, std::string_view extension);
  bool Contains(std::string_view path) const { return path.starts_with(folder_ + '/'); }

 private:
  std::string FindFreePath(const std::string& classFolder, const std::string& name);

  std::string folder_;
  uint32_t count_ = 0;
  std::set<std::string> files_, numberedFolders_;  // paths in the folder, in lowercase
  // For each file name, the number of the last folder that was tried.
  std::map<std::string, uint32_t> lastNumbers_;
};

constexpr char kPropertyClass[] = "Property";

}  // namespace flat
