/*
 * Runs scripts against a fake dictionary and checks the result, the printed text and the calls
 * that reach the module. The fake functions append each call to one shared string, "+" for an
 * addition and "-" for a removal, so a single comparison covers arguments, number and order. Tests
 * that compare this string must clear it before the run.
 */
#include "language/dictionary_editor/dictionary_command_interpreter.h"

#include <gmock/gmock.h>

#include <cerrno>

namespace dictionary_editor {
namespace {

std::string calls;  // records the calls of the functions below, which replace those of a language module

// The functions are plain pointers and can't capture anything, which is why they share a global
// string. The two functions for saving are left out and therefore null, so RunScript doesn't
// postpone saving here.
const Dictionary kDictionary = {
    .add = [](const char* word, const char* text, uint32_t type) -> int32_t {
      calls += "+" + std::string(word) + "/" + text + "/" + std::to_string(type) + " ";
      // Set in each call, so that an earlier "locked" can't affect the message for a later error.
      errno = std::string(text) == "locked" ? EACCES : 0;
      if (errno) return NL_DICTIONARY_NOT_READY;
      return std::string(text) == "bad" ? NL_DICTIONARY_REFUSED : NL_OK;
    },
    .remove = [](const char* word, const char* text) -> int32_t {
      calls += "-" + std::string(word) + "/" + text + " ";
      return *word ? NL_OK : NL_DICTIONARY_NO_ENTRY;
    },
    .list =
        [](const char* word, void* context, NL_AssociationProc* proc) {
          // Passes the root back, so the output shows in which form it arrived. The two synonyms
          // in a row test that a heading isn't repeated, and 12 is a type without a name.
          proc(context, word, NL_ASSOCIATION_EQUIVALENT);
          proc(context, "one", NL_ASSOCIATION_SYNONYM);
          proc(context, "two", NL_ASSOCIATION_SYNONYM);
          proc(context, "three", 12);
        },
    .toLower =
        [](char* text) {
          for (; *text; ++text) *text = static_cast<char>(tolower(*text));
        },
};

// Names and numbers of types are interchangeable: "Inflection" arrives as 24576. Where a script
// fails, the expected calls end with the failing one, or are empty if the type is invalid, because
// the module isn't called then. The cases with empty cells come from spreadsheet rows.
TEST(Wordbook, RunsScripts) {
  const struct {
    std::string script, calls;
    int32_t code;
    std::string error;
  } cases[] = {
      {"Add, run, Inflection: ran, Running \r\nadd run:12288,jog", "+run/ran/24576 +run/running/24576 ", 1,
       "Unknown command: add run"},
      {"ADD run away , SYNONYM , flee\n\n\nRemove: run away: flee , go", "", 1,
       "Unknown command: add run away"},
      {"ADD, run away , SYNONYM , flee\n\n\nRemove: run away: flee , go",
       "+run away/flee/12288 -run away/flee -run away/go ", NL_OK, ""},
      {"Add: a, 12288: b", "+a/b/12288 ", NL_OK, ""},
      {"Add: a, synonim: b\nAdd: a, 1: b", "", NL_DICTIONARY_NO_ENTRY, "General dictionary error"},
      {"Add: a, 1: b, bad, c", "+a/b/1 +a/bad/1 ", NL_DICTIONARY_REFUSED,
       "A word is missing, or contains a character that dictionaries cannot hold"},
      {"Add: a, 1: locked, b", "+a/locked/1 ", NL_DICTIONARY_NOT_READY,
       "Unable to initialize user dictionary. You do not have permission to change the dictionary. Try again "
       "with sudo."},
      {"Add,a,1,b,,\r\n,,,,\r\nAdd,c,1,d,\r\nRemove,a,b,,,", "+a/b/1 +c/d/1 -a/b ", NL_OK, ""},
      {",,,,\r\nAdd;a;1;b;;c\r\n;;;\r\n\"Remove\";\"a\";\"b\"", "+a/b/1 +a/c/1 -a/b ", NL_OK, ""},
      {"Add\ta\t1\t\"b, c\"\t\t\nAdd,\ta\t, 1:\td", "+a/b/1 +a/c/1 +a/d/1 ", NL_OK, ""},
      {"Remove,,b,c", "-/b ", NL_DICTIONARY_NO_ENTRY, "General dictionary error"},
      {"Add: a\nAdd\nRemove\nAdd: a, 1: b", "+a/b/1 ", NL_OK, ""},
      {"", "", NL_OK, ""},
  };
  for (const auto& c : cases) {
    calls.clear();
    std::string output;
    const Result result = RunScript(c.script, kDictionary, output);
    EXPECT_EQ(result.code, c.code) << c.script;
    EXPECT_EQ(result.errorText, c.error) << c.script;
    EXPECT_EQ(calls, c.calls) << c.script;
    // Only the print command writes output; errors are returned in the result.
    EXPECT_EQ(output, "");
  }
}

// The script ends with an unknown command, yet the closing parenthesis must be recorded. The error
// must be the one from saving, not the one about the command.
TEST(Wordbook, SavesAllChangesAtTheEnd) {
  Dictionary dictionary = kDictionary;
  dictionary.postponeSaving = [] { calls += "( "; };
  dictionary.save = []() -> int32_t {
    calls += ")";
    errno = EACCES;
    return NL_DICTIONARY_NOT_READY;
  };
  calls.clear();
  std::string output;
  EXPECT_THAT(RunScript("Add: a, 1: b\nRemove: a: b\nunknown", dictionary, output).errorText,
              testing::HasSubstr("sudo"));
  EXPECT_EQ(calls, "( +a/b/1 -a/b )");
}

// Covers a byte order mark, text that is already Windows-1252, and UTF-8 with a stray byte 0x96 at
// the end, which must survive as it is. In the last case only the r with caron is unsupported,
// because Windows-1252 contains the s with caron.
TEST(Wordbook, DecodesScriptsAndReportsUnsupportedLetter) {
  const struct {
    std::string file, text, unsupportedLetter;
  } cases[] = {
      {"\xEF\xBB\xBF\x41\x64\x64: Stra\xC3\x9F\x65", "Add: Stra\xDF\x65", ""},
      {"Add: Stra\xDF\x65", "Add: Stra\xDF\x65", ""},
      {"Add: \xC3\x9C\x62\x65rgr\xC3\xB6\xC3\x9F\x65\x96", "Add: \xDC\x62\x65rgr\xF6\xDF\x65\x96", ""},
      {"Add: Dvo\xC5\x99\xC3\xA1k, Synonym: Tom\xC3\xA1\xC5\xA1", "", "\xC5\x99"},
  };
  for (const auto& [file, text, expected] : cases) {
    std::string unsupportedLetter;
    const std::string script = DecodeScript(file, &unsupportedLetter);
    EXPECT_EQ(unsupportedLetter, expected);
    // With an unsupported letter, the decoded text isn't compared.
    EXPECT_TRUE(script == text || !expected.empty()) << script;
  }
}

// Blanks don't separate words, so "a b" is one root. Both roots must get the full set of headings.
TEST(Wordbook, PrintsByType) {
  std::string output;
  EXPECT_EQ(RunScript("print: House, a b", kDictionary, output).code, NL_OK);
  const std::string rest = "Synonym:\n one\n two\n12:\n three\n";
  EXPECT_EQ(output, "\nEquivalent:\n house\n" + rest + "\nEquivalent:\n a b\n" + rest);
}

}  // namespace
}  // namespace dictionary_editor
