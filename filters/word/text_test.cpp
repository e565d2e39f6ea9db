// Tests for everything that works the same in all versions of Word: records, styles, fields, notes, headers
// and revisions.
#include <random>

#include "filters/word/conversion/special_characters.h"
#include "filters/word/testing/reader_fixture.h"

namespace word::test {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class TextTest : public ReaderFixture, public testing::WithParamInterface<Version> {
 protected:
  // Passes just the text, so documents with notes, headers or styles need Codes() directly.
  std::string Of(const Spans& text, const std::string& options = {}) {
    return Codes({.version = version_, .text = text}, options);
  }
  std::string Level(int number) const {
    // The builder stores no names for the headings of Word 2.0, so the expected lowercase name
    // comes from the reader.
    return std::string("APPLY_LEVEL('") + (version_ == kWord2 ? 'h' : 'H') + "eading " +
           std::to_string(number) + "')";
  }

  const Version version_ = GetParam();
};
INSTANTIATE_TEST_SUITE_P(All, TextTest, testing::ValuesIn(kVersions));

// An empty paragraph extends the previous record with END_PARA instead of starting a record.
// Codes() removes the code of the first record, so RECORD_NEW appears only between records here.
TEST_P(TextTest, ParagraphsBecomeRecords) {
  const std::pair<Spans, std::string> kCases[] = {
      {{{u"A\rB\r"}}, "'A' RECORD_NEW 'B'"},
      {{{u"A\r\rB\r"}}, "'A' END_PARA RECORD_NEW 'B'"},
      {{{u"a\tb\vc\x1Eq\x1Fr\a\xE9\r"}}, "'a' TAB 'b' END_LINE 'c-qr\\xE9'"},
      {{{u"A\r\fB\r"}}, "'A' PAGE_BREAK RECORD_NEW 'B'"},
      {{{u"A\r" SECTION u"B\r"}}, "'A' PAGE_BREAK RECORD_NEW 'B'"},
      {{{u"A" SECTION u"B\r"}}, "'A' PAGE_BREAK RECORD_NEW 'B'"},
      {{{u"A\fB\x0EZ\r"}}, version_ == kWord97 ? "'A' PAGE_BREAK RECORD_NEW 'B' RECORD_NEW 'Z'" : "'A B Z'"},
      {{{u"H\r", "", "", kHeading1}, {u"\rQ\r", "", "", kQuote}},
       Level(1) + " 'H' RECORD_NEW PARA_STYLE('Quote') RECORD_NEW PARA_STYLE('Quote') 'Q'"},
      // The empty heading becomes part of the previous record. The section break's paragraph doesn't affect
      // the next paragraph.
      {{{u"A\r"}, {u"\r", "", "", kHeading2}, {SECTION, "", "", kHeading2}, {u"H\r", "", "", kHeading1}},
       "'A' END_PARA PAGE_BREAK RECORD_NEW " + Level(1) + " 'H'"},
      {{{u"H\r", "", "", kHeading1}, {u"\r", "", "", kHeading2}, {u"B\r"}},
       Level(1) + " 'H' RECORD_NEW RECORD_NEW 'B'"},
  };
  for (const auto& [text, codes] : kCases) EXPECT_EQ(Of(text), codes);
  // With this option, the empty paragraph gets a record of its own, in contrast to the same text
  // above.
  EXPECT_EQ(Of({{u"A\r\rB\r"}}, "NoEmptyRecord=0"), "'A' RECORD_NEW RECORD_NEW 'B'");
  // Makes a section start without a new page. It is passed as the format of later sections, so it
  // applies to the text after the break.
  const std::string samePage =
      version_ == kWord97 ? MakeModifier(0x3009, 0) : PackBytes({version_ == kWord2 ? 117 : 142, 0});
  EXPECT_EQ(Codes({.version = version_, .text = {{u"A\r" SECTION u"B\r"}}, .laterSections = samePage}),
            "'A' RECORD_NEW 'B'");
  // Without normal levels, a heading is sent as a paragraph style.
  EXPECT_THAT(Of({{u"H\r", "", "", kHeading1}}, "NormalLevels=0"), testing::StartsWith("PARA_STYLE"));
  EXPECT_THAT(TakeLog(), IsEmpty());
}

// A page break can come from a character, a section or a paragraph format. If a break character
// and the format meet at the same paragraph, one PAGE_BREAK is expected. A deleted paragraph
// between two pages doesn't add another.
TEST_P(TextTest, ParagraphFormatsContainPageBreaks) {
  if (version_ != kWord97) return;
  const std::string start = MakeModifier(0x2407, 1), cell = MakeInTableModifier(version_);
  const std::pair<Spans, std::string> kCases[] = {
      {{{u"a\rb\r", "", start}}, "'a' PAGE_BREAK RECORD_NEW 'b'"},
      {{{u"a\r"}, {u"\fb\r", "", start}}, "'a' PAGE_BREAK RECORD_NEW 'b'"},
      {{{u"a\r"}, {u"\rb\r", "", start}}, "'a' PAGE_BREAK RECORD_NEW PAGE_BREAK RECORD_NEW 'b'"},
      {{{u"a\f\f\fb\r"}}, "'a' PAGE_BREAK RECORD_NEW PAGE_BREAK RECORD_NEW PAGE_BREAK RECORD_NEW 'b'"},
      {{{u"a\r\f\f" SECTION u"b\r"}},
       "'a' PAGE_BREAK RECORD_NEW PAGE_BREAK RECORD_NEW PAGE_BREAK RECORD_NEW 'b'"},
      {{{u"a\r"}, {u"b\r", MakeDeletedModifier(version_)}, {u"c\r", "", start}},
       "'a' PAGE_BREAK RECORD_NEW 'c'"},
      {{{u"a\x08z\r"},
        {u"\x08"
         u"b\x02\r",
         "", start}},
       "'az' END_PARA 'one' RECORD_NEW 'two' PAGE_BREAK RECORD_NEW 'three' END_PARA 'b' POPUP_LINK({}) 'n' "
       "END_PARA 'm' START_LINK_TEXT '1' END_LINK"},
  };
  // All cases get the same notes and text boxes, but only the last one has marks for them. Its
  // boxes and notes also contain paragraphs with the page break format, which must not produce
  // breaks inside them.
  for (const auto& [text, codes] : kCases)
    EXPECT_EQ(Codes({.text = text,
                     .footnotes = {{{u"n\rm\r", "", start}}},
                     .textBoxes = {{{u"one\rtwo\r\r", "", start}}, {{u"three\r\r"}}, {{u"\r"}}}}),
              codes);
  // The break of the first cell is expected before the table. The pattern [^'] prevents the match
  // from skipping any text.
  EXPECT_THAT(Of({{u"a\r"}, {u"b\a", "", cell + start}, MakeRowEnd(version_, {0, 9}), {u"c\r", "", start}}),
              testing::MatchesRegex("'a' PAGE_BREAK RECORD_NEW BEGIN_TABLE[^']*'b' END_TABLE PAGE_BREAK "
                                    "RECORD_NEW 'c'"));
}

// Word stores a drop cap as a paragraph of its own, so the reader has to join "D" and "ies"
// without a new record.
TEST_P(TextTest, JoinsDropCapWithItsWord) {
  if (version_ == kWord2) return;
  const std::string dropCap = version_ == kWord97 ? MakeModifier(0x442C, 0x19) : PackBytes({46, 0x19, 0});
  EXPECT_EQ(Codes({.version = version_, .text = {{u"a\r"}, {u"D\r", "", dropCap}, {u"ies\r"}}}),
            "'a' RECORD_NEW 'Dies'");
}

TEST_P(TextTest, FieldsShowTheirResultsOrBecomeLinks) {
  // Some strings are split after a code such as \x14, because a following digit or a letter from A
  // to F would become part of the number. Fields either show their result, become a link or
  // disappear, as ASK does together with its result.
  const std::pair<std::u16string, std::string> kCases[] = {
      {u"a\x13 PAGE \x14"
       u"7\x15z",
       "'a7z'"},
      {u"a\x13 ASK x\x14y\rq\x15z", "'az'"},
      {u"a\x13 XE \"rose\"\x15z", "'az'"},
      {u"\x13 PAGE \x13 REF x\x14inner\x15 more\x14outer\x15", "'outer'"},
      {u"\x13 REF Intro \\h \x14see \x13PAGEREF Other\x14"
       u"3\x15 above\x15.",
       "JUMP_LINK({destination='Intro'}) 'see 3 above' END_LINK '.'"},
      {u"\x13REF \x14plain\x15\x13REF Intro\x15", "'plain'"},
      {u"\x13MACROBUTTON None Your name\x15!", "'Your name!'"},
      {u"\x13GOTOBUTTON Intro Go there\x15!", "JUMP_LINK({destination='Intro'}) 'Go there' END_LINK '!'"},
      {u"\x13REF a\x14x\ry\x15", "JUMP_LINK({destination='a'}) 'x' END_LINK RECORD_NEW 'y'"},
      {u"\x13 SYMBOL 183 \\f \"Symbol\" \\s 10\x15", "'\\xB7'"},
      {u"\x13"
       u"AUTONUM\x15\x13"
       u"AUTONUM\x15\r\x13"
       u"AUTONUMLGL\x15",
       "'1.1.' RECORD_NEW '2.'"},
      {BOOKMARK BOOKMARK u"a\x13"
                         u"ASK " BOOKMARK u"\x15z",
       "JUMPDEST('One') JUMPDEST('Two') 'a' JUMPDEST('Three') 'z'"},
  };
  // The bookmarks are passed in all cases, but become visible only in the last one, where the text
  // has three placeholders. The third lies inside a field that is omitted, and must survive.
  for (const auto& [text, codes] : kCases)
    EXPECT_EQ(Codes({.version = version_, .text = {{text + u"\r"}}, .bookmarks = {"One", "Two", "Three"}}),
              codes);
  const std::u16string outline =
      u"\x13"
      u"AUTONUMOUT\x15\r";
  // The number depends on the level of the heading: "I." on the first level and "A." and "B." on
  // the second. Two fields in one paragraph would repeat the number, as AUTONUM does above.
  EXPECT_EQ(Of({{outline, "", "", kHeading1}, {outline + outline, "", "", kHeading2}}),
            Level(1) + " 'I.' RECORD_NEW " + Level(2) + " 'A.' RECORD_NEW " + Level(2) + " 'B.'");
  EXPECT_THAT(TakeLog(), IsEmpty());

  EXPECT_EQ(Of({{u"\x13"
                 u"DATABOX\x14x\x15y\x13"
                 u"DATABOX\x15\r"}}),
            "'y'");
  // 86 is the type of the field in the builder's table. Two such fields must give a single
  // message.
  EXPECT_THAT(TakeLog(), ElementsAre(HasSubstr("86")));
  EXPECT_EQ(Of({{u"a\x13 EQ \\f(1,2)\x15\x13 FORMCHECKBOX \x14\x15\x13 FORMDROPDOWN \x15z\r"}}), "'az'");
  // Different types are reported separately, in the order of the text.
  EXPECT_THAT(TakeLog(), ElementsAre(HasSubstr("49"), HasSubstr("71"), HasSubstr("83")));
  // The field has no end, so the import fails with an error whose code begins with -90, and the
  // log names the file.
  EXPECT_THAT(Of({{u"a\x13PAGE b\r"}}), HasSubstr(" => -90"));
  EXPECT_THAT(TakeLog(), ElementsAre(HasSubstr("input.doc")));

  // Formats are hidden by default. Here they show that the symbol gets the font and size of its
  // field, 12 points as 240 twentieths, and that the next character returns to the default.
  ShowCodes({TF_CHARFORMAT});
  EXPECT_THAT(Of({{u"\x13SYMBOL 74 \\f Wingdings \\s 12\x15x\r"}}),
              HasSubstr("CHARFORMAT({font='Wingdings' charSet=3 size=240}) 'J' CHARFORMAT({}) 'x'"));
}

TEST_P(TextTest, RecognizesHeadingStylesByName) {
  if (version_ == kWord2) return;  // in Word 2.0, all heading styles are built-in
  // Replaces the style Quote. The new style keeps the default `builtIn` value of a StyleEntry, so
  // only its name can identify it as a heading.
  const DocumentBuilder document{
      .version = version_, .text = {{u"a\r", "", "", kQuote}}, .styles = {{kQuote, {"Heading 3"}}}};
  EXPECT_EQ(Codes(document), "APPLY_LEVEL('Heading 3') 'a'");
}

// The outline level can come from the paragraph, its style or the base of its style, and the
// nearest one wins. Level 9 switches an inherited level off: the style 22 is based on 21 but is no
// heading.
TEST_P(TextTest, TreatsParagraphsWithOutlineLevelAsHeadings) {
  if (version_ != kWord97) return;
  // Levels count from 0, so 0 corresponds to Heading 1. Level 2 is sent as 'Part', the style that
  // defines it, and level 7 has no style and leaves the paragraph plain.
  const auto level = [](int64_t lvl) { return MakeModifier(0x2640, lvl); };
  const std::pair<Span, std::string> kCases[] = {
      {{u"a\r", "", "", 20}, "APPLY_LEVEL('Part') 'a'"},
      {{u"a\r", "", "", 21}, "APPLY_LEVEL('Part') PARA_STYLE('Annex') 'a'"},
      {{u"a\r", "", "", 22}, "PARA_STYLE('Contents') 'a'"},
      {{u"a\r", "", "", 23}, Level(1) + " PARA_STYLE('Title') 'a'"},
      {{u"a\r", "", level(9), 20}, "'a'"},
      {{u"a\r", "", level(0), kQuote}, Level(1) + " PARA_STYLE('Quote') 'a'"},
      {{u"a\r", "", level(2)}, "APPLY_LEVEL('Part') 'a'"},
      {{u"a\r", "", level(7)}, "'a'"},
  };
  for (const auto& [span, codes] : kCases)
    EXPECT_EQ(Codes({.text = {span},
                     .styles = {{20, {"Part", 0xFFE, 1, 0, level(2)}},
                                {21, {"Annex", 0xFFE, 1, 20}},
                                {22, {"Contents", 0xFFE, 1, 21, level(9)}},
                                {23, {"Title", 0xFFE, 1, kHeading1}}}}),
              codes);
}

// Zero space is the default of an ordinary paragraph and is omitted there. In a heading, it must
// be sent, because the level could have a space of its own.
TEST_P(TextTest, FormatsOfTextOverrideItsLevel) {
  if (version_ != kWord97) return;
  ShowCodes({TF_PARAFORMAT});
  const std::string noSpace = MakeModifier(0xA413, 0);
  EXPECT_EQ(Codes({.text = {{u"a\r", "", noSpace + MakeModifier(0x2640, 0)}, {u"b\r", "", noSpace}}}),
            Level(1) + " PARAFORMAT({spaceBefore=0}) 'a' RECORD_NEW PARAFORMAT({}) 'b'");
}

TEST_P(TextTest, NotesBecomePopups) {
  // The third note has its own mark and doesn't use up a number, so the fourth one becomes 3. The
  // heading inside the second note must not start a level. The initials JD come from the builder.
  const DocumentBuilder document{
      .version = version_,
      .text = {{u"a\x02\x02" OWN_MARK u"*", MakeBoldModifier(version_)}, {u"b\x02\x05\r"}},
      .footnotes = {{{u"\x02 one\rtwo\r"}}, {{u"H\r", "", "", kHeading1}}, {{u"own\r"}}, {{u"x\r"}}},
      .comments = {{{u"\x05why\r"}}}};
  EXPECT_EQ(
      Codes(document),
      "'a' POPUP_LINK({}) '1 one' END_PARA 'two' START_LINK_TEXT '1' END_LINK "
      "POPUP_LINK({}) 'H' START_LINK_TEXT '2' END_LINK POPUP_LINK({}) 'own' START_LINK_TEXT '*' END_LINK "
      "'b' POPUP_LINK({}) 'x' START_LINK_TEXT '3' END_LINK "
      "POPUP_LINK({}) '[JD1]why' START_LINK_TEXT '[JD1]' END_LINK");
  // The header of a Word 2.0 file has no place for the tables of endnotes.
  if (version_ == kWord2) return;
  // Footnotes and endnotes are counted separately and have different formats. `noteFormat` 3 gives
  // "A" for the footnote, and the builder's fixed format for endnotes gives "i".
  EXPECT_EQ(
      Codes({.version = version_,
             .text = {{ENDNOTE u"\x02\r"}},
             .footnotes = {{{u"f\r"}}},
             .endnotes = {{{u"e\r"}}},
             .noteFormat = 3}),
      "POPUP_LINK({}) 'e' START_LINK_TEXT 'i' END_LINK POPUP_LINK({}) 'f' START_LINK_TEXT 'A' END_LINK");
}

TEST_P(TextTest, OmitsBlankHeaders) {
  const std::string mode = version_ == kWord97 ? "(-, 3)" : "";
  // The lengths 2 and 8 are necessary because the strings contain the character 0, which would
  // otherwise end them. This character is the page number: a fixed 1 in the text, but GENERATE in
  // a footer. The first and third headers are blank and must not appear.
  const DocumentBuilder document{.version = version_,
                                 .text = {{{u"\0\r", 2}}},
                                 .headers = {{{u"\r\r"}}, {{u"Odd\r\r"}}, {}, {{{u"Page \0\r\r", 8}}}}};
  EXPECT_EQ(Codes(document),
            "HEADER" + mode + " 'Odd' END_HEADER FOOTER" + mode + " 'Page ' GENERATE(-, 1) END_FOOTER '1'");
  // The writer declines headers and footers, so the reader must skip their contents and their end
  // codes. CodeBalance ignores the declined start codes, because their answer isn't 0.
  getResult_ = [](const flt::Code& code) {
    return code.code == TF_HEADER || code.code == TF_FOOTER ? TFERR_KEPT : 0;
  };
  EXPECT_EQ(Codes(document), "HEADER" + mode + " FOOTER" + mode + " '1'");
}

// Of the six stories, the first is the header of even pages, and the last two are the header and
// footer of the title page. Without the matching settings, Word shows none of them.
TEST_P(TextTest, IgnoresHeadersThatAreNotShown) {
  if (version_ != kWord97) return;  // older documents contain only the headers that Word shows
  DocumentBuilder document{.text = {{u"a\r"}},
                           .headers = {{{u"Even\r\r"}}, {}, {}, {}, {{u"First\r\r"}}, {{u"Foot\r\r"}}}};
  EXPECT_EQ(Codes(document), "'a'");
  // Turns on the separate title page. The header of even pages still has to stay hidden.
  document.section = MakeModifier(0x300A, 1);
  EXPECT_EQ(Codes(document), "HEADER(-, 3) 'First' END_HEADER FOOTER(-, 3) 'Foot' END_FOOTER 'a'");
}

// The page number stands in a frame whose position -8 means the right side, and this must become
// the alignment 2 of the paragraph.
TEST_P(TextTest, PageNumberKeepsPositionOfItsFrame) {
  if (version_ != kWord97) return;
  ShowCodes({TF_PARAFORMAT});
  const Spans number = {{{u"\0\r", 2}, "", MakeModifier(0x8418, -8)}, {u"\r"}};
  EXPECT_THAT(Codes({.text = {{u"a\r"}}, .headers = {{}, {}, {}, number}}),
              HasSubstr("PARAFORMAT({alignment=2}) GENERATE(-, 1)"));
}

TEST_P(TextTest, PrefersHeadersWithTextToLogosOnTitlePage) {
  if (version_ != kWord97) return;
  const Spans logo = {{u"\x01\r\r"}};
  // Each section has six stories, so the one with the index 7 is the same kind of header as the
  // logo with the index 1, but from a second set. It is chosen because the first contains only a
  // picture.
  EXPECT_EQ(Codes({.text = {{u"a\r"}}, .headers = {{}, logo, {}, {}, {}, {}, {}, {{u"Title\r\r"}}}}),
            "HEADER(-, 3) 'Title' END_HEADER 'a'");
}

// A box that is anchored inside a paragraph follows after it, and one at its start comes before
// it. Around a heading, boxes get records of their own, so that the heading contains just its own
// text.
TEST_P(TextTest, TextBoxesDoNotSplitWords) {
  if (version_ == kWord2) return;
  const std::string cell = MakeInTableModifier(version_);
  const std::pair<Spans, std::string> kCases[] = {
      {{{u"a\x08z\r\x08"
         u"b\r"}},
       "'az' END_PARA 'one' RECORD_NEW 'two' END_PARA 'b'"},
      {{{u"\x08H\x08x\r", "", "", kHeading1}, {u"b\r"}},
       "'one' RECORD_NEW " + Level(1) + " 'Hx' RECORD_NEW 'two' RECORD_NEW 'b'"},
      {{{u"a\x08\x08z"}}, "'az' END_PARA 'one' END_PARA 'two'"},
  };
  for (const auto& [text, codes] : kCases)
    EXPECT_EQ(
        Codes({.version = version_, .text = text, .textBoxes = {{{u"one\r\r"}}, {{u"two\r\r"}}, {{u"\r"}}}}),
        codes);
  // In a table, the text of the box has to stay in the cell of its mark, before the COLBRK.
  EXPECT_THAT(Codes({.version = version_,
                     .text = {{u"a\x08z\ab\a", "", cell}, MakeRowEnd(version_, {0, 100, 200})},
                     .textBoxes = {{{u"one\r\r"}}, {{u"\r"}}}}),
              HasSubstr("'az' END_PARA 'one' COLBRK 'b'"));
}

// White text would be unreadable once the color of its box is lost, so another color value is
// expected in its place.
TEST_P(TextTest, WhiteTextInColoredTextBoxRemainsVisible) {
  if (version_ != kWord97) return;
  ShowCodes({TF_CHARFORMAT});
  EXPECT_THAT(Codes({.text = {{u"a\x08\r"}},
                     .textBoxes = {{{u"white", MakeModifier(0x2A42, 8)}, {u"\r\r"}}, {{u"\r"}}}}),
              HasSubstr("CHARFORMAT({color=0x1000000}) 'white'"));
}

TEST_P(TextTest, ImportsTextBoxesInHeaders) {
  if (version_ == kWord2) return;
  const std::string mode = version_ == kWord97 ? "(-, 3)" : "";
  // The first header isn't shown, but its mark still uses up the first box. If the reader counted
  // only visible marks, the second header would get the empty box instead of 'boxed'.
  DocumentBuilder document{.version = version_,
                           .text = {{u"a\r"}},
                           .headerTextBoxes = {{{u"\r\r"}}, {{u"boxed\r\r"}}, {{u"\r"}}},
                           .headers = {{{u"\x08\r\r"}}, {{u"\x08Real\r\r"}}}};
  EXPECT_EQ(Codes(document), "HEADER" + mode + " 'boxed' END_PARA 'Real' END_HEADER 'a'");
  EXPECT_THAT(TakeLog(), IsEmpty());
}

// In the text, a page number keeps the result that Word stored. In a header, it becomes GENERATE,
// because it differs from page to page.
TEST_P(TextTest, UpdatesPageNumbersOnlyInHeaders) {
  const Span number{
      u"\x13PAGE\x14"
      u"7\x15\r"};
  EXPECT_THAT(Codes({.version = version_, .text = {number}, .headers = {{}, {number, {u"\r"}}}}),
              testing::MatchesRegex("HEADER.* GENERATE.-, 1. END_HEADER '7'"));
  // An infobase has no total number of pages.
  const Span both{
      u"Page \x13PAGE\x14"
      u"7\x15 of \x13NUMPAGES\x14"
      u"9\x15 pages.\r"};
  EXPECT_THAT(Codes({.version = version_, .text = {both}, .headers = {{}, {both, {u"\r"}}}}),
              testing::MatchesRegex("HEADER.* 'Page ' GENERATE.-, 1. '.' END_HEADER 'Page 7 of 9 pages.'"));
  // When the total in parentheses is removed, the parentheses must go with it.
  const Span inParentheses{
      u"\x13PAGE\x14"
      u"7\x15 (\x13NUMPAGES\x14"
      u"9\x15) x\r"};
  EXPECT_THAT(Codes({.version = version_, .text = {{u"a\r"}}, .headers = {{}, {inParentheses, {u"\r"}}}}),
              testing::MatchesRegex("HEADER.* GENERATE.-, 1. ' x' END_HEADER 'a'"));
}

// The name of a chapter changes within the document, so a fixed result in a header would be wrong.
// A reference to a heading style is therefore removed, and the spaces on both sides of it remain.
// 'Roses' stays, as its style is no heading.
TEST_P(TextTest, OmitsChapterNamesFromHeaders) {
  const Span fields{
      u"\x13STYLEREF Title\x14"
      u"Roses\x15, \x13STYLEREF \"Heading 1\"\x14"
      u"Pruning\x15 \x13PAGE\x14"
      u"7\x15\r"};
  EXPECT_THAT(Codes({.version = version_, .text = {fields}, .headers = {{}, {fields, {u"\r"}}}}),
              testing::MatchesRegex("HEADER.* 'Roses,  ' GENERATE.-, 1. END_HEADER 'Roses, Pruning 7'"));
  // For other styles, the number of uses decides: with one paragraph in this style, the result is
  // the same on every page and stays, but with two it is removed.
  const Span company{u"Smith\r", "", "", kQuote}, field{u"\x13STYLEREF Quote\x14Smith\x15\r"};
  const auto getCodes = [&](const Spans& text) {
    return Codes({.version = version_, .text = text, .headers = {{}, {field, {u"\r"}}}});
  };
  EXPECT_THAT(getCodes({company, {u"a\r"}}), HasSubstr("'Smith' END_HEADER"));
  EXPECT_THAT(getCodes({company, company}), testing::Not(HasSubstr("'Smith' END_HEADER")));
}

// The deleted text contains a note and the end of a paragraph, so both have to disappear with it,
// and 'a' and 'd' become one record.
TEST_P(TextTest, OmitsOrMarksDeletedText) {
  const std::string deleted = MakeDeletedModifier(version_);
  const DocumentBuilder document{.version = version_,
                                 .text = {{u"a"},
                                          {u"b\x02\rc", deleted},
                                          {u"d\r", MakeInsertedModifier(version_)},
                                          {u"\r", deleted, "", kHeading2},
                                          {u"H\r", "", "", kHeading1}},
                                 .footnotes = {{{u"n\r"}}}};
  // Revisions are marked with fields that need a definition, so without definitions the result
  // must equal that without revisions.
  for (const char* options : {"", "Revisions=1;NoStyleDefinitions=1"})
    EXPECT_EQ(Codes(document, options), "'ad' RECORD_NEW " + Level(1) + " 'H'");
  // The field of a deletion ends before a new record and starts again in it, so that it never
  // extends over two records.
  EXPECT_THAT(
      Codes(document, "Revisions=1"),
      HasSubstr("'a' FIELD('RevisionDelete') 'b' POPUP_LINK({}) 'n' START_LINK_TEXT '1' END_LINK "
                "END_FIELD('RevisionDelete') RECORD_NEW FIELD('RevisionDelete') 'c' "
                "END_FIELD('RevisionDelete') FIELD('RevisionAdd') 'd' END_FIELD('RevisionAdd') END_PARA"));
}

// LibreOffice doesn't mark the end of a deleted paragraph as deleted. If everything before it in
// the paragraph was deleted, the end must go too. Otherwise, it would leave an empty paragraph and
// an END_PARA after 'a'.
TEST_P(TextTest, RemovesEndsOfParagraphsDeletedInLibreOffice) {
  if (version_ != kWord97) return;
  const std::string deleted = MakeDeletedModifier(version_), deletedThen = deleted + MakeModifier(0x6864, 5);
  const Span end{u"\r"}, last{u"z\r"};
  const std::pair<Spans, std::string> kCases[] = {
      {{{u"a\r"}, {u"b", deleted}, end, last}, "'a' RECORD_NEW 'z'"},
      {{{u"a\r"}, {u"b", deleted}, {u"\x13REF x\x14y\x15"}, {u"c", deleted}, end, last},
       "'a' RECORD_NEW 'z'"},
      {{{u"a"}, {u"\rb", deleted}, end, last}, "'a' RECORD_NEW 'z'"},
      {{{u"a"}, {u"b", deleted}, end, last}, "'a' RECORD_NEW 'z'"},
      {{{u"a\r"}, {u"b", deleted}, {u"c\r"}, last}, "'a' RECORD_NEW 'c' RECORD_NEW 'z'"},
      {{{u"a"}, {u"b", deletedThen}, end, {u"c", deletedThen}, last}, "'a' RECORD_NEW 'z'"},
  };
  for (const auto& [text, codes] : kCases) EXPECT_EQ(Codes({.text = text, .isFromLibreOffice = true}), codes);
}

// The end of the paragraph is deleted, but no text can follow it in the same paragraph, because a
// table begins. An END_PARA must therefore separate them.
TEST_P(TextTest, EndsParagraphBeforeTable) {
  EXPECT_THAT(Codes({.version = version_,
                     .text = {{u"a"},
                              {u"\r", MakeDeletedModifier(version_)},
                              {u"b\a", "", MakeInTableModifier(version_)},
                              MakeRowEnd(version_, {0, 1000})}}),
              HasSubstr("'a' END_PARA BEGIN_TABLE"));
}

// The cells have the table format, but no row end follows that defines their columns, so they
// become ordinary records.
TEST_P(TextTest, TreatsCellsWithoutRowAsOrdinaryText) {
  const std::string cell = MakeInTableModifier(version_);
  const Spans loose = {{u"a\ab\r", "", cell}}, heading = {{u"H\r", "", "", kHeading1}, {u"c\r"}},
              table = {{u"d\a", "", cell}, MakeRowEnd(version_, {0, 1000})};
  const std::string looseCodes = "'a' RECORD_NEW 'b' RECORD_NEW " + Level(1) + " 'H' RECORD_NEW 'c'";
  Spans text = loose;
  text.insert(text.end(), heading.begin(), heading.end());
  EXPECT_EQ(Of(text), looseCodes);
  // A complete table later in the text must not turn the loose cells at the beginning into a part
  // of it.
  text.insert(text.end(), table.begin(), table.end());
  EXPECT_THAT(Of(text), testing::StartsWith(looseCodes + " RECORD_NEW BEGIN_TABLE"));
  // The same must hold for a table directly before them: it has to end before 'a'.
  text.insert(text.begin(), table.begin(), table.end());
  EXPECT_THAT(Of(text), testing::ContainsRegex("'d' END_TABLE[^']* RECORD_NEW 'a' RECORD_NEW 'b'"));
}

// The cells and the row end of the second row are deleted. Their text disappears, but ROWBRK and
// COLBRK remain, so the table keeps its two rows with two cells. The heading style in the first
// cell must not produce a level.
TEST_P(TextTest, KeepsTableLayoutWithNotesHeadingsAndDeletions) {
  const std::string cell = MakeInTableModifier(version_), deleted = MakeDeletedModifier(version_);
  Span deletedEnd = MakeRowEnd(version_, {0, 1000, 2000});
  deletedEnd.chp = deleted;
  const std::string codes = Codes({.version = version_,
                                   .text = {{u"a\x02\a", "", cell, kHeading1},
                                            {u"b\rc\a", "", cell},
                                            MakeRowEnd(version_, {0, 1000, 2000}),
                                            {u"d\ae\a", deleted, cell},
                                            deletedEnd,
                                            {u"after\r"}},
                                   .footnotes = {{{u"n\r"}}}});
  EXPECT_THAT(codes, testing::MatchesRegex(
                         "BEGIN_TABLE[^']* 'a' POPUP_LINK.... 'n' START_LINK_TEXT '1' END_LINK COLBRK "
                         "'b' RECORD_NEW 'c' ROWBRK COLBRK END_TABLE[^']* RECORD_NEW 'after'"));
}

// Compares the answers of a writer: 0 accepts a code, other answers that aren't negative make the
// reader adapt, and a negative one ends the import.
TEST_P(TextTest, StopsOnlyAfterNegativeAnswer) {
  const Spans text = {{u"a", MakeBoldModifier(version_), "", kQuote}, {u"b\r", "", "", kQuote}};
  ShowCodes({TF_PARAFORMAT, TF_CHARFORMAT});
  EXPECT_EQ(Of(text), "PARA_STYLE('Quote') PARAFORMAT({}) CHARFORMAT({bold=255}) 'a' CHARFORMAT({}) 'b'");

  // If the writer doesn't handle styles, their formats must be sent with the text: the indent and
  // italics of Quote in addition to the bold of 'a'.
  getResult_ = [](const flt::Code&) { return TFERR_NOT_HANDLED; };
  const std::string style =
      version_ == kWord2 ? "italic=255" : "italic=255 font='Times New Roman' family=1 charSet=1 size=200";
  EXPECT_THAT(Of(text), testing::EndsWith("leftIndent=720}) CHARFORMAT({bold=255 " + style +
                                          "}) 'a' CHARFORMAT({" + style + "}) 'b'"));
  // For a style that isn't defined, the second paragraph must again get the whole format, without
  // another attempt to send the style.
  getResult_ = [](const flt::Code& code) { return code.code == TF_PARA_STYLE ? TFERR_NOT_DEFINED : 0; };
  EXPECT_THAT(Of({text[1], text[1]}), testing::ContainsRegex("RECORD_NEW PARAFORMAT[^)]*leftIndent=720"));
  // The import ends with the first text. ReadBytes() also checks that no code follows a negative
  // answer.
  getResult_ = [](const flt::Code& code) { return code.code == TF_TEXT ? TFERR_FILE : 0; };
  EXPECT_THAT(Of(text), testing::EndsWith("'a' => -903"));
}

TEST_P(TextTest, SendsStylesAndInformationFirst) {
  // The place in the list determines the meaning: the third string is the title, the fourth the
  // subject and the seventh the author.
  DocumentBuilder document{
      .version = version_, .text = {{u"a\r"}}, .information = {"", "", "Roses", "Garden", "", "", "Jane"}};
  const std::string information = "AUTHOR(-, 3) 'Jane' END_RESOURCE SUBJECT(-, 3) 'Garden' END_RESOURCE";
  // With this option, only styles and information are sent, so the text 'a' is missing.
  EXPECT_EQ(Codes(document, "Stylesheet=1"), information);
  EXPECT_EQ(Codes(document, "UseTitle=1"),
            (version_ == kWord97 ? "TITLE('Roses', 3) " : "") + information + " 'a'");

  // Heading 1 is based on Heading 2, which is based on Heading 1.
  document.styles[kHeading1] = {"Heading 1", 1, 1, kHeading2};
  std::string defined;
  // The printer hides the codes of definitions, so they are collected here. The string "LPC-F" is
  // indexed with the distance from the first of these codes: L for levels, P for paragraphs, C for
  // characters and F for fields.
  getResult_ = [&](const flt::Code& code) {
    if (code.code >= TF_DEFINE_LEVEL_STYLE && code.code <= TF_DEFINE_FIELD)
      defined += "LPC-F"[code.code - TF_DEFINE_LEVEL_STYLE] + (":" + std::string(code.Name()) + ",");
    return 0;
  };
  Codes(document, "Revisions=1;NoStyleDefinitions=1");
  EXPECT_EQ(defined, "");
  Codes(document, "Revisions=1;NormalCharStyle=1");
  const std::string later = "C:Default Paragraph Font,C:Strong,P:Quote,L:Heading 1,L:Heading 2,";
  // The index is the version, so the order must match that of the enumeration. Word 2.0 has no
  // character styles and lowercase headings.
  const std::string styles[] = {"L:Normal Level,P:Quote,L:heading 1,L:heading 2,", "L:Normal Level," + later,
                                "L:," + later};
  EXPECT_EQ(defined, styles[version_] + "F:RevisionAdd,F:RevisionDelete,");
}

TEST_P(TextTest, NamesFileThatCannotBeRead) {
  const std::string refused = version_ == kWord97 ? " => -905" : " => -1";
  // For Word 97, the flag 4 matters only together with changes, so `changes` isn't empty here.
  // PiecesTest covers the flag alone.
  for (const auto& [flag, reason] : {std::pair<uint16_t, const char*>{4, "aved"}, {0x100, "encrypted"}}) {
    EXPECT_EQ(Codes({.version = version_, .text = {{u"a\r"}}, .flags = flag, .changes = "x"}), refused);
    EXPECT_THAT(TakeLog(), ElementsAre(testing::AllOf(HasSubstr("'input.doc'"), HasSubstr(reason))));
  }
  for (const Version other : kVersions) {
    const std::string file =
        WriteTestFile("other.doc", DocumentBuilder{.version = other, .text = {{u"a\r"}}}.BuildFile());
    // One library reads Word 2.0 and 6, the other Word 97, so a file is its own if both versions
    // are on the same side of this border.
    const bool isOwn = (other == kWord97) == (version_ == kWord97);
    EXPECT_EQ(FindEntryPoint<FLTISMYFILEPROC>(version_, "FromFltIsMyFile_")(&tool_, nullptr, file.c_str()),
              isOwn);
    // A file for the other library must fail before the first code, so the result begins with the
    // error.
    EXPECT_EQ(ReadBytes(version_, Get(file)).starts_with(" => -"), !isOwn);
  }
}

// Returns a document that contains every kind of content.
DocumentBuilder RichDocument(Version version) {
  // Notes, comments, boxes and bookmarks are assigned by order, so the main text needs as many
  // marks as the lists have entries: two footnotes, one comment, one text box and one bookmark.
  const std::string cell = MakeInTableModifier(version);
  return {.version = version,
          .text = {{BOOKMARK u"Title\r", "", "", kHeading1},
                   {u"Some \x13 REF One \x14linked\x15 text\x02 and"},
                   {u" bold\x05\r\r", MakeBoldModifier(version)},
                   {u"gone\r", MakeDeletedModifier(version)},
                   {u"\fa\x02\ab\rc\a", "", cell},
                   MakeRowEnd(version, {0, 500, 900}, {1, 2}),
                   {u"d\ae\a", "", cell},
                   MakeRowEnd(version, {0, 700, 900}),
                   {u"\x08quoted" SECTION u"\x13SYMBOL 65\x15last\r", "", "", kQuote}},
          .footnotes = {{{u"\x02one\r"}}, {{u"\x02\x13PAGE\x14two\x15\r"}}},
          .comments = {{{u"why\r"}}},
          .textBoxes = {{{u"boxed\r\r"}}},
          .headerTextBoxes = {{{u"framed\r\r"}}},
          .headers = {{}, {{u"he\x08ad\r\r"}}},
          .bookmarks = {"One"},
          .information = {"", "", "", "Garden"}};
}

TEST_P(TextTest, LogsDamageAndBalancesCodes) {
  const std::string file = RichDocument(version_).BuildFile();
  // A fixed seed for each version makes every failure repeatable, and SCOPED_TRACE() shows its
  // round.
  std::mt19937 random(version_);
  for (int round = 0; round < 600; ++round) {
    SCOPED_TRACE(round);
    // Every tenth round cuts the file off at a random place. The other rounds change 1 to 9 bytes.
    std::string damaged = round % 10 ? file : file.substr(0, random() % file.size());
    for (int changes = round % 10; changes > 0;) {
      // Excludes the last byte, because the change below can affect the byte after `place`.
      const size_t place = random() % (file.size() - 1);
      if (!file[place] && random() % 16) continue;  // skips most zeros, because most of the file is padding
      // Half of the values are below 22, the range of the control characters in the text, as they
      // reach more code than arbitrary bytes. Changing the next byte also reaches zeros behind
      // other values.
      damaged[place + random() % 2] = static_cast<char>(random() % 2 ? random() : random() % 22);
      --changes;
    }
    const bool hasFailed =
        ReadBytes(version_, damaged, round % 2 ? "Revisions=1" : "").find(" => -") != file.npos;
    const std::vector<std::string> log = TakeLog();
    // Damage may remain unnoticed, but if the import fails, the last message must name the file.
    // ReadBytes() has already checked the balance of the codes.
    ASSERT_TRUE(!hasFailed || (!log.empty() && log.back().find("input.doc") != file.npos));
  }
}

class PiecesTest : public ReaderFixture {};

TEST_F(PiecesTest, ImportsFilesWithFastSaveFlagButNoChanges) {
  // With the flag but without stored changes, the file is complete, so it must not be refused like
  // the one in NamesFileThatCannotBeRead.
  EXPECT_EQ(Codes({.text = {{u"a\r"}}, .flags = 4}), "'a'");
}

TEST_F(PiecesTest, PiecesDoNotAffectTheResult) {
  // Shows all formats and definitions, so that the comparison includes them. Only the status
  // updates are left out.
  printer_.hiddenCodes = {TF_STATUS_UPDATE};
  DocumentBuilder document = RichDocument(kWord97);
  const std::string whole = Codes(document);
  // Ensures that the comparison isn't between two imports that both lost the contents.
  EXPECT_THAT(whole, HasSubstr("'boxed'"));
  std::mt19937 random(1);
  for (int round = 0; round < 100; ++round) {
    document.pieceStarts.resize(1 + round / 2);
    // Uses 1 to 50 cuts in the course of the test. Duplicates and positions behind the text are
    // allowed, because the builder removes them. Every other piece has 16-bit characters, so a cut
    // changes the encoding as well as the order.
    for (uint32_t& cut : document.pieceStarts) cut = random() % 150;
    ASSERT_EQ(Codes(document), whole) << testing::PrintToString(document.pieceStarts);
  }
}

TEST(DateTest, SpecialCharactersShowDateAndTime) {
  std::string all;
  // Tries all characters below '0' and collects those that stand for a date or time, so an
  // additional or missing one changes the result too.
  for (char16_t character = 0; character < '0'; ++character)
    if (const std::string text = DateFormat(character, {{1, 5, 2004}, {15, 7, 9}}); !text.empty())
      all += text + '|';
  EXPECT_EQ(all,
            "Mon, Jan 5, 2004|3:07:09|Mon|Monday|5|3|03|7|07|9|PM|3:07:09|January 5, 2004|1/5/4|1|2004|4|Jan|"
            "January|3:07|Monday, January 5, 2004|");
  // Midnight must be shown as 12 in the 12-hour format, not as 0.
  EXPECT_EQ(DateFormat(38, {{1, 5, 2004}, {0, 7, 9}}), "12:07");
}

}  // namespace
}  // namespace word::test
