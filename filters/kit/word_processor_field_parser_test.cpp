#include "filters/kit/word_processor_field_parser.h"

#include <gtest/gtest.h>

namespace flt {
namespace {

std::string Print(const FieldInstruction& field) {
  std::string text = field.keyword;
  for (const std::string& argument : field.arguments) text += " <" + argument + ">";
  for (const auto& [letter, argument] : field.switches) text += std::string{' ', letter, '='} + argument;
  return text;
}

TEST(FieldInstructionTest, SplitsIntoArgumentsAndSwitches) {
  const std::pair<const char*, const char*> kCases[] = {
      {"", ""},
      {R"( hyperlink "http://a/b c" \t "_blank" \L Mark )", "HYPERLINK <http://a/b c> t=_blank l=Mark"},
      {R"(HYPERLINK \l \o"a \"tip\"" \\\\host\\a.doc)", R"(HYPERLINK <\\host\a.doc> l= o=a "tip")"},
      {R"(INCLUDEPICTURE \d "C:\\a\b.png" \* MERGEFORMAT)",
       R"(INCLUDEPICTURE <C:\a\b.png> d= *=MERGEFORMAT)"},
      {R"(SYMBOL 183 \f "Symbol" \s10\)", R"(SYMBOL <183> f=Symbol s=10\)"},
      {R"(HYPERLINK"C:\dir\")", R"(HYPERLINK <C:\dir\>)"},
      {R"(REF "" "open)", "REF <> <open>"},
      {R"(PAGEREF _Toc1)", "PAGEREF <_Toc1>"},
  };
  for (const auto& [text, expected] : kCases) EXPECT_EQ(Print(ParseFieldInstruction(text)), expected) << text;
  const std::string awkward = R"(\\a "b" \c\)";
  EXPECT_EQ(ParseFieldInstruction("REF " + QuoteFieldArgument(awkward)).GetArgument(), awkward);
}

TEST(FieldInstructionTest, KeepsCaptionOfButton) {
  EXPECT_EQ(ParseFieldInstruction("GOTOBUTTON Top  Press \"here\"").remainingText, " Press \"here\"");
  EXPECT_EQ(ParseFieldInstruction("GOTOBUTTON Top").remainingText, "");
}

TEST(FieldInstructionTest, FindsWordAfterPageCount) {
  EXPECT_EQ(GetPageUnitLength(" Bl\xE4ttern - Draft"), 9u);
  for (const char* text : {"", " ", "pages", " Pagesoft Ltd.", " - pages"})
    EXPECT_EQ(GetPageUnitLength(text), 0u) << text;
}

}  // namespace
}  // namespace flt
