#include "filters/kit/footnote_mark_detection.h"

#include <algorithm>

#include "platform/code_page.h"

namespace flt {
namespace {

constexpr size_t kMaxDigits = 4, kMaxSigns = 4;

bool IsNumber(std::string_view text) {
  return text.size() <= kMaxDigits && std::ranges::all_of(text, platform::IsDigit);
}

// Word processors use lowercase Roman numerals for endnotes.
bool IsRomanNumber(std::string_view text) {
  return text.find_first_not_of("ivxlc") == text.npos;
}

// Returns whether the text is a symbol, possibly repeated as in "**".
bool IsSign(std::string_view text) {
  // Daggers, section sign, paragraph sign, superscript digits.
  constexpr std::string_view kSigns = "*#\x86\x87\xA7\xB6\xB9\xB2\xB3";
  return text.size() <= kMaxSigns && kSigns.find(text[0]) != kSigns.npos &&
         text.find_first_not_of(text[0]) == text.npos;
}

std::string_view WithoutBrackets(std::string_view text) {
  const bool hasBrackets =
      text.size() > 2 && ((text[0] == '[' && text.back() == ']') || (text[0] == '(' && text.back() == ')'));
  return hasBrackets ? text.substr(1, text.size() - 2) : text;
}

}  // namespace

// A letter is a note mark only if it is superscript. Otherwise, it may be the end of the preceding word.
bool IsNoteMark(std::string_view linkText, bool isSuperscript, char previousCharacter) {
  linkText = WithoutBrackets(linkText);
  if (linkText.empty()) return false;
  if (IsNumber(linkText)) return isSuperscript || platform::IsLetter(previousCharacter);
  if (IsSign(linkText)) return isSuperscript || platform::IsAlphanumeric(previousCharacter);
  return isSuperscript &&
         ((linkText.size() == 1 && platform::IsLetter(linkText[0])) || IsRomanNumber(linkText));
}

// A number or letter is a note mark only if no other text with the same format follows. Otherwise, it may
// belong to the text, as in "1 Kings" or "A man".
std::string_view GetLeadingNoteMark(std::string_view noteText) {
  if (IsNoteMark(noteText, true, 0)) return noteText;
  if (noteText.empty()) return {};
  const char first = noteText[0];
  size_t length = noteText.find_first_not_of(first);
  if (first == '[' || first == '(') length = noteText.find_first_of(")]") + 1;
  const std::string_view mark = noteText.substr(0, length);
  std::string_view rest = noteText.substr(mark.size());
  if (rest.starts_with('.') || rest.starts_with(':') || rest.starts_with(')')) rest.remove_prefix(1);
  const bool isSeparate = rest.empty() || rest.starts_with(' ');
  return isSeparate && !platform::IsAlphanumeric(first) && IsNoteMark(mark, true, 0) ? mark
                                                                                     : std::string_view();
}

}  // namespace flt
