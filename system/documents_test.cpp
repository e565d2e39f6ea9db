// The documents for developers link to files that are there, and name such files and folders.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <regex>
#include <set>

#include "platform/test_folder.h"

namespace system_test {
namespace {

namespace fs = std::filesystem;

// All files and folders of the sources, from the top and with a slash before them.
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

std::vector<std::string> FindAll(const std::string& text, const char* pattern) {
  const std::regex regex(pattern);
  std::vector<std::string> found;
  for (std::sregex_iterator at(text.begin(), text.end(), regex), end; at != end; ++at)
    found.push_back((*at)[1]);
  return found;
}

TEST(Documents, LeadToFilesThatAreThere) {
  const fs::path root = fs::canonical(platform::BuiltFile("sources"));
  const std::set<std::string> paths = ListSources(root);
  ASSERT_TRUE(paths.contains("/docs/architecture.md"));
  for (const std::string& document : paths) {
    if (!document.ends_with(".md")) continue;
    std::ifstream file(root.string() + document);
    const std::string text(std::istreambuf_iterator<char>(file), {});
    const std::string folder = document.substr(0, document.rfind('/') + 1);

    for (const std::string& link : FindAll(text, R"(\]\(([^):#\s]+)[#)])"))
      EXPECT_TRUE(fs::exists(root.string() + folder + link)) << document << " links to " << link;

    // By the path from the top, or by its end below the document's folder.
    for (std::string name : FindAll(text, R"(`([a-z][\w/]*(?:/|\.h|\.cpp|\.md|\.forms))`)")) {
      if (name.starts_with("build/")) continue;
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
