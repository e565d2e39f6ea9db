// Sets the font or the size of a character format to what the user has chosen.
#pragma once

#include <optional>
#include <string_view>

#include "common/txr.h"

namespace reader {

inline constexpr int kStandardFontSizes[] = {6, 8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72};
constexpr int32_t kTwipsPerPoint = 20;

std::string_view GetFontFaceName(const tagTAVCHARA& format);
// Sets the name, family and character set of the font, which doesn't have to be installed. If
// `previousFormat` has a national character set, such as Greek, the new format gets the same character set.
// This doesn't apply if the new font is a symbol font.
void SetFontFace(std::string_view face, const tagTAVCHARA& previousFormat, tagTAVCHARA* format);

// Parses an integer number of points, and returns it in twips, limited to the largest size that can be
// stored. Returns nullopt if the text isn't a number or if the size is less than one point.
std::optional<int32_t> ParseFontSize(std::string_view text);

}  // namespace reader
