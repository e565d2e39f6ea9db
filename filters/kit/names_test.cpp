#include "filters/kit/names.h"

#include <gtest/gtest.h>

namespace flt {
namespace {

TEST(NamesTest, NamesThatLoseLettersStayApart) {
  EXPECT_EQ(MakeName(U" Überschrift\n1 "),
            "\xDC"
            "berschrift 1");
  EXPECT_EQ(MakeName(U"Глава"), "????? 3afa");
  EXPECT_EQ(MakeName(U"Глава "), MakeName(U"Глава"));
  EXPECT_NE(MakeName(U"Глаза"), MakeName(U"Глава"));

  const std::u32string long1(200, U'Ж'), long2 = long1 + U'З';
  EXPECT_EQ(MakeName(long1).size(), 127u);
  EXPECT_NE(MakeName(long1), MakeName(long2));
  EXPECT_EQ(MakeName(std::u32string(200, 'a')), std::string(127, 'a'));
}

TEST(NamesTest, AnObjectHasTheSameNameInEveryEdition) {
  EXPECT_EQ(NameByContent("_", "a"), "_0cc175b9-c0f1-b6a8-31c3-99e269772661");
}

TEST(NamesTest, HeadingsHaveTheirLevelInTheirName) {
  for (const char* name : {"heading 3", "HEADING 3", "Heading 3,h3,Chapter", "heading 3;"})
    EXPECT_EQ(HeadingOf(name), 3) << name;
  for (const char* name : {"", "heading", "heading 0", "heading 10", "heading x", "Heading 3 Char"})
    EXPECT_EQ(HeadingOf(name), 0) << name;
}

}  // namespace
}  // namespace flt
