// The structs that store formats while the user edits them in a dialog. Each struct has a mask with one bit
// for each member. If the bit isn't set, the value of the member is ignored.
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
// In the mask of a border, each side has three bits, for the width, space and color of its line. Another bit
// is for the shading.
constexpr uint32_t GetWidthMask(uint32_t sides) {
  return sides;
}
constexpr uint32_t GetSpaceMask(uint32_t sides) {
  return sides << 8;
}
constexpr uint32_t GetColorMask(uint32_t sides) {
  return sides << 16;
}
constexpr uint32_t GetLineMask(uint32_t sides) {
  return GetWidthMask(sides) | GetSpaceMask(sides) | GetColorMask(sides);
}
constexpr uint32_t kShading = 1u << 31;
constexpr int kSideCount = 6;

// The border lines and the shading of a paragraph, a picture, a table or a cell.
struct tagFULLBORDER {
  uint32_t mask;
  std::array<tagTAVBORDER, kSideCount> lines;  // in the order of `BorderSide`
  tagTAVSHADE shade;
};

// The settings on the dialog page for table cells.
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
  int32_t width;  // 0 for the natural width of the object
  int32_t height;
};

// Copies the members in `memberMask`, and their bits in the mask. Works for the structs above, tagTAVCHARA,
// tagTAVPARA and tagTAVTABLE.
template <class Format>
void CopyMembers(const Format& from, uint32_t memberMask, Format* to);

// Sets the color of all border lines without a width to automatic. Otherwise, a line would appear in its old
// color when the user gives it a width.
tagFULLBORDER ResetColorsOfInvisibleLines(tagFULLBORDER border);

// Returns the border lines and the shading of a format. Works for tagTAVPARA, tagTAVTABLE and tagTAVCELL, and
// for tagTAVXPICTURE, which has no mask and therefore always specifies all members.
template <class Format>
tagFULLBORDER GetBorder(const Format& format);
// Writes the border lines and the shading to a format. Members that `border` doesn't specify, such as the
// color of a line, keep their values in the format.
template <class Format>
void SetBorder(const tagFULLBORDER& border, Format* format);

}  // namespace reader
