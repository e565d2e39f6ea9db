#include "controls/ruler/scale.h"

#include <cmath>

#include "platform/desk/desktop.h"

namespace controls::ruler {

int32_t Scale::PixelsPerInch() const {
  return Bounded((int64_t{desk::kPixelsPerInch} * zoom + 50) / 100);
}

int32_t Scale::Pixels(int32_t twips) const {
  const int64_t product = int64_t{twips} * PixelsPerInch();
  return Bounded(product / kInch + (product % kInch > 0));
}

int32_t Scale::Twips(int32_t pixels) const {
  const int64_t product = int64_t{pixels} * kInch;
  return Bounded(product / PixelsPerInch() + (product % PixelsPerInch() > 0));
}

int32_t Scale::TwipsWithin(int32_t pixels) const {
  const int64_t product = int64_t{pixels} * kInch;
  return Bounded(product / PixelsPerInch() - (product % PixelsPerInch() < 0));
}

int32_t Scale::Snapped(int32_t pixels) const {
  const double step = double{kUnits[unit].interval} / kUnits[unit].snaps;
  return std::max(Bounded(std::llround(step * std::trunc(Twips(pixels) / step + 0.5))), 0);
}

}  // namespace controls::ruler
