#include "filters/kit/number_formatting.h"

#include <gtest/gtest.h>

namespace flt {
namespace {

TEST(NumberTextTest, ConvertsNumbersToAllFormats) {
  const struct {
    std::string (*convert)(int32_t);
    std::vector<std::pair<int32_t, std::string>> texts;
  } kFormats[] = {
      {IntToRoman,
       {{0, ""},
        {14, "xiv"},
        {1999, "mcmxcix"},
        {3888, "mmmdccclxxxviii"},
        {INT32_MAX, std::string(79, 'm')}}},
      {IntToLetter, {{-3, ""}, {26, "z"}, {27, "aa"}, {53, "aaa"}, {26'000'001, std::string(79, 'a')}}},
      {IntToOrdinal, {{1, "1st"}, {22, "22nd"}, {103, "103rd"}, {112, "112th"}, {20, "20th"}, {-1, "-1"}}},
      {IntToText,
       {{0, ""}, {21, "Twenty-one"}, {115, "One hundred fifteen"}, {1'000'001, "One million one"}}},
      {IntToOrdinalText,
       {{1, "First"},
        {12, "Twelfth"},
        {18, "Eighteenth"},
        {40, "Fortieth"},
        {89, "Eighty-ninth"},
        {101, "One hundred first"},
        {1000, "One thousandth"}}},
  };
  for (const auto& [convert, texts] : kFormats)
    for (const auto& [number, text] : texts) EXPECT_EQ(convert(number), text) << number;
  EXPECT_EQ(CreateLinkNumber(4, kUpperRoman) + CreateLinkNumber(4, kUpperLetter) + CreateLinkNumber(4, 9),
            "IVD4");
}

}  // namespace
}  // namespace flt
