/*
 * Runs the built scripture program through the shell on a three-verse book and checks what it
 * prints, how it exits and which files it leaves. SetUp writes a `bible` script that prints the
 * verses, and Run starts the program so that it finds this script first. Prepend and Change edit
 * the infobases directly between runs, to stand in for a reader or an author.
 */
#include <gmock/gmock.h>

#include <cstdio>
#include <fstream>

#include "manager/tav.h"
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
    // The temporary stream closes the file at the end of this statement, so the script is complete
    // before anything runs it.
    std::ofstream("bible")
        << "#!/bin/sh\ncat <<END\n\nGenesis 1\n\n"
           "  1 In the beginning God created the heaven and the earth.\n"
           "  3 And God said, Let there be light: and there was light.\n"
           "\n1 John 2\n\n  8 The darkness is past, and the true light now shineth.\nEND\n";
    chmod("bible", 0755);
  }

  std::string Run(const std::string& arguments) {
    // The arguments reach the shell as they are, so tests add their own quotes and can even
    // redirect the input. Standard error is merged in because tests also look for error messages.
    const std::string command = "PATH=.:$PATH '" + platform::GetBuildPath("examples/scripture") +
                                "' bible.tav " + arguments + " 2>&1";
    FILE* scripture = popen(command.c_str(), "r");
    std::string output;
    for (int c; (c = fgetc(scripture)) != EOF;) output += static_cast<char>(c);
    // This is a wait status, not a plain exit code, so tests only compare it with 0.
    result_ = pclose(scripture);
    return output;
  }

  // Inserts a record in front of all others, as a reader or an author would do.
  static void Prepend(const char* file, const char* text) {
    Change(file, [&](tagTAV* infobase) {
      tagTAVRECORD* record = nullptr;
      // A failed assertion leaves only this lambda, and Change still reaches Tav_Terminate.
      ASSERT_EQ(Tav_CreateRecord(infobase, nullptr, nullptr, &record), TAV_OK) << Tav_GetErrorA();
      Tav_WriteRecordA(record, TXR_TEXT, reinterpret_cast<uintptr_t>(text), strlen(text));
      EXPECT_EQ(Tav_CloseRecord(record, nullptr), TAV_OK) << Tav_GetErrorA();
      EXPECT_EQ(Tav_CommitA(infobase, nullptr, nullptr), TAV_OK) << Tav_GetErrorA();
    });
  }
  // The infobase stays open while `change` runs, which lets a test run the program against an open
  // book.
  static void Change(const char* file, const std::function<void(tagTAV*)>& change) {
    tagTAVSESSION* session = nullptr;
    tagTAV* infobase = nullptr;
    ASSERT_EQ(Tav_Initialize(0x409), TAV_OK);
    ASSERT_EQ(Tav_CreateSession(&session), TAV_OK);
    ASSERT_EQ(Tav_OpenInfobaseA(session, file, nullptr, &infobase), TAV_OK) << Tav_GetErrorA();
    change(infobase);
    Tav_Terminate();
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
  // Both words are neighbors in 1 John 2:8, but in the other order, so the phrase must not match.
  EXPECT_THAT(Run("'\"light true\"'"), StartsWith("0 hits "));
  EXPECT_THAT(Run("'[Field Reference: \"1 John 2:8\"]'"), StartsWith("1 hit "));
  // The numbers count verses, not occurrences: "light" occurs three times, but in two verses.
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

TEST_F(ScriptureTest, ReplacesBookOfOlderSuiteUnlessOpenOrChanged) {
  // Gives the last verse a new final word, makes the book look ten years old and rebuilds it. The
  // result has 1 hit if the book was replaced, and 0 if the old one was kept.
  const auto update = [this](const char* newWord) {
    std::system((std::string("sed -i 's/shineth.*/shineth ") + newWord + "./' bible").c_str());
    const auto now = std::filesystem::file_time_type::clock::now();
    std::filesystem::last_write_time("bible.tav", now - std::chrono::years(10));
    EXPECT_EQ(Run("--make"), "");
    EXPECT_EQ(result_, 0);
    return Run(newWord);
  };
  Run("--make");
  Prepend("bible.sdw", "My own thoughts");
  Change("bible.tav", [&](tagTAV*) { EXPECT_THAT(update("dimly"), StartsWith("0 hits ")); });
  EXPECT_THAT(update("brightly"), StartsWith("1 hit "));
  EXPECT_THAT(Run("thoughts"), StartsWith("1 hit "));
  EXPECT_EQ(std::filesystem::status("bible.tav").permissions(), std::filesystem::perms{0444});
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator("."), {}), 3);

  std::filesystem::permissions("bible.tav", std::filesystem::perms{0644});
  Prepend("bible.tav", "A correction");
  EXPECT_THAT(update("forever"), StartsWith("0 hits "));
  // Without this file, the hit can only come from the record in the book itself.
  std::filesystem::remove("bible.sdw");
  EXPECT_THAT(Run("correction"), StartsWith("1 hit "));
}

}  // namespace
