/*
 * Checks the division of joined words with tables of examples. The first test covers the ranges
 * for the index under each word rule, and the second covers the separate words and the spelling
 * with a toggled hyphen. Expected lists are written as one string with blanks between the parts,
 * and an empty string stands for no result.
 */
#include "engine/text/word_splitting_at_punctuation.h"

#include <gtest/gtest.h>

namespace engine {
namespace {

// Cuts the ranges out of the word, so a wrong start or length shows up as wrong text. The order of
// the parts matters as well.
std::string ListParts(std::string_view word, WordRule rule) {
  std::string list;
  for (const auto& [start, length] : FindWordParts(word, rule))
    list.append(list.empty() ? "" : " ").append(word.substr(start, length));
  return list;
}

TEST(WordParts, AreFoundInAllWordsExceptNumbers) {
  // Some literals are divided after an escape such as \xA7. Otherwise, a following digit or a
  // letter from a to f would be read as part of the escape.
  const std::pair<const char*, const char*> kCases[] = {
      {"Pharaoh's", "Pharaoh s"},
      {"O\x92Neill's", "O O\x92Neill Neill Neill's s"},
      {"PDP-11/70", "PDP PDP-11 11 11/70 70"},
      {"12.05.1999", "12 12.05 05 05.1999 1999"},
      {"1998/99", "1998 99"},
      {"5.1.2", "5 5.1 1 1.2 2"},
      {"_a.b_c-1_", "a a.b a.b_c b b_c b_c-1 c c-1 1"},
      {"USB-2.5", "USB 2.5"},
      {"1/2-5", "1/2 5"},
      {"0x02/0x04", "0x02 0x04"},
      {"Smith,1999", "Smith 1999"},
      {"\xA7"
       "5",
       "5"},
      {"10-", "10"},
      {".12", "12"},
      {"2.5", ""},
      {"1/2", ""},
      {"1,5", ""},
      {"1.000.000,50", ""},
      {"co\xADoperate", ""},
      {"-", ""},
  };
  for (const auto& [word, parts] : kCases) EXPECT_EQ(ListParts(word, WordRule::kWithParts), parts) << word;
  // Under this rule, the straight apostrophe and the hyphen don't divide, so "l'a" and "b-1" stay
  // whole.
  EXPECT_EQ(ListParts("l'a\x92"
                      "b-1\x92s",
                      WordRule::kTypographic),
            "l'a b-1 s");
  EXPECT_EQ(ListParts("a\x92"
                      "b",
                      WordRule::kOlder),
            "");
}

TEST(WordParts, AreSeparateWordsInOtherTexts) {
  const struct {
    // The two expectations are independent: "A4" has no separate words but can be written "A-4",
    // and "z.B" is the reverse.
    const char *word, *separate, *otherSpelling;
  } kCases[] = {
      {"Art.12", "Art 12", ""},
      {"z.B", "z B", ""},
      {"\xA7"
       "823a",
       "\xA7 823a",
       "\xA7"
       "823-a"},
      {"1914-1918", "1914 1918", ""},
      {"31.12.2020", "31 12 2020", ""},
      {"UTF8", "UTF 8", "UTF-8"},
      {"UTF-8", "UTF 8", "UTF8"},
      {"5pm", "5 pm", "5-pm"},
      {"PDP-11/70", "PDP 11/70", "PDP11/70"},
      {"PDP11/70", "PDP11 70", "PDP-11/70"},
      {"20-30cm", "20 30cm", "20-30-cm"},
      {"CVE-2026-15719", "CVE 2026 15719", "CVE2026-15719"},
      {"S.12-S.15", "S.12 S.15", "S.12S.15"},
      {"Nr.143/1956", "Nr 143/1956", ""},
      {"sec.24.8", "sec 24.8", ""},
      {"1/2-inch", "1/2 inch", "1/2inch"},
      {"A4", "", "A-4"},
      {"3D", "", "3-D"},
      {"1990s", "", "1990-s"},
      {"1st", "", "1-st"},
      {"H2O", "", ""},
      {"don't", "", ""},
      {"1980's", "", ""},
      {"-5", "", ""},
      {"2.5", "", ""},
      {"1.234,56", "", ""},
      {"1.000.000", "", ""},
      {"4.2.1", "", ""},
      {"192.168.10.20", "", ""},
      {"12.3.1999", "12 3 1999", ""},
  };
  for (const auto& [word, separate, otherSpelling] : kCases) {
    std::string list;
    for (const std::string_view part : FindSeparateWords(word))
      list.append(list.empty() ? "" : " ").append(part);
    // The word is added to the message, because the loop would otherwise not tell which row
    // failed.
    EXPECT_EQ(list, separate) << word;
    EXPECT_EQ(ToggleHyphen(word), otherSpelling) << word;
  }
}

}  // namespace
}  // namespace engine
