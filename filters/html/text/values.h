// The colours, measures and keywords that attributes hold.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

namespace html {

constexpr int32_t kTwipsPerPoint = 20;
constexpr uint32_t kBlack = 0, kWhite = 0xFFFFFF;

enum Justification : uint32_t { kLeft, kCentered, kRight, kJustified };

// One of the sixteen names.
std::optional<uint32_t> LookupColor(std::string_view name);
// "#" and three or six digits.
std::optional<uint32_t> MakeRGBFromString(std::string_view text);
// Either of them.
std::optional<uint32_t> ReadColor(const std::optional<std::string>& value);
// For text whose background is not known: what might be too light for white paper becomes black.
uint32_t EnsureContrast(uint32_t color);

// The number at the start of a value, within bounds that no sum or product here overruns.
int32_t ReadNumber(std::string_view value);
// Between 0 and the largest measure.
int32_t ClampMeasure(int64_t twips);
// A pixel is 1/96 inch on every machine.
int32_t PixelsToTwips(int32_t pixels);
// Pixels or percent, as a column's width: twips, or minus the hundredths of a percent.
int32_t ReadColumnWidth(std::string_view value);

// The meaning of a value that is one of these words, whatever its case.
std::optional<uint32_t> ReadKeyword(const std::optional<std::string>& value,
                                    std::initializer_list<std::pair<std::string_view, uint32_t>> words);
// Left, centred or right.
std::optional<uint32_t> ReadJustification(const std::optional<std::string>& value);

}  // namespace html
