#include <gmock/gmock.h>

#include <cstdio>
#include <fstream>

#include "platform/test_folder.h"

namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// Uses a short text instead of the whole Bible.
class ScriptureTest : public platform::TestFolder {
 protected:
  void SetUp() override {
    TestFolder::SetUp();
    std::ofstream("bible")
        << "#!/bin/sh\ncat <<END\n\nGenesis 1\n\n"
           "  1 In the beginning God created the heaven and the earth.\n"
           "  3 And God said, Let there be light: and there was light.\n"
           "\n1 John 2\n\n  8 The darkness is past, and the true light now shineth.\nEND\n";
    chmod("bible", 0755);
  }

  std::string Run(const std::string& arguments) {
    const std::string command = "PATH=.:$PATH '" + platform::GetBuildPath("examples/scripture") +
                                "' bible.tav " + arguments + " 2>&1";
    FILE* scripture = popen(command.c_str(), "r");
    std::string output;
    for (int c; (c = fgetc(scripture)) != EOF;) output += static_cast<char>(c);
    result_ = pclose(scripture);
    return output;
  }

  int result_ = 0;
};

TEST_F(ScriptureTest, SupportsTheQueryLanguageOfTheReader) {
  // This also checks that the first query works right after the infobase was created.
  EXPECT_THAT(Run("'heaven%'"), StartsWith("1 hit "));
  EXPECT_THAT(Run("light there"),
              AllOf(StartsWith("1 hit "), HasSubstr("The Old Testament \\ Genesis \\ Chapter 1"),
                    HasSubstr("Genesis 1:3 And God said, Let *there* be *light*:")));
  EXPECT_THAT(Run("earth or darkness"), StartsWith("2 hits "));
  EXPECT_THAT(Run("'true light'"), AllOf(StartsWith("1 hit "), HasSubstr("1 John 2:8")));
  EXPECT_THAT(Run("'\"light true\"'"), StartsWith("0 hits "));
  EXPECT_THAT(Run("'[Field Reference: \"1 John 2:8\"]'"), StartsWith("1 hit "));
  EXPECT_THAT(Run("light abyss"), AllOf(StartsWith("0 hits "), HasSubstr("light: 2"), HasSubstr("abyss: 0")));
  EXPECT_EQ(result_, 0);
  EXPECT_THAT(Run("'[Highlighter Yellow]'"), StartsWith("0 hits "));
  EXPECT_THAT(Run("'(light'"), HasSubstr("parenthesis"));
  EXPECT_NE(result_, 0);
  EXPECT_THAT(Run("< /dev/null"), Not(HasSubstr(" hit")));
  EXPECT_EQ(result_, 0);
}

TEST_F(ScriptureTest, NeverChangesTheBook) {
  Run("--make");
  EXPECT_EQ(std::filesystem::status("bible.tav").permissions(), std::filesystem::perms{0444});
  const auto made = std::filesystem::last_write_time("bible.sdw");
  Run("light");
  EXPECT_EQ(std::filesystem::last_write_time("bible.sdw"), made);
  std::filesystem::remove("bible.sdw");
  EXPECT_THAT(Run("light"), StartsWith("2 hits "));
  EXPECT_TRUE(std::filesystem::exists("bible.sdw"));
}

}  // namespace
