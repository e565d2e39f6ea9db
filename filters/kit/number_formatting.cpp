#include "filters/kit/number_formatting.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "platform/code_page.h"

namespace flt {
namespace {

constexpr const char* kBelowTwenty[] = {"",        "one",     "two",       "three",    "four",
                                        "five",    "six",     "seven",     "eight",    "nine",
                                        "ten",     "eleven",  "twelve",    "thirteen", "fourteen",
                                        "fifteen", "sixteen", "seventeen", "eighteen", "nineteen"};
constexpr const char* kTens[] = {"",      "ten",   "twenty",  "thirty", "forty",
                                 "fifty", "sixty", "seventy", "eighty", "ninety"};

std::string Words(int32_t number) {
  constexpr std::pair<int32_t, const char*> kPowers[] = {
      {1'000'000'000, " billion"}, {1'000'000, " million"}, {1000, " thousand"}, {100, " hundred"}};
  for (const auto& [power, name] : kPowers) {
    if (number >= power)
      return Words(number / power) + name + (number % power ? " " + Words(number % power) : "");
  }
  if (number < 20) return kBelowTwenty[std::max(number, 0)];
  return kTens[number / 10] + (number % 10 ? "-" + Words(number % 10) : "");
}

}  // namespace

std::string IntToRoman(int32_t number) {
  constexpr std::pair<int32_t, const char*> kNumerals[] = {
      {1000, "m"}, {900, "cm"}, {500, "d"}, {400, "cd"}, {100, "c"}, {90, "xc"}, {50, "l"},
      {40, "xl"},  {10, "x"},   {9, "ix"},  {5, "v"},    {4, "iv"},  {1, "i"}};
  std::string text;
  for (const auto& [value, numeral] : kNumerals)
    for (; number >= value && text.size() < kMaxNumberTextLength; number -= value) text += numeral;
  return text.substr(0, kMaxNumberTextLength);
}

std::string IntToLetter(int32_t number) {
  constexpr int32_t kLetters = 26;
  if (number < 1) return {};
  return std::string(std::min<size_t>((number - 1) / kLetters + 1, kMaxNumberTextLength),
                     static_cast<char>('a' + (number - 1) % kLetters));
}

std::string IntToOrdinal(int32_t number) {
  constexpr const char* kSuffixes[] = {"th", "st", "nd", "rd"};
  const int32_t last = number % 10;
  const bool isTeen = number % 100 / 10 == 1;
  return std::to_string(number) + (last < 0 ? "" : kSuffixes[isTeen || last > 3 ? 0 : last]);
}

std::string IntToText(int32_t number) {
  std::string text = Words(number);
  if (!text.empty()) text[0] = platform::ToUpper(text[0]);
  return text;
}

std::string IntToOrdinalText(int32_t number) {
  constexpr std::pair<std::string_view, std::string_view> kEndings[] = {
      {"one", "first"},  {"two", "second"}, {"three", "third"},    {"five", "fifth"}, {"eight", "eighth"},
      {"nine", "ninth"}, {"ty", "tieth"},   {"twelve", "twelfth"}, {"", "th"}};
  if (number < 1) return {};
  std::string text = Words(number);
  const auto& [cardinal, ordinal] =
      *std::ranges::find_if(kEndings, [&](const auto& ending) { return text.ends_with(ending.first); });
  text.replace(text.size() - cardinal.size(), cardinal.size(), ordinal);
  text[0] = platform::ToUpper(text[0]);
  return text;
}

std::string CreateLinkNumber(int32_t number, uint32_t format) {
  switch (format) {
    case kUpperRoman:
      return platform::ToUpper(IntToRoman(number));
    case kLowerRoman:
      return IntToRoman(number);
    case kUpperLetter:
      return platform::ToUpper(IntToLetter(number));
    case kLowerLetter:
      return IntToLetter(number);
    default:
      return std::to_string(number);
  }
}

}  // namespace flt
