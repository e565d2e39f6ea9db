#include "reader/editing/formats/spin_box_steps.h"

#include <algorithm>

#include "common/mul_div.h"

namespace reader {

int32_t GetNextColumnWidth(int32_t width, int direction) {
  constexpr int32_t kPercentStep = 500;
  width = std::clamp(width, kMinColumnWidth, kMaxWidth);
  if (width > 0 || (width == 0 && direction > 0))
    return std::clamp(width + direction * kWidthStep, 0, kMaxWidth);
  return std::clamp(width + direction * kPercentStep, kMinColumnWidth, 0);
}

int32_t StepLengthBy5Twips(int32_t twips, int direction, int32_t max) {
  constexpr int32_t kStep = 5;
  return std::clamp((std::clamp(twips, 0, max) + 1) / kStep * kStep + direction * kStep, 0, max);
}

int32_t StepLineSpacing(int32_t spacing, int direction) {
  constexpr int32_t kHundredthsInAStep = 5;
  const int32_t hundredths = common::MulDiv(std::clamp(spacing, 0, kMaxLineSpacing), 100, kSingleLineSpacing);
  return std::clamp((hundredths + direction * kHundredthsInAStep) * kSingleLineSpacing / 100,
                    kSingleLineSpacing, kMaxLineSpacing);
}

}  // namespace reader
