// Converts between the size of a picture and a percentage of its natural size.
#pragma once

#include <cstdint>

#include "platform/desk/types.h"

namespace reader {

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
