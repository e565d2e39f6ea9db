/*
 * Checks the cipher and the digest against fixed results, then encrypts and decrypts a buffer in
 * place to check the chaining, the round trip and the refusal of incomplete blocks.
 */
#include "common/cryptography.h"

#include <gtest/gtest.h>

#include <numeric>

namespace common {
namespace {

std::string Hex(Bytes bytes) {
  std::string text;
  for (uint8_t byte : bytes) {
    text += "0123456789abcdef"[byte >> 4];
    text += "0123456789abcdef"[byte & 15];
  }
  return text;
}

TEST(Krypto, MatchesPublishedVectors) {
  const struct {
    std::vector<uint8_t> key, plain;
    const char* encrypted;
  } cases[] = {
      {{1, 2, 3, 4, 5}, std::vector<uint8_t>(8, 0xff), "97e0787837ed317f"},
      {std::vector<uint8_t>(16), std::vector<uint8_t>(8), "21a5dbee154b8f6d"},
  };
  for (const auto& c : cases) {
    uint8_t encrypted[8];
    // The initialization vector is all zeros, so its XOR changes nothing and the result is that of
    // the bare cipher.
    ASSERT_TRUE(KREng(c.key, {}).EncryptRC5(c.plain.data(), encrypted, 8));
    EXPECT_EQ(Hex(encrypted), c.encrypted);
  }
  MD5Digest digest;
  const uint8_t abc[] = {'a', 'b', 'c'};
  // The pieces "a" and "bc" must give the digest of "abc".
  ASSERT_TRUE(ComputeMD5({Bytes(abc, 1), Bytes(abc + 1, 2)}, &digest));
  EXPECT_EQ(Hex(digest), "900150983cd24fb0d6963f7d28e17f72");
}

TEST(Krypto, DecryptsPagesInPlace) {
  std::vector<uint8_t> plain(4088), page;
  // The values wrap after 255, so the text repeats every 256 bytes. The blocks at 2048 and 2304
  // are therefore equal before encryption, and only chaining makes them differ.
  std::iota(plain.begin(), plain.end(), 0);
  const uint8_t key[8] = {8, 7, 6, 5, 4, 3, 2, 1};
  const KREng cipher(key, {1, 2, 3});
  page = plain;
  ASSERT_TRUE(cipher.EncryptRC5(page.data(), page.data(), page.size()));
  EXPECT_FALSE(std::equal(page.begin() + 2048, page.begin() + 2056, page.begin() + 2304))
      << "blocks are chained";
  ASSERT_TRUE(cipher.DecryptRC5(page.data(), page.data(), page.size()));
  EXPECT_EQ(page, plain);
  EXPECT_FALSE(cipher.EncryptRC5(page.data(), page.data(), 12));
}

}  // namespace
}  // namespace common
