// Reads the colors, sizes and keywords in attributes.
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

// Looks up one of the sixteen color names that HTML defines.
std::optional<uint32_t> LookupColor(std::string_view name);
// Reads a color that consists of "#" and three or six hexadecimal digits.
std::optional<uint32_t> MakeRGBFromString(std::string_view text);
// Reads a color that is either a name, or "#" and hexadecimal digits.
std::optional<uint32_t> ReadColor(const std::optional<std::string>& value);
// Returns a color for text on an unknown background. Colors that may be too light for white paper become
// black.
uint32_t EnsureContrast(uint32_t color);

// Returns the number at the start of a value. It is limited so that calculations with it can't overflow.
int32_t ReadNumber(std::string_view value);
// Limits a measure to the range from 0 to 32,767 twips.
int32_t ClampMeasure(int64_t twips);
// Assumes 96 pixels per inch.
int32_t PixelsToTwips(int32_t pixels);
// Reads a column width in pixels or percent. Returns twips for pixels, and a negative number of hundredths of
// a percent for percentages.
int32_t ReadColumnWidth(std::string_view value);
// Reads a length in a style, such as "12.5em" or "3cm". Returns twips, or 0 if the length is relative to the
// window or depends on the content.
int32_t ReadLength(const std::string& value);

// Returns the number that belongs to a keyword in `words`. Ignores case.
std::optional<uint32_t> ReadKeyword(const std::optional<std::string>& value,
                                    std::initializer_list<std::pair<std::string_view, uint32_t>> words);
// Reads "left", "center" or "right".
std::optional<uint32_t> ReadJustification(const std::optional<std::string>& value);

// Returns the value of a property in a STYLE attribute, in lowercase. If there are several declarations, the
// last one counts. Returns an empty string if there is none.
std::string FindDeclaration(std::string_view style, std::string_view property);

}  // namespace html
