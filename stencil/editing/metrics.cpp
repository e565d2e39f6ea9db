/*
 * Converts between stored dialog units and canvas pixels. Every conversion goes through Scale,
 * which rounds, so a trip there and back needn't return the same number; ToUnits therefore
 * compares pixels with those of the old rectangle and converts only what differs. Positions and
 * lengths to be stored are clamped to 16 bits.
 */
#include "stencil/editing/metrics.h"

#include <algorithm>

namespace stencil {
namespace {

constexpr int kUnitsAcross = 4, kUnitsDown = 8;

// Adding the divisor to the doubled product, with the sign of `value`, makes truncation round
// halves away from zero: 2 units at 7 pixels per 4 give (28 + 4) / 8 = 4, and -2 give -4.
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

UnitRect UnitRect::Moved(UnitSize offset) const {
  return {ToPosition(x + offset.cx), ToPosition(y + offset.cy), cx, cy};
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

ZRECT Metrics::ToPixels(const UnitRect& rect) const {
  return ZRECT::FromPositionAndSize(origin_ + ZPOINT{PixelsX(rect.x), PixelsY(rect.y)},
                                    {PixelsX(rect.cx), PixelsY(rect.cy)});
}

UnitRect Metrics::ToUnits(const UnitRect& oldRect, const ZRECT& pixels) const {
  const ZRECT old = ToPixels(oldRect);
  UnitRect now = oldRect;
  if (pixels.left != old.left) now.x = ToPosition(UnitsX(pixels.left - origin_.x));
  if (pixels.top != old.top) now.y = ToPosition(UnitsY(pixels.top - origin_.y));
  // If the right or bottom edge hasn't moved, calculate the size from its old position. Rounding the position
  // and the size separately could move the edge.
  if (pixels.Width() != old.Width())
    now.cx = ToLength(pixels.right == old.right ? oldRect.x + oldRect.cx - now.x : UnitsX(pixels.Width()));
  // The top must be converted before this: with y 10 and cy 20, a top moved to 13 gives 10 + 20 -
  // 13 = 17, and the bottom stays at 30.
  if (pixels.Height() != old.Height())
    now.cy = ToLength(pixels.bottom == old.bottom ? oldRect.y + oldRect.cy - now.y : UnitsY(pixels.Height()));
  return now;
}

}  // namespace stencil
