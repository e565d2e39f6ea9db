// Scripts of the dictionary editor, a command a line:
//
//   Add, run, Inflection: ran, running
//   Remove, run: ran
//   Print: run, house
//
// "," and ":" both separate words.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "language/nl.h"

namespace wordbook {

// The text of a script as dictionaries have it: from UTF-8, or from the older code page, which stays as it
// is. `missing` gets the first letter that they cannot hold.
std::string DecodeScript(std::string_view text, std::string* unsupportedLetter);

// The words of a script, in small letters.
class ScriptReader {
 public:
  ScriptReader(std::string_view text, NL_StrToLower_Func* toLower) : text_(text), toLower_(toLower) {}

  // Nothing at the end of the line, and then the next line follows.
  std::optional<std::string> ReadWord(size_t maxLength = 99);

 private:
  std::string_view text_;
  NL_StrToLower_Func* toLower_;
  bool atLineEnd_ = false;
};

// What a language module does for the commands.
struct Dictionary {
  NL_AddAssociation_Func* add;
  NL_RemoveAssociation_Func* remove;
  NL_GetAssociations_Func* list;
  NL_StrToLower_Func* toLower;
};

// Runs the commands up to the first that fails or that it doesn't know, and puts what they print into
// `output`. 0, or the NL_ code of the failure. All text is in the code page of stored text.
int32_t RunScript(std::string_view script, const Dictionary& dictionary, std::string& output);

}  // namespace wordbook
