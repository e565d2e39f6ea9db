// Limits and steps for lengths, which are in twips (1/20 point), and calculations for the size of pictures.
#pragma once

#include <cstdint>

#include "platform/desk/types.h"

namespace reader {

constexpr int32_t kMaxWidth = 31680, kWidthStep = 360;
constexpr int32_t kMaxSpace = 7200, kSpaceStep = 180;
// Negative column widths are percentages, in hundredths of a percent.
constexpr int32_t kMinColumnWidth = -25000;

// Returns the next larger width (`direction` is 1) or the next smaller one (-1). A width of 0 means
// "automatic", and is never skipped.
int32_t GetNextColumnWidth(int32_t width, int direction);
// Returns the next multiple of 5 twips in this direction, from 0 to `max`.
int32_t StepLengthBy5Twips(int32_t twips, int direction, int32_t max);

// A stored line spacing contains the number of whole lines in the low byte, and the rest in the next byte, in
// 256ths of a line.
constexpr int32_t kSingleLineSpacing = 256, kMaxLineSpacing = 5 * kSingleLineSpacing;
// Converts a stored line spacing to 256ths of a line, or back.
constexpr int32_t ConvertStoredLineSpacing(int32_t spacing) {
  return (spacing & 0xFF) << 8 | (spacing >> 8 & 0xFF);
}
// Increases or decreases a line spacing, which is in 256ths of a line, by a twentieth of a line.
int32_t StepLineSpacing(int32_t spacing, int direction);

// Converts between the size of a picture and a percentage of its natural size.
class PictureScale {
 public:
  static constexpr int32_t kMaxSide = INT16_MAX;

  explicit PictureScale(ZSIZE naturalSize);

  ZSIZE GetNaturalSize() const { return naturalSize_; }
  // Returns the size at which the picture is displayed. If only the width or only the height is stored, the
  // other side follows from the natural proportions. If both are 0, the picture has its natural size.
  ZSIZE GetDisplayedSize(ZSIZE storedSize) const;
  int32_t GetMaxPercent() const;
  // Returns the width of the picture as a percentage of its natural width.
  int32_t GetWidthPercent(ZSIZE pictureSize) const;
  bool HasNaturalProportions(ZSIZE pictureSize) const;

  // These functions keep the proportions of the picture, and limit its size to what can be stored.
  ZSIZE GetSizeAtPercent(int32_t percent) const;
  ZSIZE GetSizeForWidth(int32_t width) const;
  ZSIZE GetSizeForHeight(int32_t height) const;

 private:
  ZSIZE ScaleNaturalSize(int64_t numerator, int64_t denominator, int64_t rounding) const;

  ZSIZE naturalSize_;
};

}  // namespace reader
