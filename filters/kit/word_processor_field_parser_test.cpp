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

TEST(FieldInstructionTest, FindsWordAndParenthesisAfterPageCount) {
  const std::tuple<const char*, const char*, size_t> kCases[] = {{" of ", " Bl\xE4ttern - Draft", 9},
                                                                 {" of ", "", 0},
                                                                 {" of ", " ", 0},
                                                                 {" of ", "pages", 0},
                                                                 {" of ", " Pagesoft Ltd.", 0},
                                                                 {" of ", " - pages", 0},
                                                                 {" (", ") Draft", 1},
                                                                 {" [of ", " pages]", 7},
                                                                 {" (", ", Draft 2)", 0},
                                                                 {" (Draft) of ", ")", 0},
                                                                 {" of ", ")", 0}};
  for (const auto& [before, after, length] : kCases)
    EXPECT_EQ(GetPageUnitLength(before, after), length) << before << '#' << after;
}

}  // namespace
}  // namespace flt
