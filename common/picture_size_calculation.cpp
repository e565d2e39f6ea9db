#include "common/picture_size_calculation.h"

#include <algorithm>

#include "common/mul_div.h"

namespace common {
namespace {

// The maximum width or height of a picture if it is calculated from the other side.
constexpr int64_t kMaxDerivedSide = 31680;
constexpr int64_t kMaxPictureMeasure = 1 << 24;

}  // namespace

int32_t ClampPictureMeasure(int64_t twips) {
  return static_cast<int32_t>(std::clamp<int64_t>(twips, 0, kMaxPictureMeasure));
}

PictureSize GetPictureSize(PictureSize requested, PictureSize natural) {
  requested = {ClampPictureMeasure(requested.width), ClampPictureMeasure(requested.height)};
  if (requested.width && requested.height) return requested;
  const int32_t width = natural.width < 1 ? kPlaceholderSize : ClampPictureMeasure(natural.width);
  const int32_t height = natural.height < 1 ? kPlaceholderSize : ClampPictureMeasure(natural.height);
  const auto scaled = [](int64_t side, int64_t by, int64_t per) {
    return static_cast<int32_t>(std::min((side * by + per / 2) / per, kMaxDerivedSide));
  };
  if (requested.width) return {requested.width, scaled(height, requested.width, width)};
  if (requested.height) return {scaled(width, requested.height, height), requested.height};
  return {width, height};
}

PictureSize GetPictureFrame(const tagTAVXPICTURE& format) {
  const auto measure = [](const tagTAVBORDER& border) {
    return ClampPictureMeasure(border.space) + ClampPictureMeasure(border.width);
  };
  return {measure(format.leftBorder) + measure(format.rightBorder),
          measure(format.topBorder) + measure(format.bottomBorder)};
}

int32_t GetMaxPictureWidth(const tagTAVPARA& format, int32_t width) {
  const int64_t left = std::max<int64_t>(int64_t{format.leftIndent} + std::max(format.firstIndent, 0), 0);
  return static_cast<int32_t>(
      std::clamp<int64_t>(width - left - format.rightIndent, kPlaceholderSize, INT32_MAX));
}

PictureSize FitPicture(PictureSize size, PictureSize space) {
  if (space.width > 0 && size.width > space.width)
    size = {space.width, std::max(MulDiv(size.height, space.width, size.width), 1)};
  if (space.height > 0 && size.height > space.height)
    size = {std::max(MulDiv(size.width, space.height, size.height), 1), space.height};
  return size;
}

}  // namespace common
