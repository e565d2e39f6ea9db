/*
 * Determines how the items of a list are numbered and writes the number of an item as text. Style
 * and class take precedence over the TYPE attribute. Numbers that a numbering can't express are
 * written in decimal digits instead, so an item gets no number only if the numbering is `kNone`.
 */
#include "filters/html/reading/list_numbering.h"

#include <algorithm>

#include "filters/html/syntax/character_classes.h"
#include "filters/html/text/attribute_values.h"
#include "filters/kit/number_formatting.h"
#include "platform/code_page.h"

namespace html {
namespace {

// Returns "a" to "z", then "aa", "ab" and so on.
std::string ToLetters(int32_t number) {
  constexpr int32_t kLetters = 26;
  std::string letters;
  // There is no letter for zero, so 1 is subtracted before each division. For 28, the last letter
  // is "b" (27 % 26 = 1), and the remaining 1 gives "a", so the result is "ab". Zero and negative
  // numbers return an empty string.
  for (; number > 0; number = (number - 1) / kLetters)
    letters.insert(letters.begin(), static_cast<char>('a' + (number - 1) % kLetters));
  return letters;
}

}  // namespace

std::optional<ListNumbering> ReadNumbering(const Token& tag) {
  using enum ListNumbering;
  // Sphinx and other generators specify the numbering only with a class, such as "loweralpha".
  std::string style = FindDeclaration(tag.SearchForAttr("style").value_or(""), "list-style-type") + ' ' +
                      FindDeclaration(tag.SearchForAttr("style").value_or(""), "list-style") + ' ' +
                      common::ToAsciiLower(tag.SearchForAttr("class").value_or(""));
  // Makes the CSS value "lower-alpha" equal to the class "loweralpha", so one table serves both.
  std::erase(style, '-');
  // If several of these words are present, the order of this table decides, not their order in the
  // attributes.
  for (const auto& [name, numbering] : {std::pair("loweralpha", kLowerLetter),
                                        {"lowerlatin", kLowerLetter},
                                        {"upperalpha", kUpperLetter},
                                        {"upperlatin", kUpperLetter},
                                        {"lowerroman", kLowerRoman},
                                        {"upperroman", kUpperRoman},
                                        {"decimal", kDecimal},
                                        {"none", kNone}})
    if (HasWord(style, name)) return numbering;
  const std::string type = tag.SearchForAttr("type").value_or("");
  // Case matters here, because "a" and "A" are different numberings.
  for (const auto& [letter, numbering] : {std::pair('1', kDecimal),
                                          {'a', kLowerLetter},
                                          {'A', kUpperLetter},
                                          {'i', kLowerRoman},
                                          {'I', kUpperRoman}})
    if (type.starts_with(letter)) return numbering;
  return std::nullopt;
}

std::string FormatItemNumber(int32_t number, ListNumbering numbering) {
  using enum ListNumbering;
  constexpr int32_t kMaxRoman = 3999;
  const bool isLower = numbering == kLowerLetter || numbering == kLowerRoman;
  const bool isRoman = numbering == kLowerRoman || numbering == kUpperRoman;
  if (numbering == kNone) return "";
  std::string text = numbering == kDecimal || (isRoman && number > kMaxRoman) ? ""
                     : isRoman                                                ? flt::IntToRoman(number)
                                                                              : ToLetters(number);
  // Covers decimal numbering, Roman numbers above 3999, and letters for numbers below 1: item 0 of
  // a list with letters becomes "0.".
  if (text.empty()) text = std::to_string(number);
  return (isLower ? text : platform::ToUpper(text)) + '.';
}

}  // namespace html
