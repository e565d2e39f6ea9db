// Tests for tables, numbering and modifiers (stored format changes), which each reader implements in its own
// way.
#include <random>

#include "filters/word/testing/reader_fixture.h"

namespace word::test {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;

// These tests build small Word documents in memory, have them converted, and compare the resulting
// codes, written out as text, with what is expected. Formats go in as stored modifiers on spans,
// styles, rows or list levels, so the version must match the form of the modifiers. ShowCodes and
// HideCodes choose the codes that appear in the text and have to come before the conversion. Of
// serves tests that need nothing but text, while Codes takes a whole document with its styles,
// tables and options. Messages gather in a log, which TakeLog empties so that the next check
// starts afresh.
class FormatsTest : public ReaderFixture {
 protected:
  // One row of a table of cases: the stored bytes, and the text expected between the braces of the
  // format code. Rows that leave out the style use number 0.
  struct Case {
    Version version;
    std::string modifiers, format;
    uint16_t style = 0;
  };

  std::string Of(const Spans& text, Version version = kWord97) {
    return Codes({.version = version, .text = text});
  }
};

// Operand 0x81 reverses what the style says: on a plain style it gives bold=255, but in the italic
// Quote style italic=0. Sizes are stored in half-points and expected in twentieths of a point, so
// 40 becomes 400. Reducing the standard size of 200 by 30 half-points would go below zero, and 80
// is expected instead. Highlighting wins over shading even when the shading comes later, and an
// unknown colour number such as 17 counts as automatic.
TEST_F(FormatsTest, CharacterModifiersBecomeFormats) {
  // The Strong style is bold itself, so the reversing operand after it must yield bold=0. This
  // shows that the reversal looks at the character style and not just at the paragraph style.
  const std::string strong = MakeModifier(0x4A30, kStrong);
  const Case kCases[] = {
      {kWord97, MakeModifier(0x0835, 0x81) + MakeModifier(0x0836, 0x81), "bold=255 italic=0", kQuote},
      {kWord97, strong + MakeModifier(0x0835, 0x81), "bold=0"},
      {kWord97, MakeModifier(0x2A3E, 3) + MakeModifier(0x2A53, 1), "underline=2 strikeout=255"},
      {kWord97, MakeModifier(0x4A43, 24) + MakeModifier(0x2A48, 1), "size=180 offset=-120"},
      {kWord97, MakeModifier(0x2A48, 2), "size=320 offset=80", kHeading2},
      {kWord97, MakeModifier(0xCA4A, PackWords({-30})) + MakeModifier(0x4845, 6), "size=80 offset=-60"},
      {kWord97, MakeModifier(0x4A4D, 50) + MakeModifier(0x4A4F, 1),
       "font='Symbol' family=1 charSet=3 size=300"},
      {kWord97, MakeModifier(0x2A42, 9) + MakeModifier(0x2A0C, 7), "color=0x800000 backColor=0xFFFF"},
      {kWord97, MakeModifier(0x2A0C, 7) + MakeModifier(0x4866, 8 << 10 | 6), "backColor=0xFFFF"},
      {kWord97, MakeModifier(0x2A42, 8) + MakeModifier(0x0858, 1), "color=0x1000000"},
      {kWord97, MakeModifier(0x2A42, 17) + MakeModifier(0x4866, 8 << 10 | 6),
       "color=0x1000000 backColor=0x7F7FFF"},
      {kWord97,
       MakeModifier(0x2A42, 6) + MakeModifier(0x6870, 0x66FF) +
           MakeModifier(0xCA71, PackLongs({255 << 24, 0xE0FFE0}) + PackWords({0})),
       "color=0x66FF backColor=0xE0FFE0"},
      {kWord6, PackBytes({85, 0x81, 94, 3, 99, 25, 0, 104, 2}), "bold=0 underline=1 size=240 offset=125",
       kHeading1},
      {kWord6, PackBytes({98, 6, 77, 1, 7, 93, 9, 0}),
       "font='Times New Roman' family=1 charSet=1 color=0xFF backColor=0xFFFF"},
      {kWord2, PackWords({2, 0x1D, 0, 28, 0x2200, 0xFA}),
       "italic=255 underline=1 size=280 color=0xFF0000 offset=60"},
  };
  ShowCodes({TF_CHARFORMAT});
  for (const auto& [version, modifiers, format, style] : kCases) {
    // Heading 2 gets its size of 40 half-points only in Word 97 documents, because that modifier
    // has the two-byte code of that version. The case with lowered text depends on it: 400 becomes
    // 320, with an offset of 80.
    const DocumentBuilder document{
        .version = version,
        .text = {{u"x\r", modifiers, "", style}},
        .styles = {{kHeading2, {"Large", 2, 1, 0, "", version == kWord97 ? MakeModifier(0x4A43, 40) : ""}}}};
    // The closing brace belongs to the expected text, so a property too many at the end fails the
    // test just like a missing one.
    EXPECT_THAT(Codes(document), HasSubstr("CHARFORMAT({" + format + "}) 'x'"));
  }
  EXPECT_THAT(TakeLog(), IsEmpty());
}

// Values that equal those of the style are left out: Quote already has a left indent of 720, so
// setting 720 again yields nothing. Taking 900 off that indent would give -180, and 0 is expected.
// A first line indented by -360 gets a tab at 720, where the other lines begin. Line spacing of
// 480 is a multiple, 480 / 240 = 2, while -480 means an exact height of 480.
TEST_F(FormatsTest, ParagraphModifiersBecomeFormats) {
  // The tabs are stored out of order, at 900, 300 and 600, to show that they come out sorted. A
  // case below then deletes position 590 with a tolerance of 20, which removes the tab at 600 and
  // leaves 300 and 900.
  const std::string tabs =
      MakeModifier(0xC60D, PackBytes({0, 3}) + PackWords({900, 300, 600}) + PackBytes({0x0A, 4, 1}));
  const Case kCases[] = {
      {kWord97,
       MakeModifier(0x2403, 2) + MakeModifier(0x6412, 1 << 16 | 360) + MakeModifier(0xA413, 120) +
           MakeModifier(0x2406, 1),
       "alignment=2 lineSpacing=32769 spaceBefore=120 keepWithNext=1"},
      {kWord97, MakeModifier(0x2403, 0) + MakeModifier(0x840F, 720) + MakeModifier(0xA413, 120),
       "spaceBefore=120", kQuote},
      {kWord97, MakeModifier(0x6412, -480 & 0xFFFF), "lineHeight=480"},
      {kWord97, MakeModifier(0x6412, 480) + MakeModifier(0x6412, 1 << 16 | 480), "lineSpacing=2"},
      {kWord97, MakeModifier(0x8411, -360), "firstIndent=-360 tabs=[{position=720}]", kQuote},
      {kWord97, MakeModifier(0x4610, -900), "leftIndent=0", kQuote},
      {kWord97,
       tabs + PackWords({0xC615}) + PackBytes({255, 1}) + PackWords({590, 20}) + PackBytes({0}) +
           MakeModifier(0x840E, 5),
       "rightIndent=5 tabs=[{position=300} {position=900 kind=34}]"},
      {kWord97,
       MakeModifier(0x6424, PackBytes({4, 3, 6, 34})) + MakeModifier(0x6426, PackBytes({4, 3, 6, 34})) +
           MakeModifier(0x6425, -1),
       "topBorder={space=40 width=30 color=0xFF} bottomBorder={space=40 width=60 color=0xFF}"},
      {kWord97, MakeModifier(0xC650, PackLongs({0x123456}) + PackBytes({4, 1, 2, 0})),
       "bottomBorder={space=40 width=10 color=0x123456}"},
      {kWord97, MakeModifier(0x442D, 0) + MakeModifier(0x840F, -200),
       "leftIndent=-200 shade={pattern=1 color=0x1000000}"},
      {kWord97, MakeModifier(0x442D, -1), "shade={pattern=1 color=0x1000000}"},
      {kWord97, MakeModifier(0x6646, 0), "alignment=1"},
      {kWord6, PackBytes({47, 0, 0, 17}) + PackWords({-200}), "shade={pattern=1 color=0x1000000}"},
      {kWord6, PackBytes({20}) + PackWords({-480, 0}), "lineHeight=480"},
      {kWord6, PackBytes({20}) + PackWords({480, 1}), "lineSpacing=2"},
      {kWord6, PackBytes({47, 7 << 5, 0}), "shade={pattern=1 color=0xFFFF}"},
      {kWord6, PackBytes({40, 0x3A, 0}), "bottomBorder={width=180 color=0x1000000}"},
      {kWord2, PackBytes({5, 1, 20, 0xE0, 1, 30, 0x49, 0}),
       "alignment=1 lineSpacing=2 topBorder={width=60 color=0x1000000}"},
  };
  ShowCodes({TF_PARAFORMAT});
  // The list of modifiers in the stream "Data" refers to itself, which must not cause an endless loop.
  const std::string data = PackWords({9}) + MakeModifier(0x2403, 1) + MakeModifier(0x6646, 0);
  for (const auto& [version, modifiers, format, style] : kCases) {
    EXPECT_THAT(Codes({.version = version, .text = {{u"x\r", "", modifiers, style}}, .data = data}),
                HasSubstr("PARAFORMAT({" + format + "}) 'x'"));
  }
  EXPECT_THAT(TakeLog(), IsEmpty());
  // With this option the alignment is written even though it is 0, which the cases above leave out
  // as no change from the style.
  EXPECT_THAT(Codes({.text = {{u"x\r", "", MakeModifier(0x2403, 0)}}}, "NoStyleDefinitions=1"),
              HasSubstr("PARAFORMAT({alignment=0}) 'x'"));
  // Default tabs are added at multiples of the tab width, but just after the last tab of the
  // paragraph. With a width of 400 and a last tab at 900, they start at 1200; 400 and 800 are
  // skipped.
  EXPECT_THAT(Codes({.text = {{u"x\r", "", tabs}}, .tabWidth = 400}),
              HasSubstr("kind=34} {position=1200} {position=1600}"));
}

// Word draws one box around neighbouring paragraphs whose borders and indents agree. Inside a box
// the space between paragraphs must become space of the borders, or there would be a gap in the
// lines at the sides. So the space of 50 after 'a' turns up in its bottom border, and the 40
// before 'b' in its top border.
TEST_F(FormatsTest, ParagraphsWithTheSameBordersShareABox) {
  ShowCodes({TF_PARAFORMAT});
  for (const Version version : {kWord6, kWord97}) {
    const bool isNew = version == kWord97;
    std::string box =
        isNew ? MakeModifier(0xA413, 40) + MakeModifier(0xA414, 50) : PackBytes({21, 40, 0, 22, 50, 0});
    // The four sides have consecutive codes in both forms, 0x6424 to 0x6427 and 38 to 41, so
    // adding the side is enough.
    for (const uint16_t side : {0, 1, 2, 3})
      box += isNew ? MakeModifier(0x6424 + side, PackBytes({6, 1, 0, 0})) : PackBytes({38 + side, 0x09, 0});
    // The line between paragraphs is twice as wide as the others, 30 instead of 15, so that the
    // result shows which one was used. The other indent makes 'c' and 'd' a box of their own.
    const std::string between =
                          isNew ? MakeModifier(0x6428, PackBytes({12, 1, 0, 0})) : PackBytes({42, 0x0A, 0}),
                      moved = isNew ? MakeModifier(0x840F, 9) : PackBytes({17, 9, 0}),
                      line = "{width=15 color=0x1000000}";
    const auto format = [&](const std::string& spaces, const std::string& top, const std::string& bottom) {
      return "PARAFORMAT({" + spaces + " leftBorder=" + line + " topBorder=" + top + " rightBorder=" + line +
             " bottomBorder=" + bottom + "}) ";
    };
    // 'b' closes the first box with a full bottom line and 'c' opens the second one with a top
    // line, because their indents differ. The line between paragraphs appears once, as the bottom
    // border of 'c'.
    EXPECT_EQ(
        Codes({.version = version, .text = {{u"a\rb\r", "", box}, {u"c\rd\r", "", box + moved + between}}}),
        format("spaceBefore=40", line, "{space=50}") + "'a' RECORD_NEW " +
            format("spaceAfter=50", "{space=40}", line) + "'b' RECORD_NEW " +
            format("spaceBefore=40 leftIndent=9", line, "{space=50 width=30 color=0x1000000}") +
            "'c' RECORD_NEW " + format("spaceAfter=50 leftIndent=9", "{space=40}", line) + "'d'");
  }
}

// The modifier 0x246D drops the space towards a neighbour of the same style. 'a' keeps its 90
// before and 'c' its 60 after, since 'd' has another style; 'b' has neighbours of its own style on
// both sides and keeps neither.
TEST_F(FormatsTest, OmitsSpaceBetweenParagraphsOfTheSameStyle) {
  const std::string item = MakeModifier(0xA413, 90) + MakeModifier(0xA414, 60) + MakeModifier(0x246D, 1);
  ShowCodes({TF_PARAFORMAT});
  HideCodes({TF_PARA_STYLE});
  EXPECT_EQ(Of({{u"a\r", "", item}, {u"b\r", "", item}, {u"c\r", "", item}, {u"d\r", "", "", kQuote}}),
            "PARAFORMAT({spaceBefore=90}) 'a' RECORD_NEW PARAFORMAT({}) "
            "'b' RECORD_NEW PARAFORMAT({spaceAfter=60}) 'c' RECORD_NEW PARAFORMAT({}) 'd'");
}

// The definition holds bold and nothing inherited, so that the style leaves the font and size of
// the paragraph alone. The style is closed at the end of a paragraph and opened again in the next.
// Style 99 is not defined, and its text is written without a style.
TEST_F(FormatsTest, CharacterStylesContainOnlyTheirOwnFormats) {
  ShowCodes({TF_DEFINE_CHAR_STYLE});
  const std::string strong = MakeModifier(0x4A30, kStrong);
  EXPECT_EQ(
      Of({{u"a\rb", strong}, {u"c\r", MakeModifier(0x4A30, 99)}}),
      "DEFINE_CHAR_STYLE('Strong', {char={bold=255}}) CHAR_STYLE('Strong') 'a' END_CHAR_STYLE('Strong') "
      "RECORD_NEW CHAR_STYLE('Strong') 'b' END_CHAR_STYLE('Strong') 'c'");
}

// LibreOffice creates styles with such names for the labels of its lists. They are not defined as
// styles, but their formats must not get lost: the 16 half-points arrive as size=160 directly on
// the text.
TEST_F(FormatsTest, LeavesOutListLabelStyles) {
  ShowCodes({TF_DEFINE_CHAR_STYLE, TF_CHARFORMAT});
  EXPECT_EQ(Codes({.text = {{u"a"}, {u"b\r", MakeModifier(0x4A30, kStrong)}},
                   .styles = {{0, {"Normal", 0, 1, 0xFFF}},
                              {kStrong, {"ListLabel 12", 0xFFE, 2, 10, "", MakeModifier(0x4A43, 16)}}}}),
            "CHARFORMAT({}) 'a' CHARFORMAT({size=160}) 'b'");
}

// Note names a character style as its base. The size and offset of that style must not reach it;
// the expected size of 300 is that of Normal, 30 half-points.
TEST_F(FormatsTest, IgnoresCharacterStyleAsBaseOfParagraphStyle) {
  ShowCodes({TF_DEFINE_PARA_STYLE});
  EXPECT_EQ(
      Codes({.text = {{u"a\r"}},
             .styles = {{0, {"Normal", 0, 1, 0xFFF, "", MakeModifier(0x4A43, 30)}},
                        {kStrong,
                         {"Mark", 0xFFE, 2, 10, "", MakeModifier(0x4A43, 16) + MakeModifier(0x4845, 6)}},
                        {kQuote, {"Note", 0xFFE, 1, kStrong}}}}),
      "DEFINE_PARA_STYLE('Note', {char={font='Times New Roman' family=1 charSet=1 size=300} "
      "para={lineSpacing=1}}) 'a'");
}

// The unknown code occurs in two spans but may fill the log with one message only. Known modifiers
// without a counterpart stay silent. In the Word 6 case the operand of 97 takes two bytes; a wrong
// length would make the reader lose its place and miss the 210 after it.
TEST_F(FormatsTest, LogsUnknownModifiersOnce) {
  const std::string later = MakeModifier(0x6870, 0xFF) + MakeModifier(0x6816, 1),
                    unknown = MakeModifier(0x29F0, 1);
  Of({{u"a", later + unknown}, {u"b\r", unknown, MakeModifier(0x2461, 1)}});
  EXPECT_THAT(TakeLog(), ElementsAre(HasSubstr("'29F0'")));
  Of({{u"a", PackBytes({210})}, {u"b\r", PackBytes({97, 9, 4, 210})}}, kWord6);
  EXPECT_THAT(TakeLog(), ElementsAre(HasSubstr("#210")));
}

// A paragraph may refer to a style that the document lacks. Its text must still be imported, with
// a warning as the one trace.
TEST_F(FormatsTest, MissingStyleIsOnlyWarning) {
  EXPECT_EQ(Codes({.text = {{u"a\r", "", "", 999}}}), "'a'");
  EXPECT_THAT(TakeLog(), ElementsAre(testing::StartsWith("Warning Wd97In:3137")));
}

TEST_F(FormatsTest, ReplacesUnsupportedCharactersWithSimilarOnes) {
  EXPECT_EQ(Of({{u"\u0107\u2019\uF0B7\u4E2D\U00010332\u010D"},
                {u"\xD2", MakeModifier(0xEA08, 0x10001)},
                {u"\xE9", MakeModifier(0xEA08, 1)},
                {u" ", MakeModifier(0x0855, 1)},
                {u"(", MakeModifier(0x6A09, PackWords({1, 0xF061}))},
                {u"ab\xE9\u0161\u0119\u03C9\r", MakeModifier(0x083B, 1)}}),
            "'c\\x92\\xB7??c\\x93\\xE9 aAB\\xC9\\x8AE\\xD9'");
  EXPECT_THAT(TakeLog(), ElementsAre(HasSubstr("2 characters")));
}

TEST_F(FormatsTest, WritesOtherScriptsInSeparateFonts) {
  ShowCodes({TF_CHARFORMAT});
  EXPECT_EQ(Of({{u"\u2211=\u041F\u0440 \u2014 \u044F\u0301\xE9\r"}}),
            "CHARFORMAT({}) CHARFORMAT({font='Symbol' family=1 charSet=3}) '\\xE5' CHARFORMAT({}) '=' "
            "CHARFORMAT({font='Times New Roman' family=1 charSet=204}) '\\xCF\\xF0 \\x97 \\xFF' "
            "CHARFORMAT({}) '\\xE9'");
  // A letter and a combining accent are joined where Windows-1252 has the result, as for \xFC and
  // \xE9. For c with an acute accent it has none, so the bare letter remains.
  EXPECT_THAT(Of({{u"u\u0308e\u0301 c\u0301\r"}}), EndsWith("'\\xFC\\xE9 c'"));
  // Raised and lowered digits become ordinary ones with a smaller size and an offset. A fraction
  // after a digit needs a space before it, because 1 and 1/3 would otherwise read as 11/3.
  EXPECT_EQ(Of({{u"10\u207B\u00B3 1\u2153 x\u2082\r"}}),
            "CHARFORMAT({}) '10' CHARFORMAT({size=160 offset=-100}) '-3' CHARFORMAT({}) ' 1 1/3 x' "
            "CHARFORMAT({size=160 offset=40}) '2'");
  // The digit and the fraction are in spans with different formats here. The space is still
  // needed, so the previous character has to be remembered across spans.
  EXPECT_THAT(Of({{u"1", MakeModifier(0x0835, 1)}, {u"\u2153\r"}}), EndsWith("' 1/3'"));
}

// Byte \xF8 stands for another letter in each of the three fonts. With character set 238 it is an
// r with a caron and loses the caron, and with 204 it is a Cyrillic letter, whose capital is \xD8.
// Decoding must therefore wait until the font of the span is known.
TEST_F(FormatsTest, DecodesOlderTextByCharacterSetOfFont) {
  ShowCodes({TF_CHARFORMAT});
  std::string fonts;
  // Each entry starts with the number of bytes that follow, here 7. The table as a whole starts
  // with its length, which includes the two bytes of that length: 2 + 3 * 8 = 26.
  for (const int charSet : {0, 238, 204}) fonts += PackBytes({7, 0x10, 0, 0, charSet, 0, 'F', 0});
  const auto in = [](int font) { return PackBytes({93, font, 0}); };
  EXPECT_EQ(Codes({.version = kWord6,
                   .text = {{u"\xF8", in(0)}, {u"\xF8\xE9", in(1)}, {u"\xF8\r", in(2) + PackBytes({91, 1})}},
                   .tables = {{15, PackWords({2 + std::ssize(fonts)}) + fonts}}}),
            "CHARFORMAT({font='F' family=1 charSet=1}) '\\xF8' CHARFORMAT({font='F' family=1}) 'r\\xE9' "
            "CHARFORMAT({font='F' family=1 charSet=204}) '\\xD8'");
}

// The font must always be sent, because the infobase may already have a style with the same name and another
// font.
TEST_F(FormatsTest, SetsFontForOtherScriptsEvenIfStyleSetsIt) {
  ShowCodes({TF_CHARFORMAT, TF_DEFINE_PARA_STYLE});
  // This is font 0, which applies to the text as well as to the name of the style. Byte \xDF is
  // therefore a Cyrillic letter in both, and the name cannot be written in Windows-1252.
  const std::string fonts = PackBytes({7, 0x10, 0, 0, 204, 0, 'F', 0});
  EXPECT_EQ(
      Codes({.version = kWord6,
             .text = {{u"\xDF\r", "", "", kQuote}},
             .styles = {{kQuote, {"\xDF"}}},
             .tables = {{15, PackWords({2 + std::ssize(fonts)}) + fonts}}}),
      "DEFINE_PARA_STYLE('? 6158', {char={font='F' family=1 size=200} para={lineSpacing=1}}) PARA_STYLE('? "
      "6158') CHARFORMAT({font='F' family=1 charSet=204}) '\\xDF'");
}

// The same name is used for a style, a bookmark and a reference. It must be encoded alike in each
// place, or the link would not find its destination. The literal is split after \x14 because the c
// would otherwise count as a further hexadecimal digit.
TEST_F(FormatsTest, EncodesNamesOutsideWindows1252) {
  EXPECT_EQ(Codes({.text = {{u"a\r", "", "", kQuote},
                            {BOOKMARK u"b \x13REF \u0413\x14"
                                      u"c\x15\r"}},
                   .bookmarks = {"\u0413"},
                   .styles = {{kQuote, {"\u0413"}}}}),
            "PARA_STYLE('? 3de4') 'a' RECORD_NEW JUMPDEST('? 3de4') 'b ' JUMP_LINK({destination='? 3de4'}) "
            "'c' END_LINK");
}

// Both names would be the same where case does not count, so the second one gets a number in
// front. Paragraphs must use the changed name as well.
TEST_F(FormatsTest, KeepsStylesWhoseNamesDifferOnlyInCase) {
  EXPECT_EQ(Codes({.text = {{u"a\r", "", "", kQuote}, {u"b\r", "", "", 20}},
                   .styles = {{kQuote, {"Caption"}}, {20, {"caption"}}}}),
            "PARA_STYLE('Caption') 'a' RECORD_NEW PARA_STYLE('2 caption') 'b'");
}

// Fields whose source is out of reach during the import keep the result that Word stored last.
// Their instructions must not show up in the text, nor may they cause messages.
TEST_F(FormatsTest, ShowsLastResultOfExternalFields) {
  EXPECT_EQ(Of({{u"\x13LINK Excel.Sheet a.xls\x14total\x15 \x13"
                 u"DOCVARIABLE Court\x14"
                 u"Appeal\x15 "
                 u"\x13 ADDIN EN.CITE\x14Smith\x15 \x13"
                 u"ADDRESSBLOCK\x14"
                 u"Rome\x15\r"}}),
            "'total Appeal Smith Rome'");
  EXPECT_EQ(Codes({.text = {{u"\x13 ADDIN ZOTERO_ITEM {}\x14Smith\x15.\r"}}, .isFromLibreOffice = true}),
            "'Smith.'");
  EXPECT_THAT(TakeLog(), IsEmpty());
}

// The first address looks like a command but must end up as a web link, which does not start a
// program. A place given with \l is appended after a number sign, or becomes a jump within the
// document when there is no address. Without a stored result, the address itself serves as the
// text.
TEST_F(FormatsTest, NeverTurnsHyperlinksIntoProgramLinks) {
  EXPECT_EQ(
      Of({{u"\x13HYPERLINK \"rm -r c:\\\\x\" \\l \"top\" \\o tip\x14here\x15\x13HYPERLINK \\l "
           u"Intro\x14there\x15"
           u"\x13HYPERLINK a.htm\x15\x13HYPERLINK #end\x14z\x15\r"}}),
      "WWW_URL_LINK('rm -r c:\\\\x#top') 'here' END_LINK JUMP_LINK({destination='Intro'}) 'there' END_LINK "
      "WWW_URL_LINK('a.htm') 'a.htm' END_LINK JUMP_LINK({destination='end'}) 'z' END_LINK");
}

// The text box is anchored in a cell, and its own table cannot become a second table there. Each
// of its cells turns into a line, and the one END_TABLE belongs to the outer table.
TEST_F(FormatsTest, ConvertsTableInTextBoxInCellToLines) {
  const std::string cell = MakeInTableModifier(kWord97);
  EXPECT_THAT(Codes({.text = {{u"\x08\a", "", cell}, MakeRowEnd(kWord97, {0, 9}), {u"\r"}},
                     .textBoxes = {{{u"x\ay\a", "", cell}, MakeRowEnd(kWord97, {0, 4, 8}), {u"\r"}}}}),
              HasSubstr(" 'x' END_PARA 'y' END_PARA END_PARA END_TABLE"));
}

// The edges of both rows together form three columns. 'b' spans the last two of them in the first
// row, and 'c' the first two in the second, where it is merged with the hidden cell. 0x1000000
// stands for one further column, and the 1 added in the first row marks it as a heading. Borders
// that match those of the table are not repeated in the cells.
TEST_F(FormatsTest, UnevenRowsShareOneGrid) {
  const std::string cell = MakeInTableModifier(kWord97), thin = PackBytes({4, 1, 1, 0}),
                    thick = PackBytes({16, 1, 1, 0});
  const auto lines = [&](const std::string& right) {
    // The fourth of the six lines is the one at the right. The second row has it thicker, so it
    // must appear as an exception at 'd', the last cell of that row.
    return MakeModifier(0xD605, thin + thin + thin + right + thin + thin);
  };
  ShowCodes({TF_CELLFORMAT});
  const std::string line = "Border={width=10}";
  EXPECT_EQ(Of({{u"a\ab\a", "", cell},
                MakeRowEnd(kWord97, {0, 1000, 2000}, {},
                           lines(thin) + MakeModifier(0x5400, 1) + MakeModifier(0x3404, 1)),
                {u"c\ahidden\ad\a", "", cell},
                MakeRowEnd(kWord97, {0, 1000, 1500, 2000}, {0x101, 2},
                           lines(thick) + MakeModifier(0x9407, -300) +
                               MakeModifier(0xD620, PackBytes({0, 1, 1}) + PackLongs({-1})))}),
            "BEGIN_TABLE({columns=[1000 500 500] alignment=2 padding=10 leftIndent=0 left" + line + " top" +
                line + " right" + line + " bottom" + line + " row" + line + " column" + line +
                "}, 0x1000) "
                "'a' CELLFORMAT({alignment=0}, 1) COLBRK 'b' CELLFORMAT({alignment=0}, 0x1000001) ROWBRK "
                "'c' CELLFORMAT({height=300 alignment=1 topBorder={}}, 0x1000000) COLBRK "
                "'d' CELLFORMAT({height=300 alignment=0 rightBorder={width=40}}) END_TABLE");
}

// 'a' could cover both rows below, but the third row has text in that place. To keep the text, the
// merged cell ends after one further row, which is the 0x10000, and 'text' gets a cell of its own.
TEST_F(FormatsTest, MergedCellsCoverEmptyCellsBelow) {
  const std::string cell = MakeInTableModifier(kWord97);
  const auto row = [](int first) { return MakeRowEnd(kWord97, {0, 100, 200}, {first}); };
  ShowCodes({TF_CELLFORMAT});
  EXPECT_THAT(Of({{u"a\ab\a", "", cell},
                  MakeRowEnd(kWord97, {0, 100, 200}, {0x60},
                             MakeModifier(0xD612, PackLongs({0, 0xCCCCCC}) + PackWords({0})) +
                                 MakeModifier(0xD620, PackBytes({0, 1, 1, 4, 1, 0, 0})) +
                                 MakeModifier(0xD61A, PackLongs({0x123456})) +
                                 MakeModifier(0xD62F, PackBytes({0, 1, 2}) + PackLongs({0x654321}) +
                                                          PackBytes({4, 1, 0, 0}))),
                  {u"\ac\a", "", cell},
                  row(0x20),
                  {u"text\ad\a", "", cell},
                  row(0x20)}),
              testing::EndsWith(
                  "'a' CELLFORMAT({alignment=0 leftBorder={width=10 color=0x654321} "
                  "topBorder={width=10 color=0x123456} "
                  "shade={pattern=1 color=0xCCCCCC}}, 0x10000) COLBRK 'b' CELLFORMAT({alignment=0}) ROWBRK "
                  "'c' CELLFORMAT({alignment=0}) ROWBRK "
                  "'text' CELLFORMAT({alignment=0}) COLBRK 'd' CELLFORMAT({alignment=0}) END_TABLE"));
}

// Sides are bits: 1 top, 2 left, 4 bottom, 8 right. The table has one value for top and bottom, so
// 100 and 40 give their mean of 70, while a top of 0 still gives 10. Left 108 and right 90 give a
// gap of 108, unless the older modifier 0x9602 states one.
TEST_F(FormatsTest, ReadsCellPadding) {
  const auto padding = [](int side, int twips) {
    return MakeModifier(0xD634, PackBytes({0, 1, side, 3}) + PackWords({twips}));
  };
  const std::string both = padding(1, 0) + padding(2, 108) + padding(8, 90);
  for (const auto& [modifiers, gap] : {std::pair{both, "gap=108 padding=10"},
                                       {MakeModifier(0x9602, 70) + both, "gap=70 padding=10"},
                                       {padding(15, 60), "gap=60 padding=60"},
                                       {padding(1, 100) + padding(4, 40), "padding=70"}})
    EXPECT_THAT(
        Of({{u"a\a", "", MakeInTableModifier(kWord97)}, MakeRowEnd(kWord97, {0, 100}, {}, modifiers)}),
        HasSubstr(gap));
}

// A paragraph mark ends an inner cell here, and a further modifier marks the end of the inner row.
// The cells of a row are joined by tabs. The empty cell before 'c' still needs its tab, or 'c'
// would move to the first column.
TEST_F(FormatsTest, ConvertsRowsOfNestedTablesToLines) {
  const std::string cell = MakeInTableModifier(kWord97), inner = cell + MakeModifier(0x244B, 1);
  const Span end{u"\r", "", inner + MakeModifier(0x244C, 1)},
      empty{u"\r", "", inner + MakeModifier(0x2403, 1)};
  ShowCodes({TF_PARAFORMAT});
  EXPECT_THAT(
      Of({{u"a\r", "", inner},
          {u"b\r", "", inner},
          end,
          empty,
          {u"c\r", "", inner},
          end,
          {u"d\a", "", cell},
          MakeRowEnd(kWord97, {0, 100})}),
      testing::EndsWith("PARAFORMAT({}) 'a' TAB 'b' END_PARA PARAFORMAT({alignment=1}) PARAFORMAT({}) "
                        "TAB 'c' END_PARA PARAFORMAT({}) 'd' END_TABLE"));
}

// An empty paragraph after a table is written with a space so that the blank line remains. It
// needs none when the paragraph is hidden or contains a page break.
TEST_F(FormatsTest, KeepsEmptyLineAfterTable) {
  const auto getEnd = [&](const Span& after) {
    const std::string codes =
        Of({{u"a\a", "", MakeInTableModifier(kWord97)}, MakeRowEnd(kWord97, {0, 100}), after, {u"b\r"}});
    return codes.substr(codes.find("END_TABLE"));
  };
  EXPECT_EQ(getEnd({u"\r"}), "END_TABLE ' ' RECORD_NEW 'b'");
  EXPECT_EQ(getEnd({u"\r", MakeModifier(0x083C, 1)}), "END_TABLE RECORD_NEW 'b'");  // hidden
  EXPECT_EQ(getEnd({u"\r\f"}), "END_TABLE PAGE_BREAK RECORD_NEW 'b'");
  EXPECT_EQ(getEnd({u"\f"}), "END_TABLE PAGE_BREAK RECORD_NEW 'b'");
}

// The middle cell begins and ends at 300. It must not become a column, and its empty text must be
// skipped without shifting 'b' to another cell.
TEST_F(FormatsTest, IgnoresCellsWithoutWidth) {
  const Span cells{u"a\a\ab\a", "", MakeInTableModifier(kWord97)},
      end = MakeRowEnd(kWord97, {0, 300, 300, 600}, {0, 0x20, 0});
  EXPECT_THAT(Of({cells, end, cells, end}),
              testing::EndsWith("'a' COLBRK 'b' ROWBRK 'a' COLBRK 'b' END_TABLE"));
}

TEST_F(FormatsTest, LimitsNumberOfCells) {
  const auto row = [&](int cells) {
    Spans text(cells, {u"x\a", "", MakeInTableModifier(kWord97)});
    std::vector<int> edges;
    for (int i = 0; i <= cells; ++i) edges.push_back(100 * i);
    text.push_back(MakeRowEnd(kWord97, edges));
    return Of(text);
  };
  // Columns 1 to 31 keep their width of 100. The last one takes cells 32 to 34 with a width of
  // 300, and their texts are joined with spaces, so nothing is lost.
  EXPECT_THAT(row(34), testing::AllOf(HasSubstr(" 100 300]"), HasSubstr("COLBRK 'x x x' END_TABLE")));
  EXPECT_THAT(TakeLog(), ElementsAre(HasSubstr("more than 32 columns")));
  std::string others;
  // The expected text begins with the x of cell 32, and the loop adds the other 38, for cells 33
  // to 70.
  for (int cell = 32; cell < 70; ++cell) others += " x";
  EXPECT_THAT(row(70), HasSubstr("COLBRK 'x" + others + "' END_TABLE"));
}

TEST_F(FormatsTest, JoinsCellEdgesThatAreCloseTogether) {
  const auto row = [](const std::vector<int>& edges) {
    return Spans{{std::u16string(edges.size() - 1, u'\a'), "", MakeInTableModifier(kWord97)},
                 MakeRowEnd(kWord97, edges)};
  };
  const auto codes = [&](const std::vector<std::vector<int>>& rows) {
    Spans text;
    for (const std::vector<int>& edges : rows) std::ranges::move(row(edges), std::back_inserter(text));
    return Of(text);
  };
  // Edges at 1000 and 1030 become one, as do 0 with -20 and 2000 with 1990. The edge at 1050 is
  // just as close, but must stay separate because the third row has a cell between 1000 and 1050.
  EXPECT_THAT(codes({{0, 1000, 2000}, {-20, 1030, 1990}, {0, 1000, 1050}}),
              testing::StartsWith("BEGIN_TABLE({columns=[1030 20 950] "));

  std::vector<std::vector<int>> dragged, different;
  // The fixed seed gives the same rows in each run, so a failure can be repeated.
  std::mt19937 random(1);
  for (int i = 0; i < 40; ++i) {
    std::vector<int>& edges = dragged.emplace_back();
    // Edges of the same column differ by less than 400, while neighbouring columns are at least
    // 1600 apart. The rows should thus share one grid of five columns.
    for (int edge = 0; edge <= 5; ++edge) edges.push_back(2000 * edge + random() % 400);
    // The middle edges are 600 apart and cannot be joined. The 40 rows together would need 41
    // columns, more than the 32 allowed, so the table has to be split.
    different.push_back({0, 1000 + 600 * i, 30000});
  }
  const auto count = [](std::string_view text, std::string_view code) {
    size_t found = 0;
    for (size_t at = 0; (at = text.find(code, at)) != text.npos; ++at) ++found;
    return found;
  };
  const std::string oneTable = codes(dragged), parts = codes(different);
  // Five cells in a row need four breaks, and the 40 rows stay in one table. The other rows have
  // two cells each, so their 40 breaks show that no cell got lost in the split.
  EXPECT_EQ(count(oneTable, "COLBRK"), 40 * 4) << oneTable;
  EXPECT_EQ(count(oneTable, "BEGIN_TABLE"), 1);
  EXPECT_EQ(count(parts, "COLBRK"), 40);
  // The parts must follow each other without space, so that they still look like one table.
  EXPECT_THAT(parts, testing::ContainsRegex("spaceAfter=0.* END_TABLE BEGIN_TABLE.*spaceBefore=0"));
}

// For Word 6 a new table starts where the edges change, instead of a grid for the whole. The line
// between rows then falls on the cut, so it has to become the bottom line of the first part and
// the top line of the second. The format is known only at the end of a part, hence the dash in
// BEGIN_TABLE.
TEST_F(FormatsTest, SplitsOlderTablesWhereRowsChange) {
  const std::string cell = MakeInTableModifier(kWord6),
                    lines = PackBytes({187}) + PackWords({0, 0, 0, 0, 0x49, 0});
  const Span narrow = MakeRowEnd(kWord6, {0, 500, 900}, {}, lines),
             wide = MakeRowEnd(kWord6, {0, 500, 1200}, {1, 2}, lines);
  const std::string none = "Border={}", line = "Border={width=15}";
  EXPECT_EQ(
      Of({{u"a\ab\a", "", cell}, narrow, {u"c\ad\a", "", cell}, narrow, {u"e\ahidden\a", "", cell}, wide},
         kWord6),
      "BEGIN_TABLE(-, 0x1000) 'a' COLBRK 'b' ROWBRK 'c' COLBRK 'd' "
      "END_TABLE({columns=[500 400] padding=10 spaceAfter=0 leftIndent=0 left" +
          none + " top" + none + " right" + none + " bottom" + line + " row" + line + " column" + none +
          "}) BEGIN_TABLE(-, 0x1000) 'e' "
          "END_TABLE({columns=[500 700] padding=10 spaceBefore=0 leftIndent=0 left" +
          none + " top" + line + " right" + none + " bottom" + none + " row" + line + " column" + none +
          "})");
}

// Returns a list level in its stored form. In its text, characters below 9 are placeholders for the numbers
// of the levels.
std::string ListLevel(int64_t format, std::u16string_view text, int64_t flags = 0,
                      const std::string& chp = {}, const std::string& pap = {}) {
  // Holds the positions of the placeholders in the text, counted from 1. For "\0.\1" these are 1
  // and 3. The stored form has nine such bytes, and unused ones are 0.
  std::string places;
  for (size_t i = 0; i < text.size(); ++i)
    if (text[i] < 9) places += static_cast<char>(i + 1);
  places.resize(9);
  // The length of the character modifiers comes before that of the paragraph modifiers, but the
  // modifiers themselves follow in the opposite order. The text comes last, after its length in
  // characters.
  return PackLongs({1}) + PackBytes({format, flags}) + places + PackBytes({1}) + PackLongs({0, 0}) +
         PackBytes({std::ssize(chp), std::ssize(pap), 0, 0}) + pap + chp + PackWords({std::ssize(text)}) +
         MakeWideText(text);
}

// Numbers follow the list and not the override, so items of overrides 1 and 3 count on together. A
// skipped level counts as 1, as in 2.1.01, and the next item of that level is then II.b. Deleted
// items do not count. The style numbers paragraphs at its own level unless they set number 0 or
// another level.
TEST_F(FormatsTest, NumbersListsLikeWord) {
  using namespace std::literals;
  // List 7 has nine levels, and list 8 has just one because of the flag in its last value. The
  // levels follow after both headers, and those of list 7 must be complete, or the bullet of list
  // 8 would be read as one of them.
  std::string lists =
      PackWords({2}) + PackLongs({7, 0, 0, 0, 0, 0, 0}) + PackLongs({8, 0, 0, 0, 0, 0, 1 << 16});
  // The suffix sv keeps the zero characters, at which an ordinary literal would end. Flag 4 of the
  // third level turns the numbers of higher levels into digits, so I.b is followed by 1.2.01.
  lists += ListLevel(1, u"\0."sv) + ListLevel(4, u"\0.\1"sv) + ListLevel(22, u"\0.\1.\2"sv, 4);
  // Flag 8 keeps this level from starting again after a higher one: -1 is followed by -2 although
  // VIII. comes between them.
  lists += ListLevel(0, u"-\3"sv, 8);
  for (int level = 4; level < 9; ++level) lists += ListLevel(0, u"");
  lists += ListLevel(23, u"\uF0B7", 0, MakeModifier(0x4A4F, 1));
  // There are three overrides, for lists 7, 8 and 7 again. The last one has a new start for its
  // first level, which is why its items are V. and VI. instead of III. and IV.
  const std::string overrides = PackLongs({3, 7, 0, 0, 0, 8, 0, 0, 0, 7, 0, 0, 1, 0, 0, 0, 5, 0x10});
  const auto item = [](int ilfo, int ilvl, const std::string& chp = {}) {
    return Span{u"\r", chp, MakeModifier(0x460B, ilfo) + MakeModifier(0x260A, ilvl)};
  };
  HideCodes({TF_RECORD_NEW, TF_END_PARA, TF_PARA_STYLE});
  DocumentBuilder document{
      .text = {item(1, 0),
               item(1, 1),
               item(1, 1, MakeDeletedModifier(kWord97)),
               item(1, 1),
               item(1, 2),
               item(2, 0),
               item(1, 0),
               item(1, 2),
               item(1, 1),
               item(3, 0),
               item(3, 0),
               item(4, 0),
               {u"\r", "", "", kQuote},
               {u"\r", "", MakeModifier(0x460B, 0), kQuote},
               {u"\r", "", MakeModifier(0x260A, 0), kQuote},
               item(1, 3),
               item(1, 0),
               item(1, 3)},
      .styles = {{kQuote, {"Numbered", 0xFFE, 1, 0, MakeModifier(0x460B, 1) + MakeModifier(0x260A, 1)}}},
      .tables = {{73, lists}, {74, overrides}}};
  EXPECT_EQ(Codes(document), "'I. I.a I.b 1.2.01 \\xB7 II. 2.1.01 II.b V. VI. VI.a VII. -1 VIII. -2 '");
  // The item with override 4, which does not exist, gets no number and causes this one message.
  EXPECT_THAT(TakeLog(), ElementsAre(HasSubstr("autonumber")));
  ShowCodes({TF_CHARFORMAT});
  EXPECT_THAT(Codes(document), HasSubstr("charSet=3}) '\\xB7 ' CHARFORMAT({})"));
}

// The text of a number needs the same choice of fonts as other text and keeps the bold of its
// level. Capitals set for the paragraph's text do not reach it: 'a' becomes 'A', but \xEB remains
// a small letter.
TEST_F(FormatsTest, SupportsAllScriptsInListNumbers) {
  using namespace std::literals;
  const std::string list = PackWords({1}) + PackLongs({7, 0, 0, 0, 0, 0, 1 << 16}) +
                           ListLevel(0, u"\u0413\u043B. \0"sv, 0, MakeModifier(0x0835, 1));
  ShowCodes({TF_CHARFORMAT});
  EXPECT_THAT(Codes({.text = {{u"a\r", MakeModifier(0x083B, 1), MakeModifier(0x460B, 1)}},
                     .tables = {{73, list}, {74, PackLongs({1, 7, 0, 0, 0})}}}),
              HasSubstr("CHARFORMAT({bold=255 font='Times New Roman' family=1 charSet=204}) '\\xC3\\xEB. 1 ' "
                        "CHARFORMAT({}) 'A'"));
}

// The level names a symbol font, but its bullet is an ordinary Unicode character. Its code \x95 is
// that of Windows-1252 and would show another sign in the symbol font, so a text font is expected.
TEST_F(FormatsTest, ShowsOrdinaryBulletsInSymbolFonts) {
  const std::string list = PackWords({1}) + PackLongs({7, 0, 0, 0, 0, 0, 1 << 16}) +
                           ListLevel(23, u"\u2022", 0, MakeModifier(0x4A4F, 1));
  ShowCodes({TF_CHARFORMAT});
  EXPECT_THAT(Codes({.text = {{u"a\r", "", MakeModifier(0x460B, 1)}},
                     .tables = {{73, list}, {74, PackLongs({1, 7, 0, 0, 0})}}}),
              HasSubstr("charSet=1}) '\\x95 '"));
}

TEST_F(FormatsTest, KeepsCheckMarksAndCheckBoxes) {
  ShowCodes({TF_CHARFORMAT});
  EXPECT_THAT(Codes({.text = {{u"\u2714 a\r"}}}),
              HasSubstr("CHARFORMAT({font='Wingdings' charSet=3}) '\\xFC' CHARFORMAT({}) ' a'"));
}

// The nearest source of an indent wins. The paragraph's own 99 beats the list, and the list beats
// a style that does not mention it. A style that sets both the list and an indent keeps its indent
// of 300, but an indent inherited from its base gives way to the list.
TEST_F(FormatsTest, ListIndentsOverrideStyleWithoutThatList) {
  const std::string list = PackWords({1}) + PackLongs({7, 0, 0, 0, 0, 0, 1 << 16}) +
                           ListLevel(23, u"-", 0, "", MakeModifier(0x840F, 1440));
  const Span inList{u"\r", "", MakeModifier(0x460B, 1), kQuote};
  DocumentBuilder document{.text = {inList, {u"\r", "", inList.pap + MakeModifier(0x840F, 99), kQuote}},
                           .tables = {{73, list}, {74, PackLongs({1, 7, 0, 0, 0})}}};
  ShowCodes({TF_PARAFORMAT});
  EXPECT_THAT(Codes(document), testing::ContainsRegex("leftIndent=1440.*leftIndent=99"));
  const std::string indent = MakeModifier(0x840F, 300);
  document.styles = {{kQuote, {"Item", 0xFFE, 1, 0, inList.pap + indent}}};
  EXPECT_THAT(Codes(document), Not(HasSubstr("leftIndent=1440")));
  document.styles = {{20, {"Indented", 0xFFE, 1, 0, indent}}, {kQuote, {"Item", 0xFFE, 1, 20, inList.pap}}};
  EXPECT_THAT(Codes(document), testing::ContainsRegex("leftIndent=1440.*leftIndent=99"));
}

// The first level has indents but no number. Its text starts at the left indent of 900, since the
// tab after the missing number would lead there. In the level below, the placeholder of the first
// level vanishes together with the dot after it, giving '1' instead of '.1'.
TEST_F(FormatsTest, OmitsNumbersOfLevelsWithoutNumber) {
  using namespace std::literals;
  std::string list = PackWords({1}) + PackLongs({7, 0, 0, 0, 0, 0, 0}) +
                     ListLevel(255, u""sv, 0, "", MakeModifier(0x840F, 900) + MakeModifier(0x8411, -300)) +
                     ListLevel(0, u"\0.\1"sv);
  for (int level = 2; level < 9; ++level) list += ListLevel(0, u"");
  ASSERT_EQ(list[2 + 28 + 15], 1);
  // The index skips the count of lists, one list header of 28 bytes, and the 15 bytes before this
  // field in the level. The assertion above catches a change of that layout.
  list[2 + 28 + 15] = 0;  // a tab follows the missing number
  const std::string inList = MakeModifier(0x460B, 1);
  ShowCodes({TF_PARAFORMAT});
  EXPECT_EQ(Codes({.text = {{u"a\r", "", inList}, {u"b\r", "", inList + MakeModifier(0x260A, 1)}},
                   .tables = {{73, list}, {74, PackLongs({1, 7, 0, 0, 0})}},
                   .isFromLibreOffice = true}),
            "PARAFORMAT({}) PARAFORMAT({leftIndent=900 firstIndent=-300 tabs=[{position=900}]}) "
            "PARAFORMAT({leftIndent=900 firstIndent=0}) 'a' RECORD_NEW PARAFORMAT({}) '1 b'");
}

// Lists 2 and 4 have items on the second level only, so in a document from LibreOffice they
// continue list 1: after 2 come 2.1 and 2.2. List 3 begins on the first level and stays on its
// own. In other documents each list counts by itself, which gives 1.1 for both.
TEST_F(FormatsTest, JoinsListsThatLibreOfficeHasSplit) {
  using namespace std::literals;
  std::string lists = PackWords({4}), overrides = PackLongs({4});
  for (int number = 1; number <= 4; ++number) {
    lists += PackLongs({number, 0, 0, 0, 0, 0, 0});
    overrides += PackLongs({number, 0, 0, 0});
  }
  for (int number = 1; number <= 4; ++number) {
    lists += ListLevel(0, u"\0"sv) + ListLevel(0, u"\0.\1"sv);
    for (int level = 2; level < 9; ++level) lists += ListLevel(0, u"");
  }
  overrides += PackLongs({0, 0, 0, 0});
  const auto item = [](int ilfo, int ilvl) {
    return Span{u"\r", "", MakeModifier(0x460B, ilfo) + MakeModifier(0x260A, ilvl)};
  };
  HideCodes({TF_RECORD_NEW, TF_END_PARA});
  // The last list is a copy of the second one.
  DocumentBuilder document{.text = {item(1, 0), item(1, 1), item(1, 0), item(4, 1), item(2, 1), item(1, 0),
                                    item(2, 1), item(3, 0), item(3, 0)},
                           .tables = {{73, lists}, {74, overrides}},
                           .isFromLibreOffice = true};
  EXPECT_EQ(Codes(document), "'1 1.1 2 2.1 2.2 3 3.1 1 2 '");
  document.isFromLibreOffice = false;
  EXPECT_EQ(Codes(document), "'1 1.1 2 1.1 1.1 3 1.2 1 2 '");

  // Two levels are restarted. The second one has only two items, so its list is as short as a copy.
  document.isFromLibreOffice = true;
  document.text = {item(3, 0), item(4, 1), item(2, 1), item(1, 0), item(1, 0)};
  // Here list 1 carries on after list 3 too, so one sequence runs through four lists.
  EXPECT_EQ(Codes(document), "'1 1.1 1.2 2 3 '");
}

// The second and third values say how many characters of the text stand before and after the
// number. The text itself is not part of these 16 bytes but follows behind them.
std::string Descriptor(int64_t format, int64_t before, int64_t after, int64_t flags = 0, int64_t start = 1) {
  return PackBytes({format, before, after, flags, 0, 0}) + PackWords({-1, 0, start, 360, 0});
}

TEST_F(FormatsTest, AddsTextsAroundOldStyleNumbers) {
  // The length of 20 covers the 16 bytes of the descriptor and the four of "flag"; the texts come
  // on top.
  const auto own = [](int64_t level, const std::string& descriptor, const std::string& texts) {
    return PackBytes({13, level, 12, 20 + std::ssize(texts)}) + descriptor + "flag" + texts;
  };
  const Span numbered{u"x\r", "", own(10, Descriptor(3, 1, 1, 0, 2), "()")}, plain{u"-\r"};
  HideCodes({TF_RECORD_NEW, TF_APPLY_LEVEL});
  // The sequence starts at 2, hence B. An unnumbered paragraph ends it, so the fourth paragraph is
  // B again and not D.
  EXPECT_EQ(Of({numbered,
                numbered,
                plain,
                numbered,
                {u"y\r", "", own(10, Descriptor(0, 0, 1), ".")},
                {u"z\r", "", own(11, Descriptor(255, 1, 0, 8), "o")}},
               kWord6),
            "'(B)x(C)x-(B)x1.yo' TAB 'z'");

  std::string outline = Descriptor(1, 0, 1) + Descriptor(4, 1, 1) + Descriptor(0, 0, 0, 4);
  // The section has room for nine descriptors of 16 bytes and four more bytes, 148 in all. The
  // texts of the levels follow in one string, so each level must skip what the levels before it
  // use: the first takes the dot, the second the brackets. With these three characters the length
  // is 151.
  outline.resize(148);
  const auto level = [](int64_t number) { return Span{u" \r", "", PackBytes({13, number})}; };
  EXPECT_EQ(Codes({.version = kWord6,
                   .text = {level(1), level(2), level(2), level(3), level(1)},
                   .section = PackBytes({133, 151}) + outline + ".[]"}),
            "'I. [a] [b] 1.[2]1 II. '");
  // Unlike the numbers above, those of headings go on after an unnumbered paragraph, so 1.1 is
  // followed by 1.2.
  EXPECT_EQ(Codes({.version = kWord6,
                   .text = {{u" \r", "", "", kHeading1},
                            {u" \r", "", "", kHeading2},
                            plain,
                            {u" \r", "", "", kHeading2}},
                   .styles = {{kHeading1, {"H1", 1, 1, 0, own(1, Descriptor(0, 0, 1), ".")}},
                              {kHeading2, {"H2", 2, 1, 0, own(2, Descriptor(0, 0, 0, 4), "")}}}}),
            "'1. 1.1 -1.2 '");

  // A Czech font: the texts around the number and the author's name use its code page.
  EXPECT_EQ(Codes({.version = kWord6,
                   .text = {{u"x\r", "", own(10, Descriptor(0, 1, 1), "\xC8)")}},
                   .information = {"", "", "", "", "", "", "\xC8"},
                   .tables = {{15, PackWords({10}) + PackBytes({7, 0x10, 0, 0, 238, 0, 'F', 0})}}}),
            "AUTHOR(-, 3) 'C' END_RESOURCE 'C1)x'");

  // Word 97 can still hold numbers of the old kind, marked by the list number 2047. They are
  // stored in the same way, except that the texts have two bytes per character.
  const Span later{u"x\r", "",
                   MakeModifier(0x460B, 2047) + MakeModifier(0x260A, 11) +
                       MakeModifier(0xC63E, Descriptor(0, 1, 1) + "flag" + MakeWideText(u"()"))};
  EXPECT_EQ(Of({later, later}), "'(1)x(2)x'");
}

}  // namespace
}  // namespace word::test
