#include "common/mul_div.h"

#include <gtest/gtest.h>

TEST(MulDiv, RoundsHalfAwayFromZeroWithoutOverflow) {
  const int32_t kCases[][4] = {{5, 1, 2, 3},   {-5, 1, 2, -3},
                               {5, 1, -2, -3}, {-5, 1, -2, 3},
                               {4, 1, 3, 1},   {INT32_MAX, 1440, 1440, INT32_MAX},
                               {1, 1, 0, -1},  {INT32_MIN, INT32_MIN, 1, -1}};
  for (const auto& [value, factor, divisor, result] : kCases)
    EXPECT_EQ(common::MulDiv(value, factor, divisor), result) << value << ' ' << factor << ' ' << divisor;
}
