/*
 * Compares the fast page checksum with fixed results and with the bytewise function, which serves
 * as the reference.
 */
#include "engine/storage/infobase_file/page_checksum.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace storage {
namespace {

TEST(ChecksumTest, MatchesKnownValues) {
  const std::vector<uint8_t> abc = {'a', 'b', 'c'}, zeros(4092);
  EXPECT_EQ(ComputePageChecksum({}, 0x1234), 0x1234);
  EXPECT_EQ(ComputePageChecksum(abc, 0), 0x4861);
  EXPECT_EQ(ComputePageChecksum(abc, 0xED21), 0xFBE0);
  EXPECT_EQ(ComputePageChecksum(zeros, 0), 0);
  EXPECT_EQ(ComputePageChecksum(zeros, 1), 0x5F4D);
}

TEST(ChecksumTest, MatchesBytewiseChecksum) {
  std::mt19937 random(7);
  // Up to 104 bytes, the fast function just calls the bytewise one. Longer data is folded, so
  // these lengths cover both paths and all remainders modulo 8.
  for (size_t length = 0; length < 400; ++length) {
    std::vector<uint8_t> data(length);
    for (uint8_t& byte : data) byte = static_cast<uint8_t>(random());
    const uint16_t seed = static_cast<uint16_t>(random());
    ASSERT_EQ(ComputePageChecksum(data, seed), ComputeChecksumBytewise(data, seed)) << length;
  }
}

}  // namespace
}  // namespace storage
