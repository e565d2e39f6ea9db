// Converts numbers to the formats that documents use for lists and notes. Only positive numbers can be
// converted to Roman numerals, letters and words. For other numbers, the result is empty.
#pragma once

#include <cstdint>
#include <string>

namespace flt {

// The maximum length of Roman numerals and letters. The numbers come from files, and a huge number would
// otherwise create a huge text.
constexpr size_t kMaxNumberTextLength = 79;

std::string IntToRoman(int32_t number);        // "xiv"
std::string IntToLetter(int32_t number);       // "a" to "z", then "aa", "bb"
std::string IntToOrdinal(int32_t number);      // "21st"
std::string IntToText(int32_t number);         // "Twenty-one"
std::string IntToOrdinalText(int32_t number);  // "Twenty-first"

// These values are stored in word processor documents.
enum NumberFormat : uint32_t {
  kArabic = 0,
  kUpperRoman = 1,
  kLowerRoman = 2,
  kUpperLetter = 3,
  kLowerLetter = 4,
};
// Converts a number to text. `format` is a NumberFormat; unknown formats are treated as kArabic.
std::string CreateLinkNumber(int32_t number, uint32_t format);

}  // namespace flt
