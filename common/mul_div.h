#pragma once

#include <cstdint>

namespace common {

// Returns value * factor / divisor. The calculation uses 64 bits, and the result is rounded to the nearest
// integer (half away from zero). Returns -1 if the divisor is 0 or if the result doesn't fit into 32 bits.
constexpr int32_t MulDiv(int32_t value, int32_t factor, int32_t divisor) {
  if (divisor == 0) return -1;
  const int64_t product = int64_t{value} * factor;
  const int64_t half = (divisor < 0 ? -int64_t{divisor} : divisor) / 2;
  const int64_t result = (product < 0 ? product - half : product + half) / divisor;
  return result < INT32_MIN || result > INT32_MAX ? -1 : static_cast<int32_t>(result);
}

}  // namespace common
