// The format records member by member: laying one over another, and finding where two differ.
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

// A record that gives no member. A table's has the default gap and paddings.
template <class Format>
Format EmptyFormat() {
  return {.size = sizeof(Format)};
}
template <>
tagTAVTABLE EmptyFormat<tagTAVTABLE>();

// What text shows when no level can be read.
const tagTAVCHARA& DefaultCharFormat();
const tagTAVPARA& DefaultParaFormat();

std::string_view FontName(const tagTAVCHARA& format);

// The following are for tagTAVCHARA, tagTAVPARA, tagTAVTABLE and tagTAVCELL.

// Takes the members that `source` gives and `members` names, and marks them as given.
template <class Format>
void Overlay(Format& target, const Format& source, uint32_t members = kAllMembers);

// The given members among `members` alone, in one form: two records that say the same have the same bytes.
template <class Format>
Format Canonical(const Format& format, uint32_t members = kAllMembers) {
  Format canonical = EmptyFormat<Format>();
  Overlay(canonical, format, members);
  return canonical;
}

// The mask bits of the members whose values differ for a reader; the masks themselves are not looked at.
// Faces are compared without case, and the colour of a border or shading counts only when it is there.
template <class Format>
uint32_t Differences(const Format& a, const Format& b);

}  // namespace document
