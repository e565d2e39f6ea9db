// For random tests, so that a failure can be repeated:
//
//   const uint32_t seed = platform::GetTestSeed();
//   SCOPED_TRACE(seed);
//   std::mt19937 random(seed);
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <random>

namespace platform {

// Returns the seed given by --gtest_random_seed, or a new one.
inline uint32_t GetTestSeed() {
  const int32_t given = GTEST_FLAG_GET(random_seed);
  return given != 0 ? static_cast<uint32_t>(given) : std::random_device()() & INT32_MAX;
}

}  // namespace platform
