/*
 * Runs the resource compiler as a separate program on faulty form files, and checks that it fails
 * and that its error output contains the expected message.
 */
#include <gmock/gmock.h>

#include <fstream>
#include <iterator>

#include "platform/test_folder.h"

namespace desk {
namespace {

using ResourceCompiler = platform::TestFolder;

TEST_F(ResourceCompiler, ReportsErrorsWithTheirPosition) {
  // Each message is only a part of the expected output. Where it starts with the file name, the
  // number after it is the line with the error, so the line breaks in the forms matter.
  const struct {
    const char* forms;
    const char* message;
  } kCases[] = {
      {"dialog 1 {\n edit 100\n lable }", "a.forms:3: 'lable' is not allowed here"},
      {"dialog 1 { row { edit 100 }", "'}' is missing"},
      {"dialog 1 \"Name {\n}", "a.forms:1: a quotation mark is missing"},
      {"dialog 1 { edit width }", "'=' expected"},
      {"menu 1 { edit 100 }", "'edit' is not allowed here"},
      {"dialog 1 { edit 9\n buttons }", "a.forms:2: several controls have the number 9"},
      {"dialog 1 {} menu 1 {}\npage 1 {}", "a.forms:2: dialog 1 is defined more than once"},
      {"dialog 1 { check 5 \"Hot\"  help }", "the mnemonic of \"&Hilfe\" is already in use"},
      {"dialog 1 { check 5 \"&Cold\" }", "missing in a.deu.words:\n\"Cold\" = \"\""},
      {"keys 1 { key 5 \"Ctrl+Nothing\" }", "a key expected"},
      {"keys 1 { key 5 \"Ctrl+Shift+A\" key 6 \"Shift+Ctrl+A\" }", "is defined more than once"},
      {"menu 1 {\n popup \"Hot\"\n}", "a.forms:2: popup \"Hot\" must be defined before the menus"},
      {"menu 1 { item kHot\n item kCold }", "a.forms:2: there is no text with the name kCold"},
      {"picture 1 \"none.svg\"", "none.svg cannot be read"},
  };
  // Only "Hot" has a translation, so "Cold" is reported as missing. The mnemonic H of the
  // translation collides with that of "&Hilfe", the German text of the help button.
  std::ofstream("a.deu.words") << "\"Hot\" = \"&Heiß\"";
  // Defines kHot but not kCold, which one of the menus refers to.
  std::ofstream("a.enu.txt") << "5 kHot Hot\n";
  // The quotation marks allow spaces in the path of the program. Its error output goes to the file
  // "said", which each case overwrites.
  const std::string command = "'" + platform::GetBuildPath("tools/resource_compiler") +
                              "' adeu4.cpp a.enu.txt a.forms a.deu.words 2>said";
  for (const auto& test : kCases) {
    // The temporary stream is closed at the end of the statement, so the file is complete before
    // the compiler reads it.
    std::ofstream("a.forms") << test.forms;
    EXPECT_NE(std::system(command.c_str()), 0) << test.forms;
    std::ifstream said("said");
    EXPECT_THAT(std::string(std::istreambuf_iterator<char>(said), {}), testing::HasSubstr(test.message));
  }
}

}  // namespace
}  // namespace desk
