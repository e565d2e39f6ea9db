#include "uikit/base/measurement_formatting.h"

#include <gtest/gtest.h>

#include "uikit/base/locale_resources.h"

namespace uikit {
namespace {

TEST(Lengths, AreWritten) {
  const struct {
    int32_t twips, unit;
    const char* text;
  } kCases[] = {
      {1440, kUnitInch, "1 \""},         {1440, kUnitCentimeter, "2.54 cm"}, {-50, kUnitPoint, "-2.5 pt"},
      {1000, kUnitTwip, "1000 tw"},      {100, kUnitPica, "0.42 pi"},        {1440, kUnitCicero, "5.63 ci"},
      {1417, kUnitCentimeter, "2.5 cm"}, {213, kUnitDidot, "10 di"},         {-2500, kUnitPercent, "25%"},
      {0, kUnitPercent, "0%"},           {120, kUnitPlain, "120"},           {1, 9, ""}};
  for (const auto& [twips, unit, text] : kCases) EXPECT_EQ(TwipsToString(twips, unit), text);
}

TEST(Lengths, AreRead) {
  const struct {
    const char* text;
    int32_t unit;
    std::optional<int32_t> twips;
  } kCases[] = {{"2.54cm", kUnitInch, 1440},
                {" +1,5 CM", kUnitInch, 850},
                {"1in", kUnitPoint, 1440},
                {"25.4 mm", kUnitCentimeter, 1440},
                {"2 ells", kUnitCentimeter, 2880},
                {"1 \"", kUnitPoint, 1440},
                {"12", kUnitPoint, 240},
                {"12 pt", kUnitPlain, 12},
                {"25%", kUnitInch, -2500},
                {"-0.5", kUnitTwip, -1},
                {".5", kUnitTwip, 1},
                {"1e30", kUnitInch, INT32_MAX},
                {"-1e30", kUnitInch, INT32_MIN},
                {"inf", kUnitInch, 0},
                {"nan", kUnitInch, 0},
                {"auto", kUnitInch, 0},
                {"cm", kUnitInch, 0},
                {"", kUnitInch, {}},
                {"  ", kUnitInch, {}}};
  for (const auto& [text, unit, twips] : kCases) {
    EXPECT_EQ(ParseLength(text, unit, GetFixedLengthWords()), twips) << text;
  }
}

TEST(Lengths, CanBeConvertedToTextAndBackInEachLanguage) {
  for (const uint32_t locale : {1033, 1031}) {
    ASSERT_TRUE(g_hinstResource = LoadLocaleDLL(nullptr, locale, "Bqr%s%s"));
    EXPECT_EQ(TwipsToLocalString(720, kUnitInch), locale == 1031 ? "0,5\"" : "0.5\"");
    for (const int32_t unit : {kUnitCentimeter, kUnitPoint, kUnitTwip}) {
      for (int32_t twips = 0; twips <= 17000; ++twips)
        ASSERT_EQ(LocalStringToTwips(TwipsToLocalString(twips, unit), kUnitInch), twips);
    }
  }
  g_hinstResource = nullptr;
}

}  // namespace
}  // namespace uikit
