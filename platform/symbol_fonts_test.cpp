/*
 * Checks the conversion of symbol fonts with single characters, and then the way to Unicode and
 * back for whole tables. The way back is judged by the resulting form, not by the font or number.
 */
#include "platform/symbol_fonts.h"

#include <gtest/gtest.h>

namespace platform {
namespace {

TEST(SymbolFaceTest, FontsHaveTheirOwnSymbols) {
  const auto convert = [](const char* face, uint8_t character) {
    return FindSymbolConverter(face)(character);
  };
  EXPECT_EQ(convert("wingdings", 'R'), U'☼');
  EXPECT_EQ(convert("Wingdings 2", 'R'), U'☑');
  EXPECT_EQ(convert("Wingdings 2", 0x99), U'○');
  EXPECT_EQ(convert("Wingdings 3", 'u'), U'▶');
  // Lies in no run, so it becomes a bullet.
  EXPECT_EQ(convert("Wingdings 3", 0xFC), U'•');
  EXPECT_EQ(convert("Monotype Sorts", '3'), U'✓');
  EXPECT_EQ(convert("ITC Zapf Dingbats", 0xD8), U'➘');
  EXPECT_FALSE(FindSymbolConverter("Arial"));
}

TEST(SymbolFaceTest, FindsEachCharacterAgain) {
  for (const char* face : {"Wingdings", "Wingdings 2", "Wingdings 3"}) {
    int known = 0;
    // An int, because a uint8_t would wrap to 0 after 255 and the loop would never end.
    for (int character = 0; character <= UINT8_MAX; ++character) {
      const char32_t code = FindSimilarCharacter(face, static_cast<uint8_t>(character));
      if (!code) continue;
      ++known;
      const std::optional<Wingding> found = FindWingding(code);
      ASSERT_TRUE(found) << face << ' ' << character;
      // Several characters share a form, so FindWingding may return another font or number than
      // the one at the start.
      EXPECT_EQ(FindSimilarCharacter(found->face, found->character), code) << face << ' ' << character;
    }
    // Keeps the test from passing with tables that are nearly empty.
    EXPECT_GT(known, 20) << face;
  }
}

TEST(SymbolFaceTest, FindsSimilarFormsOfCheckMarks) {
  for (const auto& [character, form] : {std::pair(U'☐', U'□'), {U'✔', U'✓'}, {U'✘', U'✗'}}) {
    const std::optional<Wingding> found = FindWingding(character);
    ASSERT_TRUE(found);
    EXPECT_EQ(FindSimilarCharacter(found->face, found->character), form);
  }
}

}  // namespace
}  // namespace platform
