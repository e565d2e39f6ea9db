// The limits and steps of lengths, in twips, and the arithmetic of a picture's size.
#pragma once

#include <cstdint>

#include "platform/desk/types.h"

namespace reader {

constexpr int32_t kMaxWidth = 31680, kWidthStep = 360;
constexpr int32_t kMaxSpace = 7200, kSpaceStep = 180;
// Below zero a column's width is hundredths of a percent.
constexpr int32_t kMinColumnWidth = -25000;

// `direction` is 1 or -1. No step jumps over 0, which is "automatic".
int32_t StepColumnWidth(int32_t width, int direction);
// To the next multiple of 5, from 0 to `most`.
int32_t StepLengthFinely(int32_t twips, int direction, int32_t max);

// A line spacing is stored as whole lines in the low byte, and 256ths of a line in the next.
constexpr int32_t kSingleLineSpacing = 256, kMaxLineSpacing = 5 * kSingleLineSpacing;
// From the stored form to 256ths, and back.
constexpr int32_t SwapLineSpacing(int32_t spacing) {
  return (spacing & 0xFF) << 8 | (spacing >> 8 & 0xFF);
}
// By a twentieth of a line.
int32_t StepLineSpacing(int32_t spacing, int direction);

// A picture's size as a percentage of its own.
class PictureScale {
 public:
  static constexpr int32_t kMaxSide = INT16_MAX;

  explicit PictureScale(ZSIZE naturalSize);

  ZSIZE NaturalSize() const { return naturalSize_; }
  // A side of 0 is the own one.
  ZSIZE GetShownSize(ZSIZE size) const;
  int32_t GetMaxPercent() const;
  // That of the width.
  int32_t GetPercent(ZSIZE size) const;
  bool IsProportional(ZSIZE size) const;

  // These three keep both sides within what can be stored.
  ZSIZE SizeAtPercent(int32_t percent) const;
  ZSIZE SizeForWidth(int32_t width) const;
  ZSIZE SizeForHeight(int32_t height) const;

 private:
  ZSIZE ScaleNaturalSize(int64_t numerator, int64_t denominator, int64_t rounding) const;

  ZSIZE naturalSize_;
};

}  // namespace reader
