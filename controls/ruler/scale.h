// The ruler's scale: its unit, and the way from twips to pixels and back. Places count from the scale's zero.
#pragma once

#include <algorithm>
#include <cstdint>

namespace controls::ruler {

// Lengths of formats are cut to this, and so are all that come of them, so that sums stay within 32 bits.
constexpr int32_t ClampLength(int64_t length) {
  constexpr int64_t kFarthest = 1 << 24;
  return static_cast<int32_t>(std::clamp(length, -kFarthest, kFarthest));
}

// As std::clamp, but the limits may cross; the lower one then holds.
constexpr int32_t ClampToLimits(int32_t value, int32_t lowerLimit, int32_t upperLimit) {
  return std::max(lowerLimit, std::min(value, upperLimit));
}

struct Unit {
  float interval;  // twips from one label to the next
  int32_t labelStep;
  int32_t ticks;  // in an interval
  int32_t snapSteps;
};

// In the order of uikit::LengthUnit.
inline constexpr Unit kUnits[] = {{1440, 1, 8, 16},       {566.92914f, 1, 5, 10}, {1440, 72, 8, 16},
                                  {1440, 1440, 8, 16},    {1440, 6, 6, 12},       {1278.8633f, 5, 5, 10},
                                  {1278.9957f, 60, 5, 10}};

struct Scale {
  static constexpr int32_t kInch = 1440;

  int32_t PixelsPerInch() const;
  // Both round up.
  int32_t ToPixels(int32_t twips) const;
  int32_t ToTwips(int32_t pixels) const;
  // The longest length that takes just so many pixels: what is stored so is shown as it was dragged.
  int32_t ToMaxTwips(int32_t pixels) const;
  // The nearest step of the unit, in twips; 0 for all that lies before the zero.
  int32_t SnapToStep(int32_t pixels) const;

  int32_t zoom = 120;
  int32_t unit = 0;
};

}  // namespace controls::ruler
