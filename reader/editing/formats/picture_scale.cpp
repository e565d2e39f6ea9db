#include "reader/editing/formats/picture_scale.h"

#include <algorithm>
#include <cstdlib>

#include "common/mul_div.h"
#include "common/picture_size_calculation.h"

namespace reader {

PictureScale::PictureScale(ZSIZE naturalSize) {
  constexpr int32_t kSideWithoutSize = 360;
  naturalSize_ = {naturalSize.width > 0 ? naturalSize.width : kSideWithoutSize,
                  naturalSize.height > 0 ? naturalSize.height : kSideWithoutSize};
}

ZSIZE PictureScale::GetDisplayedSize(ZSIZE storedSize) const {
  const common::PictureSize size = common::GetPictureSize({storedSize.width, storedSize.height},
                                                          {naturalSize_.width, naturalSize_.height});
  return {size.width, size.height};
}

int32_t PictureScale::GetMaxPercent() const {
  return kMaxSide * 100 / std::max(naturalSize_.width, naturalSize_.height);
}

int32_t PictureScale::GetWidthPercent(ZSIZE pictureSize) const {
  return common::MulDiv(GetDisplayedSize(pictureSize).width, 100, naturalSize_.width);
}

bool PictureScale::HasNaturalProportions(ZSIZE pictureSize) const {
  return std::abs(GetWidthPercent(pictureSize) -
                  common::MulDiv(GetDisplayedSize(pictureSize).height, 100, naturalSize_.height)) <= 1;
}

ZSIZE PictureScale::GetSizeAtPercent(int32_t percent) const {
  return ScaleNaturalSize(percent, 100, 0);
}

ZSIZE PictureScale::GetSizeForWidth(int32_t width) const {
  return ScaleNaturalSize(width, naturalSize_.width, naturalSize_.width / 2);
}

ZSIZE PictureScale::GetSizeForHeight(int32_t height) const {
  return ScaleNaturalSize(height, naturalSize_.height, naturalSize_.height / 2);
}

ZSIZE PictureScale::ScaleNaturalSize(int64_t numerator, int64_t denominator, int64_t rounding) const {
  const int32_t longer = std::max(naturalSize_.width, naturalSize_.height);
  if (longer * numerator > kMaxSide * denominator) return ScaleNaturalSize(kMaxSide, longer, 0);
  // The sides must not become 0, because this would mean the natural size.
  const auto scaled = [&](int32_t side) {
    return std::max(static_cast<int32_t>((side * numerator + rounding) / denominator), 1);
  };
  return numerator > 0 ? ZSIZE{scaled(naturalSize_.width), scaled(naturalSize_.height)} : ZSIZE{};
}

}  // namespace reader
