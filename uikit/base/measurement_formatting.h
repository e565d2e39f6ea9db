// Converts lengths to and from text. Lengths are stored in twips (1440 per inch). Negative values can stand
// for percentages, in hundredths of a percent: -2500 is 25%.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace uikit {

// These numbers are stored in settings.
enum LengthUnit : int32_t {
  kUnitInch = 0,
  kUnitCentimeter = 1,
  kUnitPoint = 2,
  kUnitTwip = 3,
  kUnitPica = 4,
  kUnitCicero = 5,
  kUnitDidot = 6,
  kUnitPercent = 7,
  kUnitPlain = 8,  // an integer without a unit, not a length
};

// Returns the number of twips in one unit. Returns 1 for kUnitPlain. An unknown unit counts as inches.
double GetTwipsPerUnit(int32_t unit);

// Texts that are used to write lengths, and to recognize them in typed text.
struct LengthWords {
  std::string_view suffixes[kUnitPercent];  // written after the number, indexed by unit
  // Recognized after a number, indexed by unit: two letters, or " for inches.
  std::string_view unitCodes[kUnitPercent];
  std::string_view automatic;           // the word for the value 0
  std::string_view decimalPoint = ".";  // written before the decimals
};
const LengthWords& GetFixedLengthWords();  // the same in every language, as in 1 " or 2.54 cm
// Returns the words in the language of this library's resource module, as in 1", 2.54 cm or 2,54 cm.
LengthWords GetLocalLengthWords();

// Converts a length to text. Writes only as many decimals as `ParseLength` needs to return the same length,
// so that 2.5 cm doesn't become 2.499 cm. Returns an empty string for an unknown unit.
std::string FormatLength(int32_t twips, int32_t unit, const LengthWords& words);
// Converts typed text to twips, or to a plain number if `unit` is kUnitPlain. Otherwise, the text can contain
// a unit, which takes precedence over `unit` and may also be "mm". Unknown units count as inches. Both a
// point and a comma are accepted as decimal separators. Returns 0 for the word "Auto" and for text that isn't
// a finite number, and nothing for empty text.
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

// Writes a number with at most `maxDecimals` decimals, without trailing zeros.
std::string FormatDecimal(double value, int maxDecimals, std::string_view decimalPoint = ".");

}  // namespace uikit
