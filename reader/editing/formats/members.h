// The members of the records that pages edit. Each counts when its bit of the record's mask is set.
#pragma once

#include <array>
#include <cstdint>

#include "common/txr.h"

namespace reader {

constexpr uint32_t kAllFormatMembers = 0xFFFFFFFF;

enum BorderSide : uint32_t {
  kLeftSide = 1,
  kTopSide = 2,
  kRightSide = 4,
  kBottomSide = 8,
  kBetweenRows = 16,
  kBetweenColumns = 32,
  kOuterSides = kLeftSide | kTopSide | kRightSide | kBottomSide,
  kAllSides = kOuterSides | kBetweenRows | kBetweenColumns,
};
// A border's members: three of each side's line, and the shading.
constexpr uint32_t WidthMembers(uint32_t sides) {
  return sides;
}
constexpr uint32_t SpaceMembers(uint32_t sides) {
  return sides << 8;
}
constexpr uint32_t ColorMembers(uint32_t sides) {
  return sides << 16;
}
constexpr uint32_t LineMembers(uint32_t sides) {
  return WidthMembers(sides) | SpaceMembers(sides) | ColorMembers(sides);
}
constexpr uint32_t kShading = 1u << 31;
constexpr int kSideCount = 6;

// The lines and the shading of a paragraph, a picture, a table or a cell.
struct tagFULLBORDER {
  uint32_t mask;
  std::array<tagTAVBORDER, kSideCount> lines;  // in the order of their bits
  tagTAVSHADE shade;
};

// What the cell page edits.
struct CellSettings {
  enum : uint32_t { kHeight = TAVCELL_HEIGHT, kAlignment = TAVCELL_ALIGNMENT };
  enum : uint32_t { kHeaderColumn = 0x10, kHeaderRow = 0x20 };

  uint32_t mask;
  int32_t height;
  uint32_t alignment;
  uint8_t headerColumn;
  uint8_t headerRow;
};

struct PictureSize {
  enum : uint32_t { kWidth = 1, kHeight = 2 };

  uint32_t mask;
  int32_t width;  // 0: the object's own
  int32_t height;
};

// The values of `members`, and whether they are given. For the records above, and tagTAVCHARA, tagTAVPARA and
// tagTAVTABLE.
template <class Format>
void CopyMembers(const Format& from, uint32_t members, Format* to);

// A line that is not there has no colour worth keeping: when it gets a width, it is to be automatic.
tagFULLBORDER ResetAbsentLineColors(tagFULLBORDER border);

// For tagTAVPARA, tagTAVTABLE, tagTAVCELL and tagTAVXPICTURE, which gives all that it has.
template <class Format>
tagFULLBORDER GetBorder(const Format& format);
// Takes over what the border gives. The rest of a line stays, if there was one.
template <class Format>
void SetBorder(const tagFULLBORDER& border, Format* format);

}  // namespace reader
