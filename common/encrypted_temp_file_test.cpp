/*
 * Performs random writes, size changes and reads on an encrypted file and on a plain string, and
 * expects both to agree after each step. At the end it reads the stored bytes around the class, to
 * check that no written text is visible in them.
 */
#include "common/encrypted_temp_file.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>

namespace common {
namespace {

// Linux marks the link of an open file without a name with " (deleted)". Opening that link gives
// the raw content. Returns the first such file, so the test must not hold another one open.
std::string ReadRaw() {
  for (const auto& open : std::filesystem::directory_iterator("/proc/self/fd")) {
    std::error_code error;
    if (!read_symlink(open, error).string().ends_with(" (deleted)")) continue;
    std::ifstream file(open.path(), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  return {};
}

TEST(EncryptedTempFileTest, ReturnsWrittenDataAndStoresNoPlainText) {
  for (uint32_t seed = 1; seed <= 8; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    EncryptedTempFile file;
    ASSERT_EQ(file.Create("Secret?????.tmp"), 0);
    std::string plain;
    const auto randomSize = [&](size_t max) {
      // About a third of the sizes are multiples of 4,096, including 0, so that the paths for
      // whole units and the borders between units are tested often.
      return random() % 3 == 0 ? random() % (max / 4096 + 1) * 4096 : random() % max;
    };
    for (int i = 0; i < 200; ++i) {
      if (random() % 8 == 0) {
        plain.resize(randomSize(300000));
        ASSERT_TRUE(file.SetSize(plain.size()));
      } else {
        const size_t offset = randomSize(200000);
        const std::string text(1 + randomSize(100000), static_cast<char>('a' + i % 26));
        // `resize` fills a gap before `offset` with zeros, which is also what the file must return
        // there.
        if (plain.size() < offset + text.size()) plain.resize(offset + text.size());
        plain.replace(offset, text.size(), text);
        ASSERT_TRUE(file.WriteAt(offset, text.data(), text.size()));
      }
      ASSERT_EQ(file.GetSize(), plain.size());
      const size_t offset = randomSize(300000);
      std::string read(randomSize(100000), 0);
      const std::string expected = offset < plain.size() ? plain.substr(offset, read.size()) : "";
      read.resize(file.ReadAt(offset, read.data(), read.size()));
      // Comparing inside `ASSERT_TRUE` avoids printing up to 100,000 characters on failure.
      ASSERT_TRUE(read == expected);
    }
    std::string all(plain.size(), 0);
    ASSERT_EQ(file.ReadAt(0, all.data(), all.size()), all.size());
    ASSERT_TRUE(all == plain);
    const std::string raw = ReadRaw();
    EXPECT_GE(raw.size(), plain.size());
    // Each write repeats one letter, so eight equal letters in a row would reveal unencrypted
    // text.
    for (char c = 'a'; c <= 'z'; ++c) EXPECT_EQ(raw.find(std::string(8, c)), std::string::npos);
  }
}

}  // namespace
}  // namespace common
