// Scripts for the dictionary editor. Each line contains a command:
//
//   Add, run, Inflection: ran, running
//   Remove, run: ran
//   Print: run, house
//
// Words can be separated by "," or ":". Lists from spreadsheets can also use ";" or tabs, and quotation marks
// around the words.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "language/language_module_interface.h"

namespace dictionary_editor {

// Converts the text of a script from UTF-8 to Windows-1252. If the text isn't UTF-8, it is already
// Windows-1252 and remains unchanged. If it contains letters that don't exist in Windows-1252,
// `unsupportedLetter` receives the first one.
std::string DecodeScript(std::string_view text, std::string* unsupportedLetter);

// Reads the words in a line of a script, and converts them to lowercase.
class LineReader {
 public:
  LineReader(std::string_view line, NL_StrToLower_Func* toLower);

  // Returns nothing at the end of the line, and an empty word if there is nothing between two separators.
  std::optional<std::string> ReadWord(size_t maxLength = 99);

 private:
  std::string_view rest_;
  std::string_view separators_;
  NL_StrToLower_Func* toLower_;
};

// Functions of a language module that the commands use.
struct Dictionary {
  NL_AddAssociation_Func* add;
  NL_RemoveAssociation_Func* remove;
  NL_GetAssociations_Func* list;
  NL_StrToLower_Func* toLower;
  // Null if the module saves each change separately
  NL_PostponeSaving_Func* postponeSaving;
  NL_SaveAssociations_Func* save;
};

struct Result {
  int32_t code = 0;  // the exit status of the program; 0 if there was no error
  std::string errorText;
};

// Runs commands until one fails or is unknown. Appends the text that they print to `output`. All text is
// Windows-1252.
Result RunScript(std::string_view script, const Dictionary& dictionary, std::string& output);

}  // namespace dictionary_editor
