// What a face or a size that the user has chosen does to a character format.
#pragma once

#include <optional>
#include <string_view>

#include "common/txr.h"

namespace reader {

inline constexpr int kStandardFontSizes[] = {6, 8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72};
constexpr int32_t kTwipsPerPoint = 20;

std::string_view GetFaceName(const tagTAVCHARA& format);
// Writes name, family and character set. The face need not be installed. A national set of `before` is kept,
// unless the new face is one of symbols.
void SetFace(std::string_view face, const tagTAVCHARA& previous, tagTAVCHARA* format);

// Whole points, as twips that can be stored. Nothing for less than one point, and for what is no number.
std::optional<int32_t> ParseFontSize(std::string_view text);

}  // namespace reader
