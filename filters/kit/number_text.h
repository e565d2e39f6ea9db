// Numbers as documents show them in lists and at notes. A number below 1 has no numeral, letter or word: its
// text is empty.
#pragma once

#include <cstdint>
#include <string>

namespace flt {

// Numerals and letters grow with the number, which comes from a file. They end here.
constexpr size_t kMaxNumberTextLength = 79;

std::string IntToRoman(int32_t number);        // "xiv"
std::string IntToLetter(int32_t number);       // "a" to "z", then "aa", "bb"
std::string IntToOrdinal(int32_t number);      // "21st"
std::string IntToText(int32_t number);         // "Twenty-one"
std::string IntToOrdinalText(int32_t number);  // "Twenty-first"

// As word processors store them.
enum NumberFormat : uint32_t {
  kArabic = 0,
  kUpperRoman = 1,
  kLowerRoman = 2,
  kUpperLetter = 3,
  kLowerLetter = 4,
};
// Any other format gives digits.
std::string CreateLinkNumber(int32_t number, uint32_t format);

}  // namespace flt
