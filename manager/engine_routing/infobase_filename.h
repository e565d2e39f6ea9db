// Finds the file for the name of an infobase.
//
// The name can be a path, with or without an extension, or only a file name. A file name is searched for in
// the folders that the session has already used, then in the folders from the settings, and then in those
// that are listed in "tavpath.sup" files in the searched folders. After that, the settings and the name
// databases are checked for an entry with this name. Name databases are the files "tavname.sup" and
// "pname.ini" in the searched folders, and those specified in "brevio.ini". If the search finds a link file
// (".tvl"), the result is the infobase to which it refers.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace engine_routing {

// Returns the path in a locator, such as "law.tav" for "<.//>law.tav". If the locator has no prefix in angle
// brackets, the whole locator is the path.
std::string_view GetLocatorPath(std::string_view locator);

// Returns whether there is a regular file with this path.
bool IsFile(const std::string& path);

class CInfobaseFilename {
 public:
  // Searches for the infobase. Ignores the first `skip` files that match, so that a caller who has rejected
  // them can continue the search. If there is no other file, returns false, and `GetFileName` returns the
  // unchanged name. Throws an exception if a link file is invalid.
  bool Construct(std::string_view name, const std::vector<std::string>& folders, uint32_t skip = 0);

  const std::string& GetFileName() const { return file_; }

 private:
  // Each of these functions returns true if it has found the file, so that the search can end.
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
  std::string linkCandidate_, infobaseCandidate_;  // the first link file and the first infobase found by
                                                   // adding an extension to the name
  std::vector<std::string> searchPathFiles_, nameDatabases_;
  // The files in each folder. Each pair contains the name in lowercase and the actual name.
  std::map<std::string, std::set<std::pair<std::string, std::string>>> listings_;
};

}  // namespace engine_routing
