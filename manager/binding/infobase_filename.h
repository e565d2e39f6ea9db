// Finds the file behind the name of an infobase.
//
// A name may be a path, a path without extension, or a bare name. A bare name is looked for in the folders
// that the session has used, in the folders that settings list, and in those that files named "tavpath.sup"
// list where they are found on the way. Then settings and name databases ("tavname.sup", "pname.ini" and
// those that "brevio.ini" names) may know a file for it. A link file (".tvl") leads on to its infobase.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace binding {

// What follows the prefix in angle brackets.
std::string_view GetLocatorPath(std::string_view locator);

// Whether there is a regular file of this name.
bool IsFile(const std::string& path);

class CInfobaseFilename {
 public:
  // Leaves out the first `skip` files that it finds. False when there is no other; the result is then the
  // name as it was given. Throws for a bad link file.
  bool Construct(std::string_view name, const std::vector<std::string>& folders, uint32_t skip = 0);

  const std::string& GetFileName() const { return file_; }

 private:
  // Each is true when the search is over.
  bool Match(const std::string& file);
  bool Search(const std::vector<std::string>& folders);
  bool SearchFolders(const std::vector<std::string>& folders);
  bool TestPath(const std::string& folder);
  bool ParseAndTestPath(const std::string& prefix, std::string_view list);
  bool OpenAndTestPath(const std::string& file);
  bool TestDatabase(const std::string& file);

  std::string FindFile(const std::string& folder, const std::string& name);
  void AddListFile(std::vector<std::string>& list, const std::string& folder, const char* name);

  std::string name_;
  uint32_t skip_ = 0;
  std::string file_;
  std::set<std::string> skipped_;
  std::string linkCandidate_, infobaseCandidate_;  // the first that were found for a name without extension
  std::vector<std::string> searchPathFiles_, nameDatabases_;
  std::map<std::string, std::set<std::pair<std::string, std::string>>>
      listings_;  // by the name in lower case
};

}  // namespace binding
