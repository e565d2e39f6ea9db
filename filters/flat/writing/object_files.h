// The folder beside a definition file in which its objects lie. Whatever an infobase calls them, they stay
// inside it, and none takes the place of another.
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>

namespace flat {

class ObjectFiles {
 public:
  explicit ObjectFiles(std::string folder = {}) : folder_(std::move(folder)) {}

  // The path for one more object, with its folders made. Data and properties keep the name of their source.
  std::string Add(std::string_view className, std::string_view source, std::string_view extension);
  bool Contains(std::string_view path) const { return path.starts_with(folder_ + '/'); }

 private:
  std::string FindFreePath(const std::string& classFolder, const std::string& name);

  std::string folder_;
  uint32_t count_ = 0;
  std::set<std::string> files_, numberedFolders_;  // below the folder, in small letters
  std::map<std::string, uint32_t> lastNumbers_;    // of the folders tried for files of this name
};

constexpr char kPropertyClass[] = "Property";

}  // namespace flat
