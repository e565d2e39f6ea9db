#include "reader/editing/formats/measures.h"

#include <algorithm>
#include <cstdlib>

#include "common/mul_div.h"

namespace reader {

int32_t SteppedColumnWidth(int32_t width, int direction) {
  constexpr int32_t kPercentStep = 500;
  width = std::clamp(width, kLeastColumnWidth, kGreatestWidth);
  if (width > 0 || (width == 0 && direction > 0))
    return std::clamp(width + direction * kWidthStep, 0, kGreatestWidth);
  return std::clamp(width + direction * kPercentStep, kLeastColumnWidth, 0);
}

int32_t SteppedFinely(int32_t twips, int direction, int32_t most) {
  constexpr int32_t kStep = 5;
  return std::clamp((std::clamp(twips, 0, most) + 1) / kStep * kStep + direction * kStep, 0, most);
}

int32_t SteppedLineSpacing(int32_t spacing, int direction) {
  constexpr int32_t kHundredthsInAStep = 5;
  const int32_t hundredths = common::MulDiv(std::clamp(spacing, 0, kGreatestLineSpacing), 100, kOneLine);
  return std::clamp((hundredths + direction * kHundredthsInAStep) * kOneLine / 100, kOneLine,
                    kGreatestLineSpacing);
}

PictureScale::PictureScale(ZSIZE own) {
  constexpr int32_t kSideWithoutSize = 360;
  own_ = {own.width > 0 ? own.width : kSideWithoutSize, own.height > 0 ? own.height : kSideWithoutSize};
}

ZSIZE PictureScale::Shown(ZSIZE size) const {
  return {size.width ? size.width : own_.width, size.height ? size.height : own_.height};
}

int32_t PictureScale::GreatestPercent() const {
  return kGreatestSide * 100 / std::max(own_.width, own_.height);
}

int32_t PictureScale::Percent(ZSIZE size) const {
  return common::MulDiv(Shown(size).width, 100, own_.width);
}

bool PictureScale::IsProportional(ZSIZE size) const {
  return std::abs(Percent(size) - common::MulDiv(Shown(size).height, 100, own_.height)) <= 1;
}

ZSIZE PictureScale::AtPercent(int32_t percent) const {
  return Scaled(percent, 100, 0);
}

ZSIZE PictureScale::WithWidth(int32_t width) const {
  return Scaled(width, own_.width, own_.width / 2);
}

ZSIZE PictureScale::WithHeight(int32_t height) const {
  return Scaled(height, own_.height, own_.height / 2);
}

ZSIZE PictureScale::Scaled(int64_t numerator, int64_t denominator, int64_t rounding) const {
  const int32_t longer = std::max(own_.width, own_.height);
  if (longer * numerator > kGreatestSide * denominator) return Scaled(kGreatestSide, longer, 0);
  // A side that shrank to 0 would be the own one again.
  const auto scaled = [&](int32_t side) {
    return std::max(static_cast<int32_t>((side * numerator + rounding) / denominator), 1);
  };
  return numerator > 0 ? ZSIZE{scaled(own_.width), scaled(own_.height)} : ZSIZE{};
}

}  // namespace reader
