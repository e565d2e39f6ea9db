#include "uikit/base/measurement_formatting.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "common/ascii_case.h"
#include "uikit/base/locale_resources.h"
#include "uikit/base/strings.enu.h"

namespace uikit {
namespace {

constexpr struct {
  double twips;
  int decimals;
} kUnits[] = {{1440, 3},        {566.9291338, 3}, {20, 3},   {1, 0}, {240, 2},
              {255.7726465, 2}, {21.3229088, 2},  {-100, 2}, {1, 0}};

bool IsUnit(int32_t unit) {
  return unit >= kUnitInch && unit <= kUnitPlain;
}

std::string_view WithoutBlanks(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
  return text.substr(0, text.find_last_not_of(" \t") + 1);
}

double TwipsPerSuffix(std::string_view suffix, const LengthWords& words) {
  if (suffix == "%") return GetTwipsPerUnit(kUnitPercent);
  if (common::EqualIgnoringAsciiCase(suffix, "mm")) return GetTwipsPerUnit(kUnitCentimeter) / 10;
  for (int32_t unit = kUnitCentimeter; unit < kUnitPercent; ++unit) {
    if (common::EqualIgnoringAsciiCase(suffix, words.unitCodes[unit])) return GetTwipsPerUnit(unit);
  }
  return GetTwipsPerUnit(kUnitInch);
}

}  // namespace

double GetTwipsPerUnit(int32_t unit) {
  return kUnits[IsUnit(unit) ? unit : kUnitInch].twips;
}

const LengthWords& GetFixedLengthWords() {
  static constexpr LengthWords kWords = {
      {" \"", " cm", " pt", " tw", " pi", " ci", " di"}, {"\"", "cm", "pt", "tw", "pi", "ci", "di"}, "Auto"};
  return kWords;
}

LengthWords GetLocalLengthWords() {
  LengthWords words = GetFixedLengthWords();
  auto take = [](uint32_t number, std::string_view* word) {
    if (const char* text = FindString(number)) *word = text;
  };
  for (uint32_t unit = kUnitInch; unit < kUnitPercent; ++unit) {
    take(msg::kInchSign + unit, &words.suffixes[unit]);
    if (unit != kUnitInch) take(msg::kCentimetres + unit - kUnitCentimeter, &words.unitCodes[unit]);
  }
  take(msg::kAutomaticLength, &words.automatic);
  take(msg::kDecimalPoint, &words.decimalPoint);
  return words;
}

std::string FormatLength(int32_t twips, int32_t unit, const LengthWords& words) {
  if (!IsUnit(unit)) return {};
  std::string text;
  for (int decimals = 0; decimals <= kUnits[unit].decimals; ++decimals) {
    text = FormatDecimal(twips / kUnits[unit].twips, decimals, words.decimalPoint);
    if (ParseLength(text, unit, words) == twips) break;
  }
  if (unit < kUnitPercent) text += words.suffixes[unit];
  if (unit == kUnitPercent) text += '%';
  return text;
}

std::optional<int32_t> ParseLength(std::string_view given, int32_t unit, const LengthWords& words) {
  given = WithoutBlanks(given);
  if (given.empty()) return std::nullopt;
  if (common::EqualIgnoringAsciiCase(given, words.automatic)) return 0;

  std::string text(given.substr(given.starts_with('+') ? 1 : 0));
  std::ranges::replace(text, ',', '.');
  double value = 0;
  const auto [end, failure] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (failure != std::errc() || !std::isfinite(value)) return 0;

  const std::string_view suffix =
      WithoutBlanks(std::string_view(text).substr(end - text.data())).substr(0, 2);
  const double twips =
      unit == kUnitPlain || suffix.empty() ? GetTwipsPerUnit(unit) : TwipsPerSuffix(suffix, words);
  using Limits = std::numeric_limits<int32_t>;
  return static_cast<int32_t>(std::clamp<double>(std::round(value * twips), Limits::min(), Limits::max()));
}

std::string FormatDecimal(double value, int maxDecimals, std::string_view decimalPoint) {
  char digits[400];  // the largest double has 309 digits before the decimal point
  const auto [end, failure] = std::to_chars(digits, std::end(digits), value, std::chars_format::fixed,
                                            std::clamp(maxDecimals, 0, 20));
  std::string text(digits, end);
  if (const size_t place = text.find('.'); place != std::string::npos) {
    text.erase(text.find_last_not_of('0') + 1);
    text.replace(place, 1, place + 1 < text.size() ? decimalPoint : "");
  }
  return text == "-0" ? "0" : text;
}

}  // namespace uikit
