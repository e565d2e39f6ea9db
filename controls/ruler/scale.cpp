/*
 * Converts between twips and pixels in 64-bit integers, so that products can't overflow before
 * `ClampLength` limits the result.
 */
#include "controls/ruler/scale.h"

#include <cmath>

#include "platform/desk/desktop.h"

namespace controls::ruler {

int32_t Scale::PixelsPerInch() const {
  return ClampLength((int64_t{desk::kPixelsPerInch} * zoom + 50) / 100);
}

int32_t Scale::ToPixels(int32_t twips) const {
  const int64_t product = int64_t{twips} * PixelsPerInch();
  // Division truncates toward zero, so negative quotients are already rounded up and only a
  // positive remainder needs the extra pixel.
  return ClampLength(product / kInch + (product % kInch > 0));
}

int32_t Scale::ToTwips(int32_t pixels) const {
  const int64_t product = int64_t{pixels} * kInch;
  return ClampLength(product / PixelsPerInch() + (product % PixelsPerInch() > 0));
}

int32_t Scale::ToMaxTwips(int32_t pixels) const {
  const int64_t product = int64_t{pixels} * kInch;
  // At 115 pixels per inch, 8 pixels give 100 twips, which `ToPixels` turns back into 8.
  return ClampLength(product / PixelsPerInch() - (product % PixelsPerInch() < 0));
}

int32_t Scale::SnapToStep(int32_t pixels) const {
  const double step = double{kUnits[unit].interval} / kUnits[unit].snapSteps;
  return std::max(ClampLength(std::llround(step * std::trunc(ToTwips(pixels) / step + 0.5))), 0);
}

}  // namespace controls::ruler
