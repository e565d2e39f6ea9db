#include "engine/text/word_splitting_at_punctuation.h"

#include <gtest/gtest.h>

namespace engine {
namespace {

std::string ListParts(std::string_view word, WordRule rule) {
  std::string list;
  for (const auto& [start, length] : FindWordParts(word, rule))
    list.append(list.empty() ? "" : " ").append(word.substr(start, length));
  return list;
}

TEST(WordParts, AreFoundInAllWordsExceptNumbers) {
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
  EXPECT_EQ(ListParts("l'a\x92"
                      "b-1\x92s",
                      WordRule::kTypographic),
            "l'a b-1 s");
  EXPECT_EQ(ListParts("a\x92"
                      "b",
                      WordRule::kOlder),
            "");
}

}  // namespace
}  // namespace engine
