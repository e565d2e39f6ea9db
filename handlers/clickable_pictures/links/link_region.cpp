#include "handlers/clickable_pictures/links/link_region.h"

#include <cmath>
#include <utility>

namespace handlers::hgx {
namespace {

// Limits the value so that the difference between two results also fits in 32 bits.
int32_t Limited(int64_t value) {
  constexpr int64_t kFarthest = 1 << 29;
  return static_cast<int32_t>(std::clamp(value, -kFarthest, kFarthest));
}

int32_t ToPixel(int32_t relative, int32_t pixels) {
  return Limited(int64_t{relative} * pixels / kRelativeSpan + 1);
}

// Rounds away from zero, because `ToPixel` rounds toward zero.
int32_t FromPixel(int32_t pixel, int32_t pixels) {
  const int64_t distance = (std::abs(int64_t{pixel} - 1) * kRelativeSpan + pixels - 1) / pixels;
  const auto fitted = static_cast<int32_t>(std::min<int64_t>(distance, kMaxCoordinate));
  return pixel < 1 ? -fitted : fitted;
}

// Reports whether the point is in a box with rounded corners. For an ellipse, the radii are so large that the
// corners fill the entire box.
bool IsInRoundedBox(ZPOINT point, const ZRECT& box, double xRadius, double yRadius) {
  const auto intoCorner = [](int32_t pixel, int32_t from, int32_t to, double radius) {
    radius = std::min(radius, (to - from) / 2.0);
    const double middle = pixel + 0.5;
    return std::max({from + radius - middle, middle - (to - radius), 0.0}) / radius;
  };
  return std::hypot(intoCorner(point.x, box.left, box.right, xRadius),
                    intoCorner(point.y, box.top, box.bottom, yRadius)) <= 1;
}

// Reports whether the winding number of the polygon around this point is not 0. To calculate it, only the
// edges to the right of the point are needed.
bool IsInPolygon(ZPOINT point, const std::vector<ZPOINT>& corners) {
  int32_t winding = 0;
  ZPOINT from = corners.back();
  for (const ZPOINT to : corners) {
    const int64_t side =
        int64_t{to.x - from.x} * (point.y - from.y) - int64_t{to.y - from.y} * (point.x - from.x);
    if (from.y <= point.y && point.y < to.y && side > 0) ++winding;
    if (to.y <= point.y && point.y < from.y && side < 0) --winding;
    from = to;
  }
  return winding != 0;
}

}  // namespace

ZSIZE SizeToPixels(TwipSize size) {
  return {Limited(ToPixels(size.width)), Limited(ToPixels(size.height))};
}

void MakeLinkRelative(TwipSize naturalSize, Link* link) {
  const uint8_t unit = std::exchange(link->unit, HGX_RELATIVE);
  if (unit != HGX_PIXELS && unit != HGX_TWIPS) return;
  const auto relative = [&](int64_t value, int64_t twips) {
    return Limited(value * kRelativeSpan /
                   (unit == HGX_PIXELS ? ToPixels(twips) : std::max<int64_t>(twips, 1)));
  };
  for (ZPOINT& point : link->points)
    point = {relative(point.x, naturalSize.width), relative(point.y, naturalSize.height)};
}

ZPOINT ToRelativePoint(ZPOINT pixel, ZSIZE pictureSize) {
  return {FromPixel(pixel.x, pictureSize.width), FromPixel(pixel.y, pictureSize.height)};
}

LinkRegion::LinkRegion(const Link& link, ZSIZE picture) : shape_(link.shape), bounds_{-1, -1, -1, -1} {
  for (const ZPOINT point : link.points)
    points_.push_back({ToPixel(point.x, picture.width), ToPixel(point.y, picture.height)});
  if (points_.empty()) return;
  const auto [left, right] = std::ranges::minmax(points_, {}, &ZPOINT::x);
  const auto [top, bottom] = std::ranges::minmax(points_, {}, &ZPOINT::y);
  bounds_ = {left.x, top.y, right.x, bottom.y};
}

bool LinkRegion::Contains(ZPOINT point) const {
  if (!bounds_.Contains(point)) return false;
  if (shape_ == HGX_ROUNDED_RECTANGLE) return IsInRoundedBox(point, bounds_, kCornerRadius, kCornerRadius);
  if (shape_ == HGX_ELLIPSE) return IsInRoundedBox(point, bounds_, bounds_.Width(), bounds_.Height());
  return shape_ != HGX_POLYGON || IsInPolygon(point, points_);
}

}  // namespace handlers::hgx
