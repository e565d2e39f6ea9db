/*
 * Checks path handling with tables of inputs and results, and with a real file and a link where
 * the file system decides. The tables cover splitting, joining and completing paths, which need no
 * files. The last test creates its files in the folder from TestFolder and compares existing names
 * with missing ones.
 */
#include "platform/path.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/test_folder.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

class PathTest : public TestFolder {};

TEST_F(PathTest, SplitsAndJoinsPaths) {
  // Joining keeps the separators inside the parts and adds only "/", hence the mixed
  // "C:\law/civil.code.tav".
  const struct {
    const char *path, *drive, *directory, *name, *extension, *rejoined;
  } cases[] = {
      {"C:\\law\\civil.code.tav", "C:", "\\law", "civil.code", ".tav", "C:\\law/civil.code.tav"},
      {"\\\\server\\share\\x", "\\\\server\\share", "\\", "x", "", "\\\\server\\share\\x"},
      {"/a/b/", "", "/a/b", "", "", "/a/b/"},
      {"name", "", "", "name", "", "name"},
      {"../up.tav", "", "..", "up", ".tav", "../up.tav"},
  };
  // The path is printed with each failure to show which row is wrong, and the remaining rows still
  // run.
  for (const auto& c : cases) {
    const PathComponents parts = FindPathComponents(c.path);
    EXPECT_EQ(parts.drive, c.drive) << c.path;
    EXPECT_EQ(parts.directory, c.directory) << c.path;
    EXPECT_EQ(parts.name, c.name) << c.path;
    EXPECT_EQ(parts.extension, c.extension) << c.path;
    EXPECT_EQ(CreatePath(parts), c.rejoined) << c.path;
  }
  EXPECT_EQ(CreatePath({.directory = "/a", .name = "n"}, "sub"), "/a/sub/n");
  EXPECT_EQ(CreatePath({.directory = "/a", .name = "n"}, "/sub"), "/sub/n");
}

TEST_F(PathTest, CompletesPathsFromBase) {
  const struct {
    const char *path, *base, *merged;
  } cases[] = {
      {"master", "/books/law/shadow.tav", "/books/law/master.tav"},
      {"..\\old\\master.tav", "/books/law/shadow.tav", "/books/old/master.tav"},
      {"./master.tav", "/books/law/shadow.tav", "/books/law/master.tav"},
      {"../../m.tav", "/books/law/shadow.tav", "/m.tav"},
      {"../m.tav", "books/shadow.tav", "m.tav"},
      {"/else/m.tav", "/books/law/shadow.tav", "/else/m.tav"},
      {".hidden/m.tav", "/books/x.tav", "/books/.hidden/m.tav"},
      {"old/", "/books/law.tav", "/books/old/law.tav"},
      {"m.tav", "", "m.tav"},
  };
  for (const auto& c : cases) EXPECT_EQ(MergePaths({.path = c.path, .base = c.base}), c.merged) << c.path;
}

TEST_F(PathTest, ShortensPaths) {
  EXPECT_EQ(CondensePath("/a/./b/../c"), "/a/c");
  EXPECT_EQ(CondensePath("a\\..\\..\\b"), "");
  EXPECT_EQ(TruncateTo8Dot3("/dir/abcd efgh,ijkl.text"), "/dir/abcdefgh.tex");
  EXPECT_EQ(TruncateTo8Dot3("Gesetzb\u00FCcher.tav"), "Gesetzb.tav");
  // "€" takes three bytes, of which only one would fit. In the extension, "t" and the two bytes of
  // "ä" fill the limit of three exactly, so "ä" stays.
  EXPECT_EQ(TruncateTo8Dot3("Gesetze\u20AC.t\u00E4v"), "Gesetze.t\u00E4");
  // "Bücher" takes seven bytes, and the "+" is removed, so nothing is cut off.
  EXPECT_EQ(TruncateTo8Dot3("B\u00FCcher+.tav"), "B\u00FCcher.tav");
}

TEST_F(PathTest, RecognizesPathsOfSameFile) {
  const std::string& folder = folder_;
  std::ofstream(folder + "/Law.tav");
  fs::create_symlink("Law.tav", folder + "/link.tav");
  EXPECT_TRUE(ArePathsEquivalent(folder + "/link.tav", folder + "\\.\\Law.tav"));
  // Only one of these files exists if case matters in the file system, and that alone makes them
  // different.
  EXPECT_FALSE(ArePathsEquivalent(folder + "/law.tav", folder + "/Law.tav"));
  // Neither file exists, so the full paths are compared, in which "." has been resolved.
  EXPECT_TRUE(ArePathsEquivalent(folder + "/none", folder + "/./none"));
  EXPECT_FALSE(ArePathsEquivalent(folder + "/none", folder + "/None"));
  EXPECT_TRUE(IsOnSameVolume(folder + "/none", folder + "/Law.tav"));
  // On Linux, "/proc" is a file system of its own.
  EXPECT_FALSE(IsOnSameVolume(folder, "/proc"));

  std::string full;
  EXPECT_TRUE(GetFullPath(folder + "/link.tav", &full));
  // Holds only if `folder_` itself contains no links, because GetFullPath resolves them all.
  EXPECT_EQ(full, folder + "/Law.tav");
  EXPECT_TRUE(GetFullPath(folder + "/./new.tav", &full));
  EXPECT_EQ(full, folder + "/new.tav");
  // 300 bytes exceed NAME_MAX, which is 255 on Linux.
  EXPECT_FALSE(GetFullPath(folder + "/" + std::string(300, 'x'), &full));
  EXPECT_EQ(FindFileAnyCase(folder, "LAW.TAV"), folder + "/Law.tav");
  // The extension is part of the name, so "law" doesn't match "Law.tav".
  EXPECT_EQ(FindFileAnyCase(folder, "law"), "");
}

}  // namespace
}  // namespace platform
