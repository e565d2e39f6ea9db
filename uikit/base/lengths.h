// Lengths as people type and read them. A length is kept in twips, 1440 to the inch; a percentage as its
// hundredths below zero, so that -2500 is 25%.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace uikit {

// The numbers are stored in settings.
enum LengthUnit : int32_t {
  kUnitInch = 0,
  kUnitCentimeter = 1,
  kUnitPoint = 2,
  kUnitTwip = 3,
  kUnitPica = 4,
  kUnitCicero = 5,
  kUnitDidot = 6,
  kUnitPercent = 7,
  kUnitPlain = 8,  // a whole number that is no length
};

// 1 for a plain number; an unknown unit counts as inches.
double TwipsPerUnit(int32_t unit);

// The words around the numbers.
struct LengthWords {
  std::string_view suffixes[kUnitPercent];   // what follows the number, by unit
  std::string_view unitCodes[kUnitPercent];  // the two letters that name the unit
  std::string_view automatic;                // stands for 0
  std::string_view decimalPoint = ".";       // before the decimals
};
const LengthWords& GetFixedLengthWords();  // those of the dialog base class: 1 ", 2.54 cm
LengthWords GetLocalLengthWords();         // those of this library's resource module: 1", 2.54 cm or 2,54 cm

// Empty for an unknown unit.
std::string FormatLength(int32_t twips, int32_t unit, const LengthWords& words);
// The suffix names the unit, also "mm", and an unknown one inches; without one `unit` is meant, and with
// kUnitPlain none counts. A comma is a decimal point. What is no finite number, and the word for automatic,
// is 0. None for an empty text.
std::optional<int32_t> ParseLength(std::string_view text, int32_t unit, const LengthWords& words);

inline std::string TwipsToString(int32_t twips, int32_t unit) {
  return FormatLength(twips, unit, GetFixedLengthWords());
}
inline int32_t StringToTwips(std::string_view text, int32_t unit) {
  return ParseLength(text, unit, GetFixedLengthWords()).value_or(0);
}
inline std::string TwipsToLocalString(int32_t twips, int32_t unit) {
  return FormatLength(twips, unit, GetLocalLengthWords());
}
inline int32_t LocalStringToTwips(std::string_view text, int32_t unit) {
  return ParseLength(text, unit, GetLocalLengthWords()).value_or(0);
}

// With at most so many decimals, and no zeros at their end.
std::string FormatDecimal(double value, int maxDecimals, std::string_view decimalPoint = ".");

}  // namespace uikit
