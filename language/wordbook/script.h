// Scripts for the dictionary editor. Each line contains a command:
//
//   Add, run, Inflection: ran, running
//   Remove, run: ran
//   Print: run, house
//
// Words can be separated by "," or ":".
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "language/nl.h"

namespace wordbook {

// Converts the text of a script to Windows-1252, unless it already has this encoding. The script can also be
// UTF-8. If it contains letters that don't exist in Windows-1252, `unsupportedLetter` receives the first one.
std::string DecodeScript(std::string_view text, std::string* unsupportedLetter);

// Reads the words of a script, and converts them to lowercase.
class ScriptReader {
 public:
  ScriptReader(std::string_view text, NL_StrToLower_Func* toLower) : text_(text), toLower_(toLower) {}

  // Returns nothing at the end of a line. The next call then continues with the next line.
  std::optional<std::string> ReadWord(size_t maxLength = 99);

 private:
  std::string_view text_;
  NL_StrToLower_Func* toLower_;
  bool atLineEnd_ = false;
};

// Functions of a language module that the commands use.
struct Dictionary {
  NL_AddAssociation_Func* add;
  NL_RemoveAssociation_Func* remove;
  NL_GetAssociations_Func* list;
  NL_StrToLower_Func* toLower;
};

// Runs commands until one fails or is unknown. Appends the text that they print to `output`. Returns 0, or
// the NL_ code of the command that failed. All text is Windows-1252.
int32_t RunScript(std::string_view script, const Dictionary& dictionary, std::string& output);

}  // namespace wordbook
