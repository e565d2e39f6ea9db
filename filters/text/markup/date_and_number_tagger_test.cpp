/*
 * Runs the tagger on input written as codes and compares the codes it sends, printed as a string,
 * with the expected ones. The tests cover the options, the language of an infobase, the output's
 * replies and long text split at random places. printer_ takes the part of the output: getResult
 * decides what a code returns, and hiddenCodes are left out of the string.
 */
#include "filters/text/markup/date_and_number_tagger.h"

#include <random>

#include "filters/kit/testing/filter_fixture.h"
#include "manager/tav.h"
#include "platform/test_seed.h"

namespace markup {
namespace {

class MarkupTest : public flt::FilterFixture {
 protected:
  // The tagger sends these before it handles the first code, so they would otherwise stand at the
  // beginning of the expected strings.
  MarkupTest() { printer_.hiddenCodes.insert({TF_DEFINE_FIELD, TF_GET_BUILD_TO_TAV}); }
  static std::string In(const std::string& field, const std::string& text) {
    return " FIELD('" + field + "') '" + text + "' END_FIELD('" + field + "') ";
  }
};

// In "a 5 or 50!", the 5 gets no Real field either: the rejected integer has the same extent,
// comes first and hides the real number. An empty DateMaxYear lifts the limit, while a missing one
// means 2010.
TEST_F(MarkupTest, AddsFieldsForValuesThatOptionsAccept) {
  const struct {
    std::string text, options, codes;
  } kCases[] = {
      {"on May 12, 1999 at 10:30:00 (7 or 2.5)", "",
       "'on '" + In("Date", "May 12, 1999") + "' at '" + In("Time", "10:30:00") + "' ('" +
           In("Integer", "7") + "' or '" + In("Real", "2.5") + "')'"},
      {"on May 12, 2020.", "", "'on May 12, 2020.'"},
      {"on May 12, 2020.", "DateMaxYear=", "'on '" + In("Date", "May 12, 2020") + "'.'"},
      {"in 1999!", "", "'in '" + In("Integer", "1999") + "'!'"},
      {"in 1999!", "DateYear=1", "'in '" + In("Date", "1999") + "'!'"},
      {"at 10:30:00 or 9:15 pm or 9:15!", "TimeHoursMinutesSeconds=0;Time12Hour=0",
       "'at 10:30:00 or 9:15 pm or '" + In("Time", "9:15") + "'!'"},
      {"a 5 or 50!", "IntegerMin= +10", "'a 5 or '" + In("Integer", "50") + "'!'"},
      {"a 5!", "Overlapping=1",
       "'a ' FIELD('Real') FIELD('Integer') '5' END_FIELD('Real') END_FIELD('Integer') '!'"},
  };
  for (const auto& [text, options, codes] : kCases)
    EXPECT_EQ(RunChainFilter<DateAndNumberTagger>("'" + text + "'", "{Options:" + options + "}"), codes);
}

TEST_F(MarkupTest, ReadsValuesInTheLanguageOfTheInfobase) {
  constexpr uint32_t kGerman = 0x407;
  tagTAVSESSION* manager = nullptr;
  tagTAV* infobase = nullptr;
  ASSERT_EQ(Tav_Initialize(kGerman), TAV_OK) << Tav_GetErrorA();
  ASSERT_EQ(Tav_CreateSession(&manager), TAV_OK) << Tav_GetErrorA();
  ASSERT_EQ(Tav_CreateInfobaseA(manager, "buch.tav", nullptr, &infobase), TAV_OK) << Tav_GetErrorA();
  printer_.getResult = [infobase](const flt::Code& code) {
    // The tagger passes the address of its own pointer as the data of this code, so the answer is
    // written through it.
    if (code.code == TF_GET_BUILD_TO_TAV) *static_cast<tagTAV**>(const_cast<void*>(code.data)) = infobase;
    return 0;
  };
  EXPECT_EQ(RunChainFilter<DateAndNumberTagger>(
                "'am 12. Mai 1999 kosteten 5.000 (oder 2,5) Hefte 1.234.567 Mark, nicht 12.2020!'"),
            "'am '" + In("Date", "12. Mai 1999") + "' kosteten '" + In("Integer", "5.000") + "' (oder '" +
                In("Real", "2,5") + "') Hefte '" + In("Integer", "1.234.567") + "' Mark, nicht 12.2020!'");
  Tav_Terminate();
}

// A rejected FIELD gets no END_FIELD, and the codes after it still arrive. In the second part, TAB
// makes the tagger send the pending 'men' first; that fails, so TAB itself isn't sent.
TEST_F(MarkupTest, ContinuesAfterRejectionButNotAfterError) {
  printer_.getResult = [](const flt::Code& code) { return code.code == TF_TEXT ? 0 : TFERR_NOT_HANDLED; };
  EXPECT_EQ(RunChainFilter<DateAndNumberTagger>("'12 men' TAB '3'"),
            "FIELD('Integer') '12 men' TAB FIELD('Integer') '3'");
  printer_.getResult = [](const flt::Code& code) { return code.code == TF_TEXT ? TFERR_FILE : 0; };
  EXPECT_EQ(RunChainFilter<DateAndNumberTagger>("'men' TAB"), "'men' => -903");
}

TEST_F(MarkupTest, ResultDoesNotDependOnHowTextIsSplit) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  const char* const kPieces[] = {"May ", "12", ", ", "1999", " ",  " ", ":",
                                 "30",   ".",  "(",  ")",    "pm", "/", "words and more words "};
  // 150,000 characters are more than twice kMaxRun, so WriteCode also has to cut the text at
  // blanks.
  std::string text, cut;
  while (text.size() < 150000) text += kPieces[random() % std::size(kPieces)];
  for (size_t at = 0, size; at < text.size(); at += size)
    cut += "TEXT('" + text.substr(at, size = 1 + random() % 300) + "') ";
  EXPECT_TRUE(RunChainFilter<DateAndNumberTagger>(cut) ==
              RunChainFilter<DateAndNumberTagger>("'" + text + "'"));
  // With the field codes hidden, the characters must come out unchanged, even if fields overlap.
  printer_.hiddenCodes.insert({TF_FIELD, TF_END_FIELD});
  EXPECT_TRUE(RunChainFilter<DateAndNumberTagger>(cut, "{Options:Overlapping=1}") == "'" + text + "'");
}

}  // namespace
}  // namespace markup
