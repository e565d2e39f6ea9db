#include "stencil/editing/metrics.h"

#include <algorithm>

namespace stencil {
namespace {

constexpr int kUnitsAcross = 4, kUnitsDown = 8;

int Scale(int64_t value, int times, int divisor) {
  return static_cast<int>((2 * value * times + (value < 0 ? -divisor : divisor)) / (2 * divisor));
}

int Even(int pixels) {
  return pixels + pixels % 2;
}

}  // namespace

int16_t ToPosition(int units) {
  return static_cast<int16_t>(std::clamp(units, INT16_MIN, INT16_MAX));
}

int16_t ToLength(int units) {
  return ToPosition(std::max(units, 1));
}

UnitRect UnitRect::Moved(UnitSize by) const {
  return {ToPosition(x + by.cx), ToPosition(y + by.cy), cx, cy};
}

Metrics::Metrics(ZSIZE baseUnits, int captionHeight)
    : base_(baseUnits), origin_{Even(kHandleSize), Even(captionHeight + kHandleSize)} {}

int Metrics::PixelsX(int units) const {
  return Scale(units, base_.width, kUnitsAcross);
}

int Metrics::PixelsY(int units) const {
  return Scale(units, base_.height, kUnitsDown);
}

int Metrics::UnitsX(int pixels) const {
  return Scale(pixels, kUnitsAcross, base_.width);
}

int Metrics::UnitsY(int pixels) const {
  return Scale(pixels, kUnitsDown, base_.height);
}

ZRECT Metrics::ToPixels(const UnitRect& place) const {
  return ZRECT::At(origin_ + ZPOINT{PixelsX(place.x), PixelsY(place.y)},
                   {PixelsX(place.cx), PixelsY(place.cy)});
}

UnitRect Metrics::Changed(const UnitRect& place, const ZRECT& wanted) const {
  const ZRECT old = ToPixels(place);
  UnitRect now = place;
  if (wanted.left != old.left) now.x = ToPosition(UnitsX(wanted.left - origin_.x));
  if (wanted.top != old.top) now.y = ToPosition(UnitsY(wanted.top - origin_.y));
  // A far edge that has not moved must not do so by two roundings.
  if (wanted.Width() != old.Width())
    now.cx = ToLength(wanted.right == old.right ? place.x + place.cx - now.x : UnitsX(wanted.Width()));
  if (wanted.Height() != old.Height())
    now.cy = ToLength(wanted.bottom == old.bottom ? place.y + place.cy - now.y : UnitsY(wanted.Height()));
  return now;
}

}  // namespace stencil
