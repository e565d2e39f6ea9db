// Scaling whole numbers.
#pragma once

#include <cstdint>

namespace common {

// value * factor / divisor with 64 bits in between, rounded half away from zero. -1 when the divisor is 0 or
// the result does not fit.
constexpr int32_t MulDiv(int32_t value, int32_t factor, int32_t divisor) {
  if (divisor == 0) return -1;
  const int64_t product = int64_t{value} * factor;
  const int64_t half = (divisor < 0 ? -int64_t{divisor} : divisor) / 2;
  const int64_t result = (product < 0 ? product - half : product + half) / divisor;
  return result < INT32_MIN || result > INT32_MAX ? -1 : static_cast<int32_t>(result);
}

}  // namespace common
