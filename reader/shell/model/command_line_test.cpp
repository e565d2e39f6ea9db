/*
 * Checks how arguments become requests to open infobases, and how commands from other programs are
 * parsed. The tests with the fixture write small files under relative names and read them back
 * through the parser, so the fixture's folder has to be the current one. Results are compared as
 * one line of text, in which an error message follows the infobases found before it. The last test
 * needs neither files nor messages and runs without the fixture.
 */
#include "reader/shell/model/command_line.h"

#include <gmock/gmock.h>

#include <fstream>

#include "platform/test_folder.h"
#include "reader/shell/model/external_command.h"
#include "reader/shell/resources/frame.enu.h"
#include "uikit/base/locale_resources.h"
#include "uikit/error/current_error.h"

namespace reader::shell {
namespace {

class CommandLine : public platform::TestFolder {
 protected:
  // The expected messages come from the same resource module as the real ones, so it has to be
  // loaded before a test builds its table of cases.
  CommandLine() { uikit::g_hinstResource = uikit::LoadLocaleDLL(nullptr, 1033, "Bqr%s%s"); }

  // Returns "name?query;" for each infobase, followed by the error message.
  static std::string Describe(const OpenRequests& requests) {
    std::string text;
    for (const OpenRequest& one : requests.list)
      text += one.name + (one.query.empty() ? "" : '?' + one.query) + ';';
    return text + requests.error.value_or("");
  }
};

TEST_F(CommandLine, ParsesNamesQueriesAndParameterFiles) {
  // The byte order mark must not end up in the first name. The quoted -shepherd doesn't end the
  // query, \" gives a plain quote, and the query ends at -I.
  std::ofstream("more")
      << "\xEF\xBB\xBF\"two words.tav\" -q \"good -shepherd\" \\\"x well-known\r\n-I b.tav -i @c\n";
  // Here "first" applies to the first name inside the nested file. The query of that file then
  // stays in force for d.tav and even for e.tav, which follows on the command line.
  std::ofstream("outer") << "/Qfirst -x @more d.tav";
  // The file is opened as "self" but names itself as "./self", so comparing the two texts wouldn't
  // find the loop.
  std::ofstream("self") << "a.tav @ ./self";
  std::ofstream("empty").flush();
  std::ofstream("long") << std::string(3000, ' ') << "last.tav";
  const std::pair<Arguments, std::string> cases[] = {
      {{"/home/user/My-Copy.tav", "/opt/unregserver"}, "/home/user/My-Copy.tav;/opt/unregserver;"},
      {{"/tmp", "/SingleInstance", "-l1031", "-A", "a.tav"}, "/tmp;a.tav;"},
      {{"-I", "a.tav", "/b/b.tav", "-Q", "love"}, "a.tav;/b/b.tav;"},
      {{"-q", "\"good", "shepherd\"", "well-known", "/Ia.tav", "-Q", "-I", "b.tav"},
       "a.tav?\"good shepherd\" well-known;b.tav;"},
      {{"-Qfaith", "/books/a.tav"}, "/books/a.tav?faith;"},
      {{"-Q", "K\xC3\xB6nig", "-I", "\xC3\xB6.tav"}, "\xC3\xB6.tav?K\xF6nig;"},
      {{"-c", "Software\\Mine", "a.tav", "/CSoftware\\Other"}, "a.tav;"},
      {{"@outer", "e.tav"},
       "two words.tav?first;b.tav?\"good -shepherd\" \"x well-known;@c?\"good -shepherd\" \"x well-known;"
       "d.tav?\"good -shepherd\" \"x well-known;e.tav?\"good -shepherd\" \"x well-known;"},
      {{"~", "long"}, "last.tav;"},
      {{"@self", "b.tav"},
       "a.tav;" + uikit::FormatResourceString(msg::kParameterFileNamesItself, {"./self"})},
      {{"@empty"}, uikit::FormatResourceString(msg::kEmptyParameterFile, {"empty"})},
      {{"a.tav", "@/dev/zero"},
       "a.tav;" + uikit::FormatResourceString(msg::kCannotReadParameterFile, {"/dev/zero"})},
      {{"", "-", "@"}, ""},
      {{"@"}, uikit::FormatResourceString(msg::kParameterFileNotNamed, {})},
  };
  for (const auto& [arguments, expected] : cases) EXPECT_EQ(Describe(CmdLine_Parse(arguments)), expected);
}

TEST_F(CommandLine, DoesNotMistakeNamesForSwitches) {
  // A second slash makes "/opt/unregserver" a name, and the "-l7" inside "a-l7.tav" must not set
  // the language.
  const Arguments arguments{"my-copy.tav", "/opt/unregserver", "a-l7.tav", "/singleinstance",
                            "-C",          "My Key",           "-L1031"};
  EXPECT_FALSE(CmdLine_IsUnRegServer(arguments));
  EXPECT_TRUE(CmdLine_IsSingleInstance(arguments));
  EXPECT_EQ(CmdLine_ParseConfiguration(arguments), "My Key");
  EXPECT_EQ(CmdLine_ParseLocale(arguments), 1031);
  EXPECT_THAT(CmdLine_JoinArguments(arguments), testing::EndsWith("-C \"My Key\" -L1031"));
}

TEST_F(CommandLine, ResolvesNamesInFolderOfOtherInstance) {
  std::filesystem::create_directory("there");
  std::ofstream("there/a.tav").flush();
  // Only a.tav exists in that folder, so "registered" stays as it is.
  std::ofstream("there/list") << "a.tav registered";
  EXPECT_EQ(Describe(CmdLine_ParseSingle({"@list"}, folder_ + "/there")),
            folder_ + "/there/a.tav;registered;");
}

TEST(ExternalCommands, AreParsedWithSpecialCharacters) {
  // The path contains the closing mark ")] itself, and "12:3" below looks like a length prefix.
  // Both must come through unchanged.
  const std::string path = "/a \"b\")]/" + std::string(2000, 'c');
  const ForwardedArguments forwarded{"/x:y", {"", "12:3", path}};
  const std::pair<std::string, ExternalCommand> cases[] = {
      {"[Open(\"" + path + "\")]", OpenCommand{path}},
      {"[CLOSE]", CloseCommand{}},
      {"[Help(\"h.tav|true|(a|b) \"c\"\")]", HelpCommand{"h.tav", true, "(a|b) \"c\""}},
      {"[help(\"h.tav\")]", HelpCommand{"h.tav"}},
      {FormatForwardedArguments(forwarded), forwarded},
      {"[Arguments]99:a", {}},
      {"[open(\")]", {}},
      {"", {}},
  };
  for (const auto& [text, expected] : cases) EXPECT_TRUE(ParseExternalCommand(text) == expected) << text;
}

}  // namespace
}  // namespace reader::shell
