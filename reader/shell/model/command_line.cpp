/*
 * Turns the program's arguments into a list of infobases to open, each with its query, and looks
 * up other switches. Classify sorts the arguments into items, on which both the lookups and Parser
 * work. Parser takes the items in order, because a query applies to the names after it, and calls
 * itself for parameter files, whose text SplitIntoArguments first cuts into arguments. The lookups
 * don't read parameter files, so a configuration key or locale in such a file has no effect.
 */
#include "reader/shell/model/command_line.h"

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <fstream>

#include "common/ascii_case.h"
#include "platform/code_page.h"
#include "reader/shell/resources/frame.enu.h"
#include "uikit/error/current_error.h"

namespace reader::shell {
namespace {

namespace fs = std::filesystem;

bool BeginsLikeSwitch(std::string_view text) {
  return text.starts_with('-') || text.starts_with('/');
}

// A "/" can also begin an absolute path. "/data/a" is a name because of its second slash, and
// "/data" is one if it exists; otherwise "/data" is a switch.
bool IsSwitch(const std::string& argument) {
  std::error_code ignored;
  return argument.starts_with('-') ||
         (argument.starts_with('/') && argument.find('/', 1) == std::string::npos &&
          !fs::exists(argument, ignored));
}

bool IsBlank(char c) {
  return c == ' ' || (c >= '\t' && c <= '\r');
}

// A part of the command line. For a query or a configuration key, `text` is only the value. For other
// switches, `text` is the whole argument without "-" or "/".
struct Item {
  enum Kind { kName, kParameterFile, kQuery, kKey, kOtherSwitch } kind;
  std::string text;
};

// The loop header doesn't advance `next`, because one item can use up several arguments.
std::vector<Item> Classify(const Arguments& arguments) {
  std::vector<Item> items;
  bool namesOnly = false;
  for (auto next = arguments.begin(); next != arguments.end();) {
    // Accepts a value with or without a blank before it: "@list" and "@ list" both give "list". At
    // the end of the arguments, a lone "@" gives an empty string.
    const auto restOrNext = [&](const std::string& text) {
      return text.size() > 1 || next == arguments.end() ? text.substr(1) : *next++;
    };
    const std::string& argument = *next++;
    if (argument.empty()) continue;
    if (!IsSwitch(argument)) {
      const bool isFile = !namesOnly && (argument[0] == '@' || argument[0] == '~');
      items.push_back(isFile ? Item{Item::kParameterFile, restOrNext(argument)}
                             : Item{Item::kName, argument});
      continue;
    }
    const std::string word = restOrNext(argument);
    const char letter = common::ToAsciiLower(word[0]);
    // After "-i", names may begin with "@" or "~". This lasts until a different switch follows.
    namesOnly = letter == 'i';
    if (letter == 'i') {
      if (word.size() > 1) items.push_back({Item::kName, word.substr(1)});
    } else if (letter == 'q') {
      std::string query = word.substr(1);
      // A query absorbs the following names, so "-q tax law -i a b" needs the "-i" to end the
      // query "tax law" before the names "a" and "b".
      for (; next != arguments.end() && !BeginsLikeSwitch(*next); ++next)
        query += (query.empty() ? "" : " ") + *next;
      items.push_back({Item::kQuery, query});
    } else {
      items.push_back(letter == 'c' ? Item{Item::kKey, restOrNext(word)} : Item{Item::kOtherSwitch, word});
    }
  }
  return items;
}

void SkipWhiteSpace(std::string_view& text) {
  while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
}

// Removes a word from the beginning of the text and returns it without its quotes. The word ends at the first
// white space outside quotes.
std::string TakeWord(std::string_view& text) {
  std::string word;
  // If the closing quote is missing, the word extends to the end of the text.
  for (bool quoted = false; !text.empty() && (quoted || !IsBlank(text.front())); text.remove_prefix(1)) {
    if (text.front() == '"') {
      quoted = !quoted;
    } else {
      word += text.front();
    }
  }
  return word;
}

// Removes a query from the beginning of the text and returns it, including its quotes. The query ends at
// white space outside quotes if a "-" or "/" follows. A character after a backslash has no special meaning.
std::string TakeQuery(std::string_view& text) {
  std::string query;
  for (bool quoted = false; !text.empty(); text.remove_prefix(1)) {
    if (!quoted && IsBlank(text.front()) && BeginsLikeSwitch(text.substr(1))) break;
    if (text.front() == '"') quoted = !quoted;
    // This must come after the quote check: in \" the backslash is dropped and the quote is copied
    // without changing `quoted`. Likewise, an escaped blank before "-" doesn't end the query.
    if (text.front() == '\\' && text.size() > 1 && text[1] != '\\') text.remove_prefix(1);
    query += IsBlank(text.front()) ? ' ' : text.front();
  }
  // If the query is all blanks, npos + 1 wraps to 0 and everything is erased.
  query.erase(query.find_last_not_of(' ') + 1);
  query.erase(0, query.find_first_not_of(' '));
  return query;
}

Arguments SplitIntoArguments(std::string_view text) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  if (text.starts_with(kByteOrderMark)) text.remove_prefix(kByteOrderMark.size());
  Arguments arguments;
  for (SkipWhiteSpace(text); !text.empty(); SkipWhiteSpace(text)) {
    std::string_view afterWord = text;
    std::string word = TakeWord(afterWord);
    // The check of the whole word keeps a path such as "/quotes/a" from being read as a query.
    if (BeginsLikeSwitch(text) && text.size() > 1 && common::ToAsciiLower(text[1]) == 'q' && IsSwitch(word)) {
      text.remove_prefix(2);
      // What follows the query is the end or begins like a switch, so Classify adds nothing more
      // to it.
      arguments.push_back("-Q" + TakeQuery(text));
    } else {
      text = afterWord;
      arguments.push_back(std::move(word));
    }
  }
  return arguments;
}

// Queries are encoded in Windows-1252, but terminals and text editors usually provide UTF-8.
std::string ToCodePage(const std::string& text) {
  // Text that isn't valid UTF-8 is passed on unchanged.
  return platform::IsUtf8(text) ? platform::Transliterate(platform::Decode(text, platform::kUtf8)) : text;
}

class Parser {
 public:
  explicit Parser(std::string folder) : folder_(std::move(folder)) {}

  OpenRequests Run(const Arguments& arguments) {
    Parse(arguments);
    return std::move(openings_);
  }

 private:
  // Stops at the first error, also across nested parameter files. Names found before it stay in
  // the list.
  bool Parse(const Arguments& arguments) {
    for (const Item& item : Classify(arguments)) {
      if (item.kind == Item::kName) openings_.list.push_back({Locate(item.text), query_});
      if (item.kind == Item::kQuery) query_ = ToCodePage(item.text);
      if (item.kind == Item::kParameterFile && !ParseParamFile(item.text)) return false;
    }
    return true;
  }

  bool ParseParamFile(const std::string& name) {
    if (name.empty()) return Fail(msg::kParameterFileNotNamed, name);
    std::error_code error;
    // The canonical path makes different spellings of the same file compare equal in the check for
    // recursion below.
    const fs::path path = fs::canonical(fs::path(folder_) / name, error);
    if (error || !fs::is_regular_file(path, error)) return Fail(msg::kCannotReadParameterFile, name);
    if (std::ranges::count(openFiles_, path)) return Fail(msg::kParameterFileNamesItself, name);
    std::ifstream file(path, std::ios::binary);
    std::string text;
    std::getline(file, text, '\0');
    if (!file.is_open() || file.bad()) return Fail(msg::kCannotReadParameterFile, name);
    if (text.empty()) return Fail(msg::kEmptyParameterFile, name);

    openFiles_.push_back(path);
    const bool parsed = Parse(SplitIntoArguments(text));
    openFiles_.pop_back();
    return parsed;
  }

  // A name that doesn't exist in the folder is returned unchanged. An absolute path ignores the
  // folder.
  std::string Locate(const std::string& name) const {
    std::error_code ignored;
    const fs::path there = fs::path(folder_) / name;
    return fs::exists(there, ignored) ? there.string() : name;
  }

  bool Fail(uint32_t text, const std::string& name) {
    openings_.error = uikit::FormatResourceString(text, {name});
    return false;
  }

  // `query_` is shared by all nested files, so a query set in a parameter file still applies after
  // that file ends.
  std::string folder_, query_;
  // The parameter files being read, outermost first. A file may be used twice in succession, but
  // not within itself.
  std::vector<fs::path> openFiles_;
  OpenRequests openings_;
};

}  // namespace

// `name` is given without "-" or "/" and must match the whole switch. Names beginning with i, q or
// c never match, since Classify treats these letters separately.
bool CmdLine_IsSwitch(const Arguments& arguments, std::string_view name) {
  return std::ranges::any_of(Classify(arguments), [&](const Item& item) {
    return item.kind == Item::kOtherSwitch && common::EqualIgnoringAsciiCase(item.text, name);
  });
}

std::string CmdLine_ParseConfiguration(const Arguments& arguments) {
  for (const Item& item : Classify(arguments)) {
    if (item.kind == Item::kKey) return item.text;
  }
  return {};
}

// Takes the first nonzero decimal number directly after the letter: "-L1033" gives 1033, but "-L
// 1033" gives 0.
uint32_t CmdLine_ParseLocale(const Arguments& arguments) {
  uint32_t locale = 0;
  for (const Item& item : Classify(arguments)) {
    if (locale == 0 && item.kind == Item::kOtherSwitch && common::ToAsciiLower(item.text[0]) == 'l') {
      std::from_chars(item.text.data() + 1, item.text.data() + item.text.size(), locale);
    }
  }
  return locale;
}

std::string CmdLine_JoinArguments(const Arguments& arguments) {
  std::string line;
  for (const std::string& argument : arguments) {
    if (!line.empty()) line += ' ';
    line += std::ranges::any_of(argument, IsBlank) ? '"' + argument + '"' : argument;
  }
  return line;
}

OpenRequests CmdLine_Parse(const Arguments& arguments) {
  return Parser({}).Run(arguments);
}

// Names, including those in nested parameter files, are looked up relative to `folder`.
OpenRequests CmdLine_ParseSingle(const Arguments& arguments, const std::string& folder) {
  return Parser(folder).Run(arguments);
}

}  // namespace reader::shell
