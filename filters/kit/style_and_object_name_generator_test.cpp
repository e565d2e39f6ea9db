/*
 * Pins down exact names and checksums, since names stored in infobases must come out the same
 * again, and tries style names that almost match.
 */
#include "filters/kit/style_and_object_name_generator.h"

#include <gtest/gtest.h>

namespace flt {
namespace {

TEST(NamesTest, AddsChecksumIfLettersAreLost) {
  EXPECT_EQ(MakeValidName(U" Überschrift\n1 "),
            "\xDC"
            "berschrift 1");
  EXPECT_EQ(MakeValidName(U"Глава"), "????? 3afa");
  EXPECT_EQ(MakeValidName(U"Глава "), MakeValidName(U"Глава"));
  // Both become five question marks, so only the checksum tells them apart.
  EXPECT_NE(MakeValidName(U"Глаза"), MakeValidName(U"Глава"));

  const std::u32string long1(200, U'Ж'), long2 = long1 + U'З';
  // The texts differ only after the cut: each gives 122 question marks, and the checksum covers
  // all of the original.
  EXPECT_EQ(MakeValidName(long1).size(), 127u);
  EXPECT_NE(MakeValidName(long1), MakeValidName(long2));
  // No letter is lost here, so the text may fill all 127 bytes.
  EXPECT_EQ(MakeValidName(std::u32string(200, 'a')), std::string(127, 'a'));
}

TEST(NamesTest, SameContentGetsSameName) {
  // The digits are the MD5 digest of "a".
  EXPECT_EQ(MakeNameFromContent("_", "a"), "_0cc175b9-c0f1-b6a8-31c3-99e269772661");
}

TEST(NamesTest, RecognizesHeadingStyles) {
  for (const char* name : {"heading 3", "HEADING 3", "Heading 3,h3,Chapter", "heading 3;"})
    EXPECT_EQ(GetHeadingLevel(name), 3) << name;
  for (const char* name : {"", "heading", "heading 0", "heading 10", "heading x", "Heading 3 Char"})
    EXPECT_EQ(GetHeadingLevel(name), 0) << name;
}

TEST(NamesTest, RecognizesListLabelStyles) {
  for (const char* name : {"ListLabel 1", "ListLabel 45"}) EXPECT_TRUE(IsListLabelStyle(name)) << name;
  for (const char* name : {"", "ListLabel", "ListLabel ", "ListLabel x", "My ListLabel 1"})
    EXPECT_FALSE(IsListLabelStyle(name)) << name;
}

}  // namespace
}  // namespace flt
