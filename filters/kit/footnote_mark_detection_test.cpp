/*
 * Checks both functions against tables of sample texts, varying the superscript state and the
 * preceding character where they decide the result.
 */
#include "filters/kit/footnote_mark_detection.h"

#include <gtest/gtest.h>

namespace flt {
namespace {

TEST(NoteMark, MustBeSuperscriptOrFollowWord) {
  for (const char* mark : {"1", "123", "[4]", "*", "**", "\x86", "\xB2"}) {
    EXPECT_TRUE(IsNoteMark(mark, true, ' ')) << mark;
    EXPECT_TRUE(IsNoteMark(mark, false, 'd')) << mark;
    for (const char before : {'\0', ' ', '(', '.'}) EXPECT_FALSE(IsNoteMark(mark, false, before)) << mark;
  }
  // A digit before a sign still counts as a word, but a digit before a number could make both one
  // longer number.
  EXPECT_TRUE(IsNoteMark("*", false, '9'));
  EXPECT_FALSE(IsNoteMark("1", false, '9'));
  for (const char* letter : {"a", "(b)", "iv"}) {
    EXPECT_TRUE(IsNoteMark(letter, true, 'd')) << letter;
    EXPECT_FALSE(IsNoteMark(letter, false, 'd')) << letter;
  }
  for (const char* text : {"", "[]", "th", "1 ", "1a", "12345", ".", "*1", "see"})
    EXPECT_FALSE(IsNoteMark(text, true, 'd')) << text;
}

TEST(NoteMark, BeginsNote) {
  // In "2. Mose" the dot is skipped and a blank follows, yet the leading digit rules the mark out.
  constexpr std::pair<const char*, const char*> kCases[] = {
      {"1", "1"}, {"** See", "**"}, {"* See", "*"},  {"[3] See", "[3]"}, {"iv", "iv"}, {"1984", "1984"},
      {"", ""},   {"1 Kings", ""},  {"2. Mose", ""}, {"a man", ""},      {"[see", ""}};
  for (const auto& [text, mark] : kCases) EXPECT_EQ(GetLeadingNoteMark(text), mark) << text;
}

}  // namespace
}  // namespace flt
