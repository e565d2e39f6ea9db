/*
 * Turns attribute and style text into numbers that the import can use: colors, twips and enum
 * values. Text that can't be read gives `nullopt` from the color and keyword readers, and 0 from
 * `ReadLength`. Numbers are clamped before they are narrowed to 32 bits. For styles,
 * `FindDeclaration` comes first, because it trims and lowercases the value, and `ReadLength`
 * compares units exactly.
 */
#include "filters/html/text/attribute_values.h"

#include <algorithm>
#include <charconv>

#include "filters/html/syntax/character_classes.h"
#include "filters/kit/options.h"

namespace html {
namespace {

// Red is in the lowest byte, unlike in HTML notation: "#FF0000" becomes 0x0000FF.
constexpr uint32_t Rgb(uint32_t red, uint32_t green, uint32_t blue) {
  return red | green << 8 | blue << 16;
}

constexpr int32_t kMaxNumber = 1'000'000'000, kMaxMeasure = 32767, kMaxPercentage = 250;
constexpr int32_t kTwipsPerPixel = 1440 / 96;

}  // namespace

std::optional<uint32_t> LookupColor(std::string_view name) {
  // clang-format off
  return ReadKeyword(std::string(name), {
      {"aqua", Rgb(0, 255, 255)},    {"black", Rgb(0, 0, 0)},      {"blue", Rgb(0, 0, 255)},
      {"fuchsia", Rgb(255, 0, 255)}, {"gray", Rgb(128, 128, 128)}, {"green", Rgb(0, 128, 0)},
      {"lime", Rgb(0, 255, 0)},      {"maroon", Rgb(128, 0, 0)},   {"navy", Rgb(0, 0, 128)},
      {"olive", Rgb(128, 128, 0)},   {"purple", Rgb(128, 0, 128)}, {"red", Rgb(255, 0, 0)},
      {"silver", Rgb(192, 192, 192)}, {"teal", Rgb(0, 128, 128)},  {"white", Rgb(255, 255, 255)},
      {"yellow", Rgb(255, 255, 0)}});
  // clang-format on
}

std::optional<uint32_t> MakeRGBFromString(std::string_view text) {
  if (!text.starts_with('#') || (text.size() != 4 && text.size() != 7)) return std::nullopt;
  // 1 for "#f80" and 2 for "#ff8800". With one digit, both indexes in `part` are the same, so the
  // digit is doubled and "#f80" gives 255, 136, 0.
  const size_t digits = text.size() / 3;
  // A negative result of `HexValue` counts as 0, so one bad digit doesn't reject the color.
  const auto digit = [&](size_t at) { return std::max(HexValue(text[at]), 0); };
  const auto part = [&](size_t index) {
    return digit(1 + index * digits) * 16 + digit((index + 1) * digits);
  };
  return Rgb(part(0), part(1), part(2));
}

std::optional<uint32_t> ReadColor(const std::optional<std::string>& value) {
  if (!value) return std::nullopt;
  return value->starts_with('#') ? MakeRGBFromString(*value) : LookupColor(*value);
}

// Only colors in which all three parts are nonzero become black. Gray does, but pure red stays.
uint32_t EnsureContrast(uint32_t color) {
  return color & Rgb(255, 0, 0) && color & Rgb(0, 255, 0) && color & Rgb(0, 0, 255) ? kBlack : color;
}

int32_t ReadNumber(std::string_view value) {
  return static_cast<int32_t>(
      std::clamp<int64_t>(flt::ParseLeadingNumber(Trim(value)), -kMaxNumber, kMaxNumber));
}

int32_t ClampMeasure(int64_t twips) {
  return static_cast<int32_t>(std::clamp<int64_t>(twips, 0, kMaxMeasure));
}

int32_t PixelsToTwips(int32_t pixels) {
  // The product needs 64 bits: 1,000,000,000 pixels would be 15,000,000,000 twips. From 2,185
  // pixels on, the result is 32,767.
  return ClampMeasure(int64_t{pixels} * kTwipsPerPixel);
}

int32_t ReadColumnWidth(std::string_view value) {
  const int32_t number = ReadNumber(value);
  // "50%" gives -5000, and "300%" is limited to -25000. A negative percentage becomes 0, so it
  // can't be mistaken for a width in twips.
  return value.find('%') != value.npos ? std::clamp(number, 0, kMaxPercentage) * -100 : PixelsToTwips(number);
}

int32_t ReadLength(const std::string& value) {
  constexpr std::pair<std::string_view, double> kUnits[] = {{"px", 15},   {"pt", 20},  {"rem", 240},
                                                            {"em", 240},  {"ex", 120}, {"pc", 240},
                                                            {"in", 1440}, {"cm", 567}, {"mm", 56.7}};
  double number = 0;
  const auto end = std::from_chars(value.data(), value.data() + value.size(), number).ptr;
  const std::string_view unit = Trim(std::string_view(end, value.data() + value.size()));
  // If no number can be parsed, `number` is still 0. This form of the comparison also rejects NaN,
  // which `from_chars` accepts.
  if (!(number > 0)) return 0;
  for (const auto& [name, twips] : kUnits)
    if (unit == name) return static_cast<int32_t>(std::clamp<double>(number * twips, 0, kMaxMeasure));
  return 0;
}

std::optional<uint32_t> ReadKeyword(const std::optional<std::string>& value,
                                    std::initializer_list<std::pair<std::string_view, uint32_t>> words) {
  for (const auto& [word, meaning] : words)
    if (value && common::EqualIgnoringAsciiCase(Trim(*value), word)) return meaning;
  return std::nullopt;
}

std::optional<uint32_t> ReadJustification(const std::optional<std::string>& value) {
  return ReadKeyword(value, {{"left", kLeft}, {"center", kCentered}, {"right", kRight}});
}

std::string FindDeclaration(std::string_view style, std::string_view property) {
  std::string value;
  while (!style.empty()) {
    // The loop ends only because `TakeUntil` removes what it returns from `style`. The inner calls
    // split the declaration likewise: "color: Red !important" gives "red".
    std::string_view declaration = TakeUntil(style, ";");
    if (common::EqualIgnoringAsciiCase(Trim(TakeUntil(declaration, ":")), property))
      value = common::ToAsciiLower(Trim(TakeUntil(declaration, "!")));
  }
  return value;
}

}  // namespace html
