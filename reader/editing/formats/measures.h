// The limits and steps of lengths, in twips, and the arithmetic of a picture's size.
#pragma once

#include <cstdint>

#include "platform/desk/types.h"

namespace reader {

constexpr int32_t kGreatestWidth = 31680, kWidthStep = 360;
constexpr int32_t kGreatestSpace = 7200, kSpaceStep = 180;
// Below zero a column's width is hundredths of a percent.
constexpr int32_t kLeastColumnWidth = -25000;

// `direction` is 1 or -1. No step jumps over 0, which is "automatic".
int32_t SteppedColumnWidth(int32_t width, int direction);
// To the next multiple of 5, from 0 to `most`.
int32_t SteppedFinely(int32_t twips, int direction, int32_t most);

// A line spacing is stored as whole lines in the low byte, and 256ths of a line in the next.
constexpr int32_t kOneLine = 256, kGreatestLineSpacing = 5 * kOneLine;
// From the stored form to 256ths, and back.
constexpr int32_t SwapLineSpacing(int32_t spacing) {
  return (spacing & 0xFF) << 8 | (spacing >> 8 & 0xFF);
}
// By a twentieth of a line.
int32_t SteppedLineSpacing(int32_t spacing, int direction);

// A picture's size as a percentage of its own.
class PictureScale {
 public:
  static constexpr int32_t kGreatestSide = INT16_MAX;

  explicit PictureScale(ZSIZE own);

  ZSIZE Own() const { return own_; }
  // A side of 0 is the own one.
  ZSIZE Shown(ZSIZE size) const;
  int32_t GreatestPercent() const;
  // That of the width.
  int32_t Percent(ZSIZE size) const;
  bool IsProportional(ZSIZE size) const;

  // These three keep both sides within what can be stored.
  ZSIZE AtPercent(int32_t percent) const;
  ZSIZE WithWidth(int32_t width) const;
  ZSIZE WithHeight(int32_t height) const;

 private:
  ZSIZE Scaled(int64_t numerator, int64_t denominator, int64_t rounding) const;

  ZSIZE own_;
};

}  // namespace reader
