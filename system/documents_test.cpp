// Checks that all links, paths and file names in the documentation for developers are valid
#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <set>

#include "platform/test_folder.h"

namespace system_test {
namespace {

namespace fs = std::filesystem;

// Returns all files and folders of the source tree. Paths are relative to its root and start with a slash.
std::set<std::string> ListSources(const fs::path& root) {
  std::set<std::string> paths;
  for (fs::recursive_directory_iterator at(root), end; at != end; ++at) {
    const std::string path = '/' + at->path().lexically_relative(root).string();
    if (path.starts_with("/.") || path.starts_with("/build"))
      at.disable_recursion_pending();
    else
      paths.insert(path);
  }
  return paths;
}

// Returns all texts between `before` and `behind` that are on one line and contain no blanks.
std::vector<std::string> FindAll(const std::string& text, std::string_view before, char behind) {
  std::vector<std::string> found;
  for (size_t at = text.find(before); at != text.npos; at = text.find(before, at)) {
    at += before.size();
    const size_t end = text.find_first_of(std::string(" \n") + behind, at);
    if (end == text.npos || text[end] != behind) continue;
    found.push_back(text.substr(at, end - at));
    at = end + 1;
  }
  return found;
}

// Reports whether this looks like a file or folder in the source tree, such as `platform/file.h` or
// `platform/`.
bool IsPath(const std::string& name) {
  constexpr std::string_view kEndings[] = {"/", ".h", ".cpp", ".md", ".forms"};
  return !name.empty() && std::islower(name[0]) && !name.starts_with("build/") &&
         std::ranges::all_of(name, [](char c) { return std::isalnum(c) || strchr("_/.", c); }) &&
         std::ranges::any_of(kEndings, [&](std::string_view ending) { return name.ends_with(ending); });
}

TEST(Documents, ReferOnlyToExistingFiles) {
  const fs::path root = fs::canonical(platform::GetBuildPath("sources"));
  const std::set<std::string> paths = ListSources(root);
  ASSERT_TRUE(paths.contains("/docs/architecture.md"));
  for (const std::string& document : paths) {
    if (!document.ends_with(".md")) continue;
    std::ifstream file(root.string() + document);
    const std::string text(std::istreambuf_iterator<char>(file), {});
    const std::string folder = document.substr(0, document.rfind('/') + 1);

    for (std::string link : FindAll(text, "](", ')')) {
      if (link.find(':') != link.npos) continue;
      link.resize(std::min(link.find('#'), link.size()));
      EXPECT_TRUE(fs::exists(root.string() + folder + link)) << document << " links to " << link;
    }

    // A document can specify a file by its path from the root of the source tree. For a file in the
    // document's own folder, the end of the path is enough.
    for (std::string name : FindAll(text, "`", '`')) {
      if (!IsPath(name)) continue;
      if (name.ends_with('/')) name.pop_back();
      const auto isNamed = [&](const std::string& path) {
        return path == '/' + name || (path.starts_with(folder) && path.ends_with('/' + name));
      };
      EXPECT_TRUE(std::any_of(paths.begin(), paths.end(), isNamed)) << document << " names " << name;
    }
  }
}

}  // namespace
}  // namespace system_test
