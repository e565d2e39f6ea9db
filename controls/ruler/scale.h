// The scale of the ruler: its unit, and conversions between twips (1/1440 inch) and pixels. Positions are
// relative to the zero point of the scale.
#pragma once

#include <algorithm>
#include <cstdint>

namespace controls::ruler {

// Limits a length so that the sum of several lengths fits into 32 bits. This is applied to all lengths in
// formats and to all results of calculations.
constexpr int32_t ClampLength(int64_t length) {
  constexpr int64_t kMaxLength = 1 << 24;
  return static_cast<int32_t>(std::clamp(length, -kMaxLength, kMaxLength));
}

// Like std::clamp, but the lower limit may be greater than the upper one. In this case, the lower limit is
// returned.
constexpr int32_t ClampToLimits(int32_t value, int32_t lowerLimit, int32_t upperLimit) {
  return std::max(lowerLimit, std::min(value, upperLimit));
}

struct Unit {
  float interval;  // twips from one label to the next
  int32_t labelStep;
  int32_t ticks;  // in each interval
  int32_t snapSteps;
};

// In the order of uikit::LengthUnit
inline constexpr Unit kUnits[] = {{1440, 1, 8, 16},       {566.92914f, 1, 5, 10}, {1440, 72, 8, 16},
                                  {1440, 1440, 8, 16},    {1440, 6, 6, 12},       {1278.8633f, 5, 5, 10},
                                  {1278.9957f, 60, 5, 10}};

struct Scale {
  static constexpr int32_t kInch = 1440;

  int32_t PixelsPerInch() const;
  // Both functions round up.
  int32_t ToPixels(int32_t twips) const;
  int32_t ToTwips(int32_t pixels) const;
  // Returns the greatest length that `ToPixels` converts to this number of pixels. If the position of a
  // dragged mark is stored as this length, the mark is later shown at exactly the same pixel.
  int32_t ToMaxTwips(int32_t pixels) const;
  // Returns the position of the closest step of the scale, in twips. Positions to the left of the zero point
  // become 0.
  int32_t SnapToStep(int32_t pixels) const;

  int32_t zoom = 120;
  int32_t unit = 0;
};

}  // namespace controls::ruler
