/*
 * Runs a script line by line on the functions of a language module. RunScript puts postponed
 * saving around the whole run if the module offers it. For each line, a LineReader splits off the
 * command, and the command's function takes the remaining words from the same reader until there
 * are none. The first error or unknown command ends the run, and its message depends on the code
 * and on errno.
 */
#include "language/dictionary_editor/dictionary_command_interpreter.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <utility>

#include "common/message.h"
#include "language/dictionary_editor/strings.enu.h"
#include "platform/code_page.h"
#include "platform/damaged_utf8_reader.h"

namespace dictionary_editor {
namespace {

// ReadWord and RunCommands cut longer text to these lengths instead of rejecting it. "remove" has
// 6 letters, and "equivalent" and "inflection" have 10, so "Equivalents" is also accepted as a
// type.
constexpr size_t kMaxCommand = 6, kMaxType = 10;
constexpr std::string_view kBlanks = " \t\r\"";  // characters that are ignored around words

constexpr struct {
  const char* name;  // the name in scripts, which is the same in every language
  uint32_t type;
  uint32_t heading;
} kTypes[] = {
    {"Equivalent", NL_ASSOCIATION_EQUIVALENT, msg::kEquivalentEntries},
    {"Alternate", NL_ASSOCIATION_ALTERNATE, msg::kAlternateEntries},
    {"Plural", NL_ASSOCIATION_PLURAL, msg::kPluralEntries},
    {"Inflection", NL_ASSOCIATION_INFLECTION, msg::kInflectionEntries},
    {"Synonym", NL_ASSOCIATION_SYNONYM, msg::kSynonymEntries},
};

// Reads the type of an association, which can be a name or a number. Returns nothing if it is invalid.
std::optional<uint32_t> ReadType(const std::string& word, NL_StrToLower_Func* toLower) {
  for (const auto& [name, type, heading] : kTypes) {
    // The word has already been through toLower, so the name must be converted by the same
    // function to match.
    std::string lower = name;
    toLower(lower.data());
    if (word == lower) return type;
  }
  uint32_t type = 0;
  const char* const end = word.data() + word.size();
  const auto [at, error] = std::from_chars(word.data(), end, type);
  // The number must fill the whole word: "12x" is invalid, and so is an empty word.
  if (error != std::errc() || at != end) return std::nullopt;
  return type;
}

// Collects the entries that the module passes to the callback one at a time. A heading is written
// whenever the type differs from that of the previous entry, so entries of a type share one
// heading only if they are adjacent.
struct Printer {
  std::string& output;
  std::optional<uint32_t> lastType;

  static int32_t Print(void* context, const char* text, uint32_t type) {
    auto& [output, lastType] = *static_cast<Printer*>(context);
    if (lastType != type) {
      const auto* known = std::find_if(std::begin(kTypes), std::end(kTypes),
                                       [type](const auto& entry) { return entry.type == type; });
      // Types that aren't in the table get their number as a heading, such as "12:".
      output +=
          known == std::end(kTypes) ? std::to_string(type) + ":" : common::GetMessageText(known->heading);
      output += "\n";
    }
    lastType = type;
    output.append(" ").append(text).append("\n");
    return 1;
  }
};

// A line that ends before the type or before the first word does nothing and isn't an error. If a
// word fails, the words before it have already been passed to the module, and the rest of the line
// is skipped.
int32_t Add(LineReader& reader, const Dictionary& dictionary) {
  const std::optional<std::string> root = reader.ReadWord();
  const std::optional<std::string> typeName = root ? reader.ReadWord(kMaxType) : std::nullopt;
  if (!typeName) return NL_OK;
  const std::optional<uint32_t> type = ReadType(*typeName, dictionary.toLower);
  if (!type) return NL_DICTIONARY_NO_ENTRY;
  while (const std::optional<std::string> word = reader.ReadWord()) {
    if (word->empty()) continue;
    if (const int32_t error = dictionary.add(root->c_str(), word->c_str(), *type)) return error;
  }
  return NL_OK;
}

// Unlike the words after it, an empty root isn't skipped but passed on, and the module decides
// what to return.
int32_t Remove(LineReader& reader, const Dictionary& dictionary) {
  const std::optional<std::string> root = reader.ReadWord();
  if (!root) return NL_OK;
  while (const std::optional<std::string> word = reader.ReadWord()) {
    if (word->empty()) continue;
    if (const int32_t error = dictionary.remove(root->c_str(), word->c_str())) return error;
  }
  return NL_OK;
}

void Print(LineReader& reader, const Dictionary& dictionary, std::string& output) {
  while (const std::optional<std::string> root = reader.ReadWord()) {
    output += "\n";
    // Each root needs a new printer, so that its first entry gets a heading even if the previous
    // root ended with the same type.
    Printer printer{output, {}};
    dictionary.list(root->c_str(), &printer, Printer::Print);
  }
}

// Returns the message for an error. `systemError` is the `errno` value after the call that returned `code`.
std::string GetErrorText(int32_t code, int systemError) {
  switch (code) {
    case NL_DICTIONARY_NOT_READY: {
      const bool mayWrite = systemError != EACCES && systemError != EPERM;
      return common::GetMessageText(mayWrite ? msg::kDictionaryNotReady : msg::kDictionaryNotWritable);
    }
    case NL_DICTIONARY_REFUSED:
      return common::GetMessageText(msg::kWordNotInDictionary);
    case NL_DICTIONARY_FULL:
      return common::GetMessageText(msg::kDictionaryFull);
    default:
      return common::GetMessageText(msg::kDictionaryError);
  }
}

Result RunCommands(std::string_view script, const Dictionary& dictionary, std::string& output) {
  while (!script.empty()) {
    LineReader reader(script.substr(0, script.find('\n')), dictionary.toLower);
    // If the last line has no newline, find returns npos and the minimum is size - 1, so exactly
    // the rest of the script is removed.
    script.remove_prefix(std::min(script.find('\n'), script.size() - 1) + 1);
    const std::optional<std::string> word = reader.ReadWord();
    if (!word) continue;
    const std::string command = word->substr(0, kMaxCommand);
    int32_t error = NL_OK;
    if (command == "add") {
      error = Add(reader, dictionary);
    } else if (command == "remove") {
      error = Remove(reader, dictionary);
    } else if (command == "print") {
      Print(reader, dictionary, output);
    } else {
      // The message shows the word before it was cut to 6 characters. For "add run: ran" that is
      // "add run", which reveals the missing separator.
      const common::Insert unknown[] = {*word};
      return {1, common::FormatText(common::GetMessageText(msg::kUnknownScriptCommand), unknown)};
    }
    // errno must still be the one from the failed call, so nothing that can change it may come
    // between.
    if (error) return {error, GetErrorText(error, errno)};
  }
  return {};
}

}  // namespace

LineReader::LineReader(std::string_view line, NL_StrToLower_Func* toLower) : toLower_(toLower) {
  // In files from spreadsheets, short rows end with separators, and empty rows contain nothing else.
  constexpr std::string_view kEmptyCells = " \t\r\",:;";
  const size_t start = std::min(line.find_first_not_of(kEmptyCells), line.size());
  // In a line of nothing but separators, start is the line's size and the length wraps around, but
  // a substring from the end is empty anyway.
  rest_ = line.substr(start, line.find_last_not_of(kEmptyCells) + 1 - start);
  // Cells that are copied from a spreadsheet are separated by tabs. In other lines, tabs are blanks.
  const size_t first = rest_.find_first_of(",:;\t");
  // The first separator decides for the whole line. If it is a comma, later tabs are trimmed like
  // spaces; if it is a tab, commas still separate words too.
  separators_ = first != rest_.npos && rest_[first] == '\t' ? ",:;\t" : ",:;";
}

std::optional<std::string> LineReader::ReadWord(size_t maxLength) {
  if (rest_.empty()) return std::nullopt;
  const size_t end = std::min(rest_.find_first_of(separators_), rest_.size());
  std::string word(rest_.substr(0, end));
  rest_.remove_prefix(std::min(end + 1, rest_.size()));
  // For a word of blanks only, npos + 1 is 0, which leaves an empty word.
  word.resize(word.find_last_not_of(kBlanks) + 1);
  word.erase(0, word.find_first_not_of(kBlanks));
  if (word.size() > maxLength) word.resize(maxLength);
  // The function changes the text in place up to its NUL, and the size of the word stays as it is.
  toLower_(word.data());
  return word;
}

std::string DecodeScript(std::string_view text, std::string* unsupportedLetter) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  if (text.starts_with(kByteOrderMark)) text.remove_prefix(kByteOrderMark.size());
  platform::Utf8Detector guess;
  guess.Add(text);
  if (!guess.IsUtf8()) return std::string(text);
  std::string decoded;
  while (!text.empty()) {
    const std::string_view from = text;
    const char32_t code = platform::ReadDamagedUtf8Character(text);
    const uint8_t letter = platform::FromUnicode(code);
    // A letter is unsupported if converting it there and back gives another code. Its bytes are
    // those that the reader has just consumed. The caller must pass an empty string, or nothing is
    // recorded.
    if (unsupportedLetter->empty() && platform::ToUnicode(letter) != code)
      *unsupportedLetter = from.substr(0, from.size() - text.size());
    decoded += static_cast<char>(letter);
  }
  return decoded;
}

Result RunScript(std::string_view script, const Dictionary& dictionary, std::string& output) {
  const bool savesAtEnd = dictionary.postponeSaving && dictionary.save;
  if (savesAtEnd) dictionary.postponeSaving();
  const Result result = RunCommands(script, dictionary, output);
  // Saves even if a command failed, so that the changes before it are kept. An error in saving
  // takes precedence over the script's own error.
  const int32_t error = savesAtEnd ? dictionary.save() : NL_OK;
  return error ? Result{error, GetErrorText(error, errno)} : result;
}

}  // namespace dictionary_editor
