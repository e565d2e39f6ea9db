/*
 * Tests the sort keys, restored text and match pattern limits of the English and German language
 * modules. The tests call the modules' functions through `NL`, for keys and text by way of two
 * small helpers that size the buffers. One test compares keys with fixed bytes; another compares
 * keys of random texts with those that a simple second implementation builds from the module's own
 * sort table. The rest feed in damaged keys, or check that a word's key lies between the limits of
 * a pattern that it matches.
 */
#include <array>
#include <map>
#include <optional>
#include <random>
#include <vector>

#include "language/test_language_module.h"
#include "platform/test_seed.h"

namespace language {
namespace {

using Bytes = std::vector<uint8_t>;

// If `size` is too small, the key covers only the longest start of the text whose key fits.
Bytes MakeKey(const TestLanguageModule& module, std::string_view text, bool withCase, size_t size = 255) {
  Bytes key(size);
  uint32_t length = 0;
  NL(module, ConvertStringToSortKey)(text.data(), text.size(), withCase, key.data(), key.size(), &length);
  key.resize(length);
  return key;
}

std::string RestoreText(const TestLanguageModule& module, const Bytes& key, bool withCase,
                        size_t size = 300) {
  // A returned count above `size` would lengthen the string, so a test can notice it. Bytes that
  // are counted but not written stay 'x'.
  std::string text(size, 'x');
  text.resize(NL(module, ConvertSortKeyToString)(key.data(), key.size(), withCase, text.data(), size));
  return text;
}

// Creates keys in the simplest way, by reading one weight after another from the table. If the key doesn't
// fit, starts again with a shorter text.
class ReferenceKeys {
 public:
  explicit ReferenceKeys(const std::string& table) {
    std::array<int, 256> secondary{}, tertiary{};
    // Starts at 2 to skip the two case weights, and stops at the NUL of the entry without
    // characters.
    for (size_t at = 2; table[at] != 0;) {
      const std::string character = table.substr(at, table.find('\0', at) - at);
      at += character.size() + 1;
      const std::string weights = table.substr(at, table.find('\0', at) - at);
      at += weights.size() + 1;
      for (size_t i = 0; i < weights.size(); i += 3) {
        ++secondary[static_cast<uint8_t>(weights[i + 1])];
        ++tertiary[static_cast<uint8_t>(weights[i + 2])];
      }
      // Only the first character is the map's key, so this class suits tables whose entries have
      // one distinct character each.
      weights_[character[0]] = weights;
    }
    // In a tie `max_element` picks the smallest weight, as `Collation::FindWeightRanges` does.
    // Both must agree, or the optional sections would start and end differently.
    plainAccent_ = std::max_element(secondary.begin(), secondary.end()) - secondary.begin();
    plainCase_ = std::max_element(tertiary.begin(), tertiary.end()) - tertiary.begin();
  }

  Bytes MakeKey(std::string text, bool withCase, size_t size) const {
    // The loop ends at the latest with an empty text, whose empty key fits any size.
    for (;; text.pop_back())
      if (const Bytes key = MakeFullKey(text, withCase); key.size() <= size) return key;
  }

 private:
  Bytes MakeFullKey(const std::string& text, bool withCase) const {
    Bytes primary, secondary, tertiary, others;
    std::optional<size_t> accents, capitals;
    for (size_t i = 0; i < text.size(); ++i) {
      const auto found = weights_.find(text[i]);
      if (found == weights_.end()) {
        others.push_back(static_cast<uint8_t>(i + 1));
        others.push_back(static_cast<uint8_t>(text[i]));
        continue;
      }
      for (size_t w = 0; w < found->second.size(); w += 3) {
        primary.push_back(static_cast<uint8_t>(found->second[w]));
        secondary.push_back(static_cast<uint8_t>(found->second[w + 1]));
        tertiary.push_back(static_cast<uint8_t>(found->second[w + 2]));
        if (secondary.back() != plainAccent_ && !accents) accents = secondary.size() - 1;
        // `accents` is the index of the first accent, but `capitals` is a count that includes the
        // last capital.
        if (tertiary.back() != plainCase_) capitals = tertiary.size();
      }
    }
    Bytes key = primary;
    // For "r\xE9sume" `accents` is 1, so five of the six weights are copied, last one first: 9, 9,
    // 9, 9, 13.
    if (accents) key.insert(key.end(), secondary.rbegin(), secondary.rend() - *accents);
    if (withCase && capitals) key.insert(key.end(), tertiary.begin(), tertiary.begin() + *capitals);
    if (!others.empty()) key.push_back(1);
    key.insert(key.end(), others.begin(), others.end());
    return key;
  }

  std::map<char, std::string> weights_;
  long plainAccent_, plainCase_;
};

std::string RandomText(std::mt19937& random, size_t maxLength) {
  constexpr std::string_view kCommon = "aeiostuAEIOSTU\xE9\xE4\xC4\xDF\xE6\xDE 19-'";
  std::string text;
  for (size_t length = random() % (maxLength + 1); text.size() < length;)
    text += random() % 8 ? kCommon[random() % kCommon.size()] : static_cast<char>(1 + random() % 255);
  return text;
}

// The expected bytes are written out because `ReferenceKeys` reads the module's table and would
// follow a change to it unnoticed.
TEST(SortKeys, NeverChange) {
  const TestLanguageModule english("tavenu4"), german("tavdeu4");
  const struct {
    const TestLanguageModule& module;
    const char* text;
    bool withCase;
    Bytes key;
  } cases[] = {
      {english, "abc", true, {'a', 'b', 'c'}},
      {english, "ABC", false, {'a', 'b', 'c'}},
      {english, "ABC", true, {'a', 'b', 'c', 7, 7, 7}},
      {english, "Ab", true, {'a', 'b', 7}},
      {english, "aB", true, {'a', 'b', 3, 7}},
      {english, "resum\xE9", false, {'r', 'e', 's', 'u', 'm', 'e', 13}},
      {english, "r\xE9sume", false, {'r', 'e', 's', 'u', 'm', 'e', 9, 9, 9, 9, 13}},
      {english, "\xC6on", true, {'a', 'e', 'o', 'n', 9, 9, 11, 11, 7, 7}},
      {english, "isn't", false, {'i', 's', 'n', 't', 1, 4, '\''}},
      {english, "\xA0", false, {0x15}},
      {english, "", false, {}},
      {german, "Fu\xDF", true, {'f', 'u', 's', 's', 0x14, 0x14, 14}},
      {german, "\xE4", false, {'a', 0x1C}},
  };
  for (const auto& c : cases) EXPECT_EQ(MakeKey(c.module, c.text, c.withCase), c.key) << c.text;
  // The whole text needs 8 bytes and "a-b-" needs 7, so "a-b" with 5 is the longest that fits.
  EXPECT_EQ(MakeKey(english, "a-b-c", false, 6), (Bytes{'a', 'b', 1, 2, '-'}));
  EXPECT_EQ(MakeKey(english, std::string(10000, 'x'), false), Bytes(255, 'x'));
}

TEST(SortKeys, FollowTableAndCanBeConvertedBack) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  for (const char* name : {"tavenu4", "tavdeu4"}) {
    const TestLanguageModule module(name);
    const ReferenceKeys plain(module.FindTable("SORT_TABLE"));
    for (int round = 0; round < 20000; ++round) {
      const std::string text = RandomText(random, 20);
      const bool withCase = random() % 2;
      // A quarter of the rounds use 0 to 39 bytes, so that texts also have to be shortened.
      const size_t size = random() % 4 ? 255 : random() % 40;
      ASSERT_EQ(MakeKey(module, text, withCase, size), plain.MakeKey(text, withCase, size))
          << testing::PrintToString(text) << withCase << size;
      // Needs the case section and the full buffer, since capitals or the end of the text would
      // otherwise be lost.
      ASSERT_EQ(RestoreText(module, MakeKey(module, text, true), true), text);
    }
  }
}

TEST(SortKeys, DamagedKeysDoNotExceedTextBuffer) {
  const TestLanguageModule english("tavenu4");
  std::mt19937 random(1);
  for (int round = 0; round < 20000; ++round) {
    Bytes key(random() % 12);
    // Two thirds of the bytes are below 20, where the values of the later sections are found, such
    // as 1, 7 and 13.
    for (uint8_t& byte : key) byte = static_cast<uint8_t>(random() % 3 ? random() % 20 : random());
    EXPECT_LE(RestoreText(english, key, random() % 2, 8).size(), 7u);
  }
  // No letter has the primary weight 0xF0, so it is skipped and the letters around it are kept.
  EXPECT_EQ(RestoreText(english, {'a', 0xF0, 'b'}, false), "ab");
}

// The keys of all words that match a pattern must be between the two keys of the pattern.
TEST(MatchPatterns, KeysIncludeAllMatches) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  for (const char* name : {"tavenu4", "tavdeu4"}) {
    const TestLanguageModule module(name);
    for (int round = 0; round < 20000; ++round) {
      const std::string word = RandomText(random, 12);
      // These bytes are wildcards in a pattern and would end the literal prefix early.
      if (word.find_first_of("\x02\x03") != std::string::npos) continue;
      tagNLMATCHPATTERN pattern{};
      pattern.withCase = random() % 2;
      // The prefix may be empty, which gives an empty lower limit and the upper limit 0xFF, or the
      // whole word.
      const std::string prefix = word.substr(0, random() % (word.size() + 1));
      (prefix + "\x03").copy(pattern.pattern, sizeof(pattern.pattern) - 1);
      ASSERT_EQ(NL(module, CreateMatchPattern)(&pattern), 0);
      // Vectors compare byte by byte, and a key that is the beginning of another comes first.
      const Bytes low(pattern.lowKey, pattern.lowKey + pattern.lowKeyLength);
      const Bytes high(pattern.highKey, pattern.highKey + pattern.highKeyLength);
      const Bytes key = MakeKey(module, word, pattern.withCase);
      EXPECT_LE(low, key) << testing::PrintToString(word) << prefix.size();
      EXPECT_LE(key, high) << testing::PrintToString(word) << prefix.size();
    }
  }

  const TestLanguageModule english("tavenu4");
  tagNLMATCHPATTERN pattern{"AB\x02", 0, {}, 0, {}, 0};
  NL(english, CreateMatchPattern)(&pattern);
  EXPECT_STREQ(pattern.pattern, "ab\x02");
  // The upper limit is the key of "AB" with its last primary weight raised by one, from 'b' to
  // 'c'.
  EXPECT_EQ(Bytes(pattern.highKey, pattern.highKey + pattern.highKeyLength), (Bytes{'a', 'c'}));
}

}  // namespace
}  // namespace language
