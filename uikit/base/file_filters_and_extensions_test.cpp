#include "uikit/base/file_filters_and_extensions.h"

#include <gmock/gmock.h>

#include "platform/test_folder.h"

namespace uikit {
namespace {

using FileNamesTest = platform::TestFolder;

TEST_F(FileNamesTest, CreatesFiltersFromSubkeysWithNameAndExtensions) {
  const Key types(KeyRoot::kUser, "Types");
  types.GetSubkey("BMP").Write("Name", "Bitmap");
  types.GetSubkey("BMP").Write("Extensions", "BMP, DIB;RLE");
  types.GetSubkey("Empty").Write("Name", "Nothing");
  types.GetSubkey("Nameless").Write("Extensions", "X");
  std::vector<FileDialogFilter> filters;
  AddAllFilters(types, &filters);
  EXPECT_THAT(filters, testing::ElementsAre(FileDialogFilter{"Bitmap", "*.BMP;*.DIB;*.RLE"}));
  std::string patterns;
  AddAllExtensions(types, &patterns);
  EXPECT_EQ(patterns, "*.BMP;*.DIB;*.RLE;*.X");
}

TEST_F(FileNamesTest, AddsAnExtensionOnlyIfThereIsNone) {
  const std::vector<FileDialogFilter> filters = ParseFileFilters("Infobases|*.tav;*.sdw|All files|*.*|");
  const struct {
    std::string path;
    size_t filter;
    const char* fixed;
  } kCases[] = {{"/v1.2/law", 1, "/v1.2/law.tav"},
                {"law.old", 1, "law.old"},
                {"law", 2, "law"},
                {"law", 3, "law"},
                {"law", 0, "law"}};
  for (const auto& [given, filter, fixed] : kCases) {
    std::string path = given;
    EXPECT_EQ(FixExtension(&path, filters, filter), given != fixed);
    EXPECT_EQ(path, fixed);
  }
}

TEST_F(FileNamesTest, FindsTheFilterForAnExtension) {
  const std::vector<FileDialogFilter> filters =
      ParseFileFilters("Flat|*.tmf|Flat too|*.tmf|Rich|*.rtf|Any|*.x;*.*|");
  const struct {
    const char* path;
    size_t chosen, filter;
  } kCases[] = {{"a.tmf", 1, 1}, {"a.DOC", 1, 2}, {"a.tmf", 2, 0}, {"v1.2", 1, 1},
                {"a", 2, 2},     {"a.tmf", 3, 0}, {"a.y", 3, 3}};
  for (const auto& [path, chosen, filter] : kCases)
    EXPECT_EQ(FindFilterForFile(path, filters, chosen), filter) << path;
}

TEST_F(FileNamesTest, AbbreviatesLongPathsInTheMiddle) {
  const struct {
    const char* path;
    size_t most;
    const char* shown;
  } kCases[] = {
      {"/home/user/Documents/law/income/tax-code.tav", 30, "/home/.../income/tax-code.tav"},
      {"/home/user/Documents/law/income/tax-code.tav", 20, "tax-code.tav"},
      {"/home/ü/Bücher/ärger.tav", 24, "/home/ü/Bücher/ärger.tav"},
      {"c:\\projects\\sales\\sources\\chapter1.rtf", 30, "c:\\projects\\...\\chapter1.rtf"},
      {"\\\\server\\share\\one\\two\\three\\a.tav", 30, "\\\\server\\share\\...\\three\\a.tav"},
      {"http://host:80/one/two/three/a.htm", 27, "http://host/.../three/a.htm"},
      {"/a-long-name.tav", 15, "a-long-name.tav"},
      {"/a/a-long-name.tav", 10, ""},
  };
  for (const auto& [path, most, shown] : kCases) EXPECT_EQ(AbbreviateName(path, most, false), shown);
  EXPECT_EQ(AbbreviateName("/a/a-long-name.tav", 10, true), "a-long-name.tav");
}

TEST_F(FileNamesTest, ResolvesOnlyValidLinks) {
  std::filesystem::create_directory("target");
  std::filesystem::create_symlink("target", "link");
  std::filesystem::create_symlink("gone", "broken");
  EXPECT_EQ(ResolveShortcutLink("link"), folder_ + "/target");
  EXPECT_FALSE(ResolveShortcutLink("target") || ResolveShortcutLink("broken"));
}

}  // namespace
}  // namespace uikit
