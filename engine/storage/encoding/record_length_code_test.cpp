/*
 * Pins down exact codes and decoded values, then sweeps the 32-bit range to check that codes never
 * decrease and stay within 1 of eight times the base-2 logarithm.
 */
#include "engine/storage/encoding/record_length_code.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace storage {
namespace {

TEST(LengthCodeTest, ReturnsKnownValues) {
  const std::pair<uint32_t, uint8_t> codes[] = {{0, 0},    {1, 0},     {2, 8},       {3, 12},
                                                {100, 53}, {1000, 80}, {65535, 128}, {65536, 128}};
  for (auto [value, code] : codes) EXPECT_EQ(Log2_53(value), code) << value;
  const std::pair<uint8_t, uint32_t> values[] = {{0, 1}, {12, 3}, {53, 99}, {80, 1024}, {128, 65536}};
  for (auto [code, value] : values) EXPECT_EQ(TwoToLog2_53(code), value) << int{code};
}

TEST(LengthCodeTest, IncreasesAndStaysCloseToLogarithm) {
  uint8_t last = 0;
  // Steps grow with the value to keep the sweep short. The counter has 64 bits because a 32-bit
  // one could never exceed the limit and end the loop.
  for (uint64_t value = 1; value <= 0xFFFFFFFF; value += 1 + value / 1000) {
    const uint8_t code = Log2_53(static_cast<uint32_t>(value));
    ASSERT_GE(code, last) << value;
    ASSERT_NEAR(code, std::min(255.0, 8 * std::log2(static_cast<double>(value))), 1) << value;
    last = code;
  }
  EXPECT_EQ(Log2_53(0xFFFFFFFF), 255);
}

}  // namespace
}  // namespace storage
