// Functions for the format structures in common/txr.h, such as tagTAVCHARA. They overlay one format on
// another, or find the differences between two formats. Each of these structures has a mask, whose bits say
// which members are set.
#pragma once

#include <cstdint>
#include <string_view>

#include "common/txr.h"

namespace document {

constexpr uint32_t kAllMembers = 0xFFFFFFFF;
constexpr uint32_t kAutomaticText = TAVCOLOR_SPECIAL;
constexpr uint32_t kAutomaticBackground = TAVCOLOR_SPECIAL | 0xFFFFFF;

constexpr bool IsAutomatic(uint32_t color) {
  return color & TAVCOLOR_SPECIAL;
}

// Returns a format in which no member is set. In a tagTAVTABLE, the gap, the padding and the space before and
// after the table still contain default values.
template <class Format>
Format EmptyFormat() {
  return {.size = sizeof(Format)};
}
template <>
tagTAVTABLE EmptyFormat<tagTAVTABLE>();

// The formats of text whose level and style can't be read. All members are set.
const tagTAVCHARA& DefaultCharFormat();
const tagTAVPARA& DefaultParaFormat();

std::string_view FontName(const tagTAVCHARA& format);

// The templates below are available for tagTAVCHARA, tagTAVPARA, tagTAVTABLE and tagTAVCELL.

// Copies the members that are set in `source` to `target`, and marks them as set there. `members` can
// restrict this to certain mask bits.
template <class Format>
void OverlayFormat(Format& target, const Format& source, uint32_t members = kAllMembers);

// Returns a copy of `format` with only the members that are set and included in `members`. Everything else is
// normalized, so that formats with the same meaning are equal byte by byte.
template <class Format>
Format MakeCanonical(const Format& format, uint32_t members = kAllMembers) {
  Format canonical = EmptyFormat<Format>();
  OverlayFormat(canonical, format, members);
  return canonical;
}

// Returns the mask bits of all members that differ visibly, even if they aren't marked as set. Font names are
// compared case-insensitively. Border and shading colors are compared only if the border or shading is
// visible.
template <class Format>
uint32_t GetDifferingMembers(const Format& a, const Format& b);

}  // namespace document
