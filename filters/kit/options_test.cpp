#include "filters/kit/options.h"

#include <gmock/gmock.h>

#include <random>

#include "filters/kit/option_string.h"
#include "filters/kit/testing/filter_fixture.h"
#include "filters/kit/url_parsing.h"

namespace flt {
namespace {

using testing::ElementsAre;

class OptionsTest : public FilterFixture {
 protected:
  const uikit::Key key_ = tool_.tools.GetSubkey("FromFlt\\Some");
};

TEST_F(OptionsTest, OptionStringOverridesRegisteredOptions) {
  EXPECT_EQ(OpenOptions(&key_, ""), nullptr);
  EXPECT_EQ(FltOptGetInt(nullptr, "TabSize", 3), 3);
  key_.GetSubkey("Options").Write("TabSize", "8");
  key_.GetSubkey("Options\\FromFlt").Write("Null", "2");
  const struct {
    const char *options, *section, *name, *text;
    int tabSize;
  } cases[] = {
      {"", "", "TABSIZE", "8", 8},
      {"{Options:TabSize=4}", "", "tabsize", "4", 4},
      {"{Options:TabSize=}", "", "TabSize", "", 8},
      {"{Other:TabSize=4}", "FromFlt", "Null", "2", 8},
      {"{ options2 : a = b c ; TabSize=-2x; TabSize=5}", "", "a", "b c", -2},
      {"{Options:Delimiter=,;Flag}", "", "Flag", "", 8},
      {"{Options:[FromFlt]Null=1;TabSize=1}", "fromflt", "Null", "1", 8},
      {"{Options:[a] [b] x=1}", "a", "x", "none", 8},
      {"{Transform\\A::B: x={Options:TabSize=1}};}{Options:x=a;;b}}c;;; y=2}", "", "x", "a;b}c;", 8},
      {"{Options:x=a\tb=c", "", "x", "a b=c", 8},
  };
  for (const auto& one : cases) {
    const OptionReader reader = OpenOptions(&key_, one.options);
    EXPECT_EQ(FltOptGetSectionStr(reader.get(), one.section, one.name, "none"), one.text) << one.options;
    EXPECT_EQ(FltOptGetInt(reader.get(), "TabSize", 0), one.tabSize) << one.options;
  }
}

TEST_F(OptionsTest, ReadsSectionsAndCommentsOfSettingsFile) {
  const OptionReader reader = MakeBlockOptionReader(
      *ParseINI(WriteTestFile("a.INI", "; a=b\r\n[Special Styles]\r\nHeading 1=<HR>;x\r\n")));
  EXPECT_THAT(FltOptGetEntries(reader.get(), ""), ElementsAre());
  ASSERT_TRUE(FltOptFindSection(reader.get(), "special styles"));
  EXPECT_EQ(FltOptGetNextEntry(reader.get()), (OptionEntry{"Heading 1", "<HR>;x"}));
  EXPECT_EQ(FltOptGetNextEntry(reader.get()), std::nullopt);
  EXPECT_EQ(ParseINI("missing.ini"), std::nullopt);
}

TEST_F(OptionsTest, WrittenOptionsCanBeReadBack) {
  std::mt19937 random(1);
  const auto text = [&](std::string_view letters) {
    std::string made;
    for (int i = random() % 6; i >= 0; --i) made += letters[random() % letters.size()];
    return made;
  };
  for (int round = 0; round < 500; ++round) {
    std::vector<OptionBlock> blocks = {{"Options"}, {"ChainFlt\\A::B"}};
    for (OptionBlock& block : blocks) {
      const auto writer = MakeBlockOptionWriter(&block);
      for (int i = random() % 6; i > 0; --i) {
        if (random() % 3 == 0) writer->BeginSection(text("ab;}\\"), random() % 2);
        writer->WriteEntry(text("ab;}{:"), text("a;}{:=[]\\\xE4"));
      }
    }
    ASSERT_EQ(ParseOptionString(FormatOptionString(blocks)), blocks) << FormatOptionString(blocks);
  }
}

TEST_F(OptionsTest, RandomTextCausesNoErrors) {
  constexpr std::string_view kPieces[] = {"{",  "}",  ":", ";", "=", "[",      "]",         " ",
                                          "\n", "\"", "@", "/", "1", "ftp://", "PassPhrase"};
  std::mt19937 random(1);
  for (int round = 0; round < 5000; ++round) {
    std::string text;
    for (int i = random() % 14; i > 0; --i) text += kPieces[random() % std::size(kPieces)];
    EXPECT_EQ(
        FltOptGetStr(OpenOptions(nullptr, StripPassPhrases("{Options:" + text)).get(), "PassPhrase", "none"),
        "none")
        << text;
    ParseSettingsText(text);
    ParseMessage(text);
    for (const std::string& url : SplitUrls(text)) IsWellFormedUrl(url);
  }
}

TEST_F(OptionsTest, DoesNotStorePassPhrases) {
  const auto writer = MakeKeyOptionWriter(key_);
  EXPECT_EQ(writer->WriteEntry("passphrase", "secret"), 0);
  EXPECT_EQ(writer->WriteInt("A", 1), 0);
  EXPECT_THAT(key_.GetValues(), ElementsAre(OptionEntry{"A", "1"}));
  EXPECT_EQ(StripPassPhrases("{Options:A=1;PASSPHRASE=a;;b}"), "{Options: A=1; } ");
  EXPECT_EQ(StripPassPhrases("{Options:A=1}"), "{Options:A=1}");
}

}  // namespace
}  // namespace flt
