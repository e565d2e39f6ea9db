/*
 * Pins the compressed bytes at the limits between encodings, then sends random IDs through both
 * functions and cuts their bytes short.
 */
#include "common/unique_id_compression.h"

#include <gmock/gmock.h>

#include <random>

namespace common {
namespace {

std::vector<uint8_t> Compress(const STAVID& id) {
  uint8_t bytes[kMaxCompressedId];
  return {bytes, Srv_CompressID(bytes, id)};
}

TEST(CompressedId, UsesStoredFormat) {
  const struct {
    STAVID id;
    std::vector<uint8_t> bytes;
  } cases[] = {
      {{0, 0, 0, 0}, {0x00}},
      {{1, 0, 0, 0}, {0x02, 0x01}},
      {{128, 0, 0, 0}, {0x02, 0x80, 0x00}},
      {{16511, 0, 0, 0}, {0x02, 0xFF, 0x7F}},
      {{16512, 0, 0, 0}, {0x02, 0x80, 0x80, 0x00}},
      {{0x20407F, 0, 0, 0}, {0x02, 0xFF, 0xFF, 0x7F}},
      {{0x204080, 0, 0, 0}, {0x01, 0x80, 0x40, 0x20, 0x00}},
      {{0, 0, 0, 5}, {0x80, 0x05}},
  };
  for (const auto& [id, bytes] : cases) EXPECT_EQ(Compress(id), bytes) << id.serial;
}

TEST(CompressedId, SurvivesRoundTripAndRejectsTruncatedData) {
  std::mt19937 random(7);
  for (int i = 0; i < 20000; ++i) {
    // The shift varies the size of the words, so zeros, short numbers and full words all occur. `%
    // 32` turns a shift of 32, which is undefined, into 0.
    const auto word = [&] { return static_cast<uint32_t>(random()) >> random() % 33 % 32; };
    const STAVID id{word(), word(), word(), word()};
    const std::vector<uint8_t> bytes = Compress(id);
    STAVID read;
    Bytes in(bytes);
    ASSERT_TRUE(Srv_DecompressID(in, read));
    ASSERT_EQ(read, id);
    ASSERT_TRUE(in.empty());
    in = Bytes(bytes).first(random() % bytes.size());
    // The prefix is at least one byte short and may be empty. `read` still holds the previous ID,
    // so the next check proves that it is cleared.
    ASSERT_FALSE(Srv_DecompressID(in, read));
    ASSERT_TRUE(IsNone(read) && in.empty());
  }
}

}  // namespace
}  // namespace common
