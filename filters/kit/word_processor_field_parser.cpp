#include "filters/kit/word_processor_field_parser.h"

#include <algorithm>

#include "platform/code_page.h"

namespace flt {
namespace {

bool TakesArgument(std::string_view keyword, char letter) {
  constexpr std::pair<std::string_view, std::string_view> kLetters[] = {
      {"HYPERLINK", "lot"}, {"INCLUDEPICTURE", "c"}, {"REF", "d"}, {"SYMBOL", "fs"}};
  for (const auto& [field, letters] : kLetters)
    if (field == keyword && letters.find(letter) != std::string_view::npos) return true;
  return letter == '*' || letter == '#' || letter == '@';
}

bool IsWordCharacter(char character) {
  return platform::IsLetter(character) || character == '\'';
}

bool IsBlank(char character) {
  return static_cast<unsigned char>(character) <= ' ';
}

// Removes blanks from the start of `text`. Returns false if nothing follows them.
bool SkipBlanks(std::string_view& text) {
  while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
  return !text.empty();
}

bool StartsWithSwitch(std::string_view text) {
  return text.size() > 1 && text[0] == '\\' && text[1] != '\\' && text[1] != '"' && !IsBlank(text[1]);
}

std::string TakeKeyword(std::string_view& text) {
  size_t length = 0;
  while (length < text.size() && !IsBlank(text[length]) && text[length] != '"' && text[length] != '\\')
    ++length;
  const std::string keyword = platform::ToUpper(text.substr(0, length));
  text.remove_prefix(length);
  return keyword;
}

// Removes a word or a quoted string from the start of `text` and returns it.
std::string TakeArgument(std::string_view& text) {
  const bool isQuoted = text.starts_with('"');
  text.remove_prefix(isQuoted);
  std::string argument;
  while (!text.empty() && text.front() != '"' && (isQuoted || !IsBlank(text.front()))) {
    // A folder name may end in a single backslash. So \" is an escaped quotation mark only if another
    // quotation mark follows.
    const bool isInnerQuote = text.starts_with("\\\"") && text.find('"', 2) != std::string_view::npos;
    text.remove_prefix(isInnerQuote || text.starts_with("\\\\"));
    argument += text.front();
    text.remove_prefix(1);
  }
  text.remove_prefix(isQuoted && !text.empty());
  return argument;
}

}  // namespace

std::optional<std::string> FieldInstruction::FindSwitch(char letter) const {
  for (const Switch& given : switches)
    if (given.letter == letter) return given.argument;
  return std::nullopt;
}

FieldInstruction ParseFieldInstruction(std::string_view text) {
  FieldInstruction field;
  SkipBlanks(text);
  field.keyword = text.starts_with('"') ? platform::ToUpper(TakeArgument(text)) : TakeKeyword(text);
  while (SkipBlanks(text)) {
    if (StartsWithSwitch(text)) {
      FieldInstruction::Switch& given = field.switches.emplace_back();
      given.letter = platform::ToLower(text[1]);
      text.remove_prefix(2);
      if (TakesArgument(field.keyword, given.letter) && SkipBlanks(text) && !StartsWithSwitch(text))
        given.argument = TakeArgument(text);
    } else {
      field.arguments.push_back(TakeArgument(text));
      if (field.arguments.size() == 1)
        field.remainingText = text.substr(!text.empty() && IsBlank(text.front()));
    }
  }
  return field;
}

size_t GetPageUnitLength(std::string_view textBeforePageCount, std::string_view textAfterPageCount) {
  constexpr std::string_view kUnits[] = {"pages",       "sheets",   "Seiten",     "Blatt",  "Bl\xE4tter",
                                         "Bl\xE4ttern", "feuilles", "p\xE1ginas", "pagine", "pagina's"};
  const size_t open = textBeforePageCount.find_last_of("()[]");
  if (open != std::string_view::npos &&
      (textBeforePageCount[open] == '(' || textBeforePageCount[open] == '[')) {
    const size_t close = textAfterPageCount.find(textBeforePageCount[open] == '(' ? ')' : ']');
    const auto isWordOrBlank = [](char character) { return IsWordCharacter(character) || character == ' '; };
    if (close != std::string_view::npos &&
        std::ranges::all_of(textAfterPageCount.substr(0, close), isWordOrBlank))
      return close + 1;
  }
  if (!textAfterPageCount.starts_with(' ')) return 0;
  std::string_view word = textAfterPageCount.substr(1);
  word = word.substr(0, std::ranges::find_if_not(word, IsWordCharacter) - word.begin());
  const auto isWord = [&](std::string_view unit) { return platform::EqualNoCase(unit, word); };
  return std::ranges::any_of(kUnits, isWord) ? word.size() + 1 : 0;
}

bool RepeatsTextFromPage(const FieldInstruction& field) {
  constexpr std::string_view kTitleStyles[] = {"Title", "Subtitle", "Titel", "Untertitel"};
  return field.keyword == "STYLEREF" &&
         std::ranges::none_of(kTitleStyles, [style = field.GetArgument()](std::string_view title) {
           return platform::EqualNoCase(style, title);
         });
}

std::string QuoteFieldArgument(std::string_view text) {
  std::string quoted = "\"";
  for (const char character : text) {
    if (character == '\\' || character == '"') quoted += '\\';
    quoted += character;
  }
  return quoted + '"';
}

}  // namespace flt
