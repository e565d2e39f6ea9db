/*
 * Scales between dialog units and canvas pixels and limits results to 16 bits. Positions also
 * shift by the origin, which leaves room for the handles and the caption, while lengths are only
 * scaled.
 */
#include "template_editor/editing/coordinate_converter.h"

#include <algorithm>

namespace template_editor {
namespace {

constexpr int kUnitsAcross = 4, kUnitsDown = 8;

// Adds half the divisor before the division truncates, with everything doubled so that odd
// divisors work too. 3 * 6 / 4 = 4.5 becomes (36 + 4) / 8 = 5, and -3 gives -5.
int Scale(int64_t value, int times, int divisor) {
  return static_cast<int>((2 * value * times + (value < 0 ? -divisor : divisor)) / (2 * divisor));
}

int Even(int pixels) {
  return pixels + pixels % 2;
}

}  // namespace

int16_t ClampPosition(int units) {
  return static_cast<int16_t>(std::clamp(units, INT16_MIN, INT16_MAX));
}

int16_t ClampLength(int units) {
  return ClampPosition(std::max(units, 1));
}

UnitRect UnitRect::Moved(UnitSize offset) const {
  // The sum is an `int`, so it stops at the limit instead of wrapping around: 32767 + 4 stays
  // 32767.
  return {ClampPosition(x + offset.cx), ClampPosition(y + offset.cy), cx, cy};
}

CoordinateConverter::CoordinateConverter(ZSIZE baseUnits, int captionHeight)
    : base_(baseUnits), origin_{Even(kHandleSize), Even(captionHeight + kHandleSize)} {}

int CoordinateConverter::ToPixelsX(int units) const {
  return Scale(units, base_.width, kUnitsAcross);
}

int CoordinateConverter::ToPixelsY(int units) const {
  return Scale(units, base_.height, kUnitsDown);
}

int CoordinateConverter::ToUnitsX(int pixels) const {
  return Scale(pixels, kUnitsAcross, base_.width);
}

int CoordinateConverter::ToUnitsY(int pixels) const {
  return Scale(pixels, kUnitsDown, base_.height);
}

ZRECT CoordinateConverter::ToPixels(const UnitRect& rect) const {
  return ZRECT::FromPositionAndSize(origin_ + ZPOINT{ToPixelsX(rect.x), ToPixelsY(rect.y)},
                                    {ToPixelsX(rect.cx), ToPixelsY(rect.cy)});
}

// With 1.5 pixels per unit and an origin of 6, x = 1 and cx = 10 cover 8 to 23. Dragging the left
// edge to 12 gives x = 4 and cx = 1 + 10 - 4 = 7.
UnitRect CoordinateConverter::ToUnits(const UnitRect& oldRect, const ZRECT& pixels) const {
  const ZRECT old = ToPixels(oldRect);
  UnitRect now = oldRect;
  if (pixels.left != old.left) now.x = ClampPosition(ToUnitsX(pixels.left - origin_.x));
  if (pixels.top != old.top) now.y = ClampPosition(ToUnitsY(pixels.top - origin_.y));
  // If the right or bottom edge hasn't moved, calculate the size from its old position. Rounding the position
  // and the size separately could move the edge.
  if (pixels.Width() != old.Width())
    now.cx =
        ClampLength(pixels.right == old.right ? oldRect.x + oldRect.cx - now.x : ToUnitsX(pixels.Width()));
  if (pixels.Height() != old.Height())
    now.cy =
        ClampLength(pixels.bottom == old.bottom ? oldRect.y + oldRect.cy - now.y : ToUnitsY(pixels.Height()));
  return now;
}

}  // namespace template_editor
