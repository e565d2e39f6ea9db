/*
 * Feeds hand-built WordPerfect 5 documents to the importer and compares the codes it sends,
 * printed as text, with an expected string. The helpers at the top build the byte groups for
 * attributes, notes, headers, styles and tables; a test joins them, wraps them with MakeDocument5
 * and reads the result through Codes. Tests also check the logged messages, and some set the
 * answer that the receiver gives to a code, to see how the reader goes on.
 */
#include "filters/wordperfect/shared/date_formats.h"
#include "filters/wordperfect/testing/reader_fixture.h"
#include "filters/wordperfect/wordperfect.enu.h"
#include "filters/wordperfect/wp5/import_filter.h"

namespace wp::test {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

class Reader5Test : public ReaderFixture<v5::Fr5xFilter> {
 protected:
  // The log is checked once, after the last case, so a message from any case fails the test
  // without showing which case caused it.
  void Expect(const std::vector<Case>& cases, std::string_view options = {}) {
    for (const auto& [text, codes, packets] : cases)
      EXPECT_EQ(Codes(MakeDocument5(text, packets), options), codes);
    EXPECT_THAT(TakeLog(), ElementsAre());
  }
};

std::string On(uint8_t attribute) {
  return MakeBytes({0xC3, attribute, 0xC3});
}
std::string Off(uint8_t attribute) {
  return MakeBytes({0xC4, attribute, 0xC4});
}
// The number comes before the set in the file, the reverse of the parameters.
std::string Extended(uint8_t set, uint8_t number) {
  return MakeBytes({0xC0, number, set, 0xC0});
}
// The 3 in the fixed 15 bytes is the note's number and comes out as the link text '3'. The note's
// text follows in the same group.
std::string Footnote(const std::string& text) {
  return MakeGroup5(0xD6, 0, PadToSize(MakeBytes({0, 3}), 15) + text);
}
// An occurrence of 0 turns the header off: the header with the text "no" in the Structures test
// sends nothing.
std::string Header(uint8_t which, const std::string& text, uint8_t occurrence = 1) {
  return MakeGroup5(0xD5, which, PadToSize(MakeZeros(7) + MakeBytes({occurrence}), 18) + text);
}
std::string StyleOn(const std::string& name) {
  return MakeGroup5(0xDB, 0, MakeZeros(12) + name + MakeZeros(1));
}
// The word 3 is the length of the codes at offset 88, where On(12) takes three bytes. Change both
// together.
Packet BoldStyle(const std::string& name) {
  return {256, PadToSize(PadToSize(PadToSize(name, 21) + MakeBytes({1}), 78) + MakeWords({3}), 88) + On(12)};
}
// A count with the high bit set, such as 0x81, marks a place that another cell already covers, so
// it sends no BEGIN_CELL.
std::string Cell(uint8_t columns, uint8_t rows) {
  return MakeGroup5(0xDC, 0, MakeBytes({0, 0, columns, rows}));
}
const std::string kStyleOff = MakeGroup5(0xDB, 1, MakeZeros(20)),
                  kStyleEnd = MakeGroup5(0xDB, 3, MakeZeros(1));
// Defines two columns. Widths grow by 1440/1200 on the way out, so 1000 and 500 become 1200 and
// 600.
const std::string kTable = MakeGroup5(0xD2, 11,
                                      MakeZeros(26) + MakeWords({2}) + MakeZeros(10) + MakeBytes({1}) +
                                          MakeZeros(9) + MakeWords({1000, 500}) + MakeZeros(6));
const std::string kRow = MakeGroup5(0xDC, 1, MakeZeros(7) + MakeBytes({0x84}) + MakeWords({0x8002, 0x0002}));

TEST_F(Reader5Test, Structures) {
  HideFormats();
  const std::string comment = MakeGroup5(0xD9, 2, MakeZeros(3) + "why");
  // A record keeps one comment: the second of two in a row sends nothing, but the one after the
  // line break does. The redline field is closed before RECORD_NEW and opened again after it,
  // while its definition is sent once. Letters that can't stay in a jump name become '?' with a
  // suffix, and the suffix differs between the two letters here, so the two names stay distinct.
  Expect({
      {"g\rh\x0Bi\xA0j\xA9k\xACl" + MakeBytes({0xC5, 'x', 'x', 'x', 0xC5}) + MakeGroup5(0xE7, 1, ""),
       "'g h i j-kl'"},
      {"a\nb\x8Cg\x99h\fi", "'a' RECORD_NEW 'b' RECORD_NEW 'g' RECORD_NEW 'h' PAGE_BREAK RECORD_NEW 'i'"},
      {Extended(1, 41) + Extended(1, 77) + Extended(4, 34) + Extended(4, 72) + Extended(1, 96) +
           Extended(1, 209),
       R"('\xE9\xE3\x97\x80Cz')"},
      {MakeBytes({0xC1, 0x90, 0, 0, 0, 0, 0, 0, 0xC1}) + "a" + PadToSize("\xC1", 9) + PadToSize("\xC2", 11),
       "'a' TAB TAB"},
      {MakeGroup5(0xD3, 4, MakeWords({0, 0x8007})) + "\x02", "'7'"},
      {Header(0, "no", 0) + Header(3, MakeGroup5(0xD8, 3, "\x02") + MakeGroup5(0xD8, 0, "8:9 3 1")),
       "FOOTER GENERATE(-, 1) GENERATE(-, 3) GENERATE(-, 2) END_FOOTER"},
      {Footnote("a" + Extended(1, 23)) + MakeGroup5(0xD6, 1, PadToSize("\x82**", 7) + "b"),
       R"(POPUP_LINK({}) 'a\xDF' START_LINK_TEXT '3' END_LINK POPUP_LINK({}) 'b' START_LINK_TEXT '**' END_LINK)"},
      {comment + comment + "\n" + comment, "NOTE 'why' END_NOTE RECORD_NEW NOTE 'why' END_NOTE"},
      {MakeGroup5(0xD7, 8, "Here" + MakeZeros(1)) + MakeGroup5(0xD7, 7, "\1Here" + MakeZeros(1) + "12") +
           MakeGroup5(0xD7, 3, "Law") + MakeGroup5(0xD7, 0, MakeZeros(1)),
       "JUMPDEST('Here') JUMP_LINK({destination='Here'}) '12' END_LINK GROUP('Law')"},
      {MakeGroup5(0xD7, 8, Extended(8, 1) + MakeZeros(1)) +
           MakeGroup5(0xD7, 7, "\1" + Extended(8, 3) + MakeZeros(1) + "12"),
       "JUMPDEST('? c491') JUMP_LINK({destination='? c258'}) '12' END_LINK"},
      {On(10) + "a\nb",
       "DEFINE_FIELD('_Redline_', {mode=3 char={color=0xFF} type=1 indexOptions=5}) FIELD('_Redline_') 'a' "
       "END_FIELD('_Redline_') RECORD_NEW FIELD('_Redline_') 'b' END_FIELD('_Redline_')"},
  });
  // Levels in the file count from zero: 1 gives 'Heading 2', and 0x82 without its high bit is 2,
  // which gives 'Heading 3'. Without these options, the same kind of 0xD7 mark sends nothing in
  // the cases above.
  Expect({{MakeGroup5(0xD7, 0, "\1") + MakeGroup5(0xD8, 1, PadToSize("\x82", 17) + "iv."),
           "APPLY_LEVEL('Heading 2') APPLY_LEVEL('Heading 3') 'iv.'"}},
         "{Options:Use Toc=1;Use Outline=1}");
}

// The byte 0xE1 stands for a different letter in each character set, so the font must change with
// the script: 204 is Cyrillic and 161 is Greek. Plain letters such as " b" exist in both sets and
// stay in the current font, but the accented 0xE9 needs the normal font back.
TEST_F(Reader5Test, SetsFontForGreekAndCyrillicLetters) {
  Expect(
      {{Extended(10, 0) + " b" + Extended(10, 3) + "\n" + Extended(10, 3) + Extended(1, 41) + Extended(8, 1),
        "CHARFORMAT({font='Times New Roman' family=1 charSet=204}) '\\xC0 b\\xE1' RECORD_NEW PARAFORMAT({}) "
        "CHARFORMAT({}) CHARFORMAT({font='Times New Roman' family=1 charSet=204}) '\\xE1' CHARFORMAT({}) "
        "'\\xE9' CHARFORMAT({font='Times New Roman' family=1 charSet=161}) '\\xE1'"}});
}

TEST_F(Reader5Test, Formats) {
  // Tab positions are sent relative to the left margin. With 0xFFFF at the end, the margin is
  // 1200: 600 lies before it and is dropped, 1800 gives 600 * 1.2 = 720, and 2400 gives 1440. With
  // 1800 at the end, only 2400 is left, at 720. The 0xFFFF inside the list ends it, so 3000 is not
  // read. Each tab's type takes half a byte: 0, 6 and 3.
  const std::string tabs = MakeZeros(100) + PadToSize(MakeWords({600, 1800, 2400, 0xFFFF, 3000}), 80) +
                           PadToSize(MakeBytes({0x06, 0x30}), 22);
  const std::string font = MakeGroup5(0xD1, 1, MakeZeros(28) + MakeWords({500}) + MakeZeros(1));
  const Packet names{7, "Times 12 Bold (PS)" + MakeZeros(1)},
      fonts{15, PadToSize(PadToSize(MakeZeros(37) + MakeBytes({0x02}), 49) + "\x80", 86)};
  // Sizes are worked out again from the base size whenever an attribute changes. On(0) doubles 200
  // to 400; On(5) then takes 60 percent, 240, with an offset of half the size, -200. When
  // attribute 0 ends first, the same rule gives 120 and -100. An indent ends at the hard return,
  // while alignment and line spacing go on into the next record.
  Expect({
      {On(0) + On(5) + Off(0) + "a" + Off(5),
       "CHARFORMAT({size=400}) CHARFORMAT({size=240 offset=-200}) CHARFORMAT({size=120 offset=-100}) 'a' "
       "CHARFORMAT({size=200 offset=0})"},
      {MakeGroup5(0xD1, 0, MakeBytes({0, 0, 0, 1, 2, 3})) + font,
       "CHARFORMAT({color=0x30201}) CHARFORMAT({font='Time Roman' family=1 size=200 color=0x30201})"},
      {font, "CHARFORMAT({bold=1 italic=0 font='Times' family=1 size=200})", {names, fonts}},
      {MakeGroup5(0xD0, 4, tabs + MakeWords({0xFFFF})),
       "PARAFORMAT({tabs=[{position=720 kind=34} {position=1440 kind=3}]})"},
      {MakeGroup5(0xD0, 4, tabs + MakeWords({1800})), "PARAFORMAT({tabs=[{position=720 kind=3}]})"},
      {On(8) + MakeBytes({0xC2, 2, 0, 0}) + PadToSize(MakeWords({1800}), 7) +
           MakeGroup5(0xD0, 6, MakeBytes({0, 2})) + MakeGroup5(0xD0, 2, MakeWords({0, 0x0180})) + "a\x8C",
       "CHARFORMAT({italic=1}) 'a' PARAFORMAT({alignment=1 lineSpacing=32769 leftIndent=720 "
       "rightIndent=720}) RECORD_NEW "
       "PARAFORMAT({alignment=1 lineSpacing=32769}) CHARFORMAT({italic=1})"},
      {MakeGroup5(0xD0, 1, MakeWords({0, 0, 1800, 1200})) + "a\nb",
       "'a' PARAFORMAT({leftIndent=720 rightIndent=0}) RECORD_NEW PARAFORMAT({leftIndent=720 rightIndent=0}) "
       "CHARFORMAT({}) 'b'"},
      {MakeBytes({0xC1, 0xE0}) + PadToSize("", 7) + "a" + MakeBytes({0xC1, 0x60}) + PadToSize("", 7),
       "PARAFORMAT({tabs=[{position=32766 kind=1}]}) TAB 'a' "
       "PARAFORMAT({tabs=[{position=32766 kind=1} {position=32767 kind=2}]}) TAB"},
      {"1." + MakeBytes({0xC2, 0, 0, 0}) + PadToSize(MakeWords({1800}), 7),
       "'1.' TAB PARAFORMAT({leftIndent=720 firstIndent=-720})"},
      {MakeBytes({0xA9, 0xC2, 0, 0, 0}) + PadToSize(MakeWords({1800}), 7),
       "'-' TAB PARAFORMAT({leftIndent=720 firstIndent=-720})"},
  });
  EXPECT_THAT(Codes(MakeDocument5(font, {names, fonts}), "{Options:Expand Font Name=1}"),
              HasSubstr("'Times New Roman'"));
  // Both boxes vanish from the text, but the message counts one lost equation, because the second
  // box has 0 where the first has the content byte 2.
  EXPECT_EQ(Codes(MakeDocument5(MakeGroup5(0xDA, 4, PadToSize(MakeZeros(48) + MakeBytes({2}), 117)) +
                                MakeGroup5(0xDA, 4, MakeZeros(117)) + "a")),
            "'a'");
  EXPECT_THAT(TakeLog(), ElementsAre(EndsWith(flt::GetMessageText(msg::kLostEquations, {1}))));
  EXPECT_THAT(Codes(MakeDocument5(
                  MakeGroup5(0xDA, 1, PadToSize(MakeZeros(48) + MakeBytes({16}), 117) + "boxed") + "after")),
              testing::ContainsRegex(
                  "'boxed' PARAFORMAT\\(\\{leftBorder.*topBorder.*rightBorder.*bottomBorder.*RECORD_NEW "
                  "PARAFORMAT\\(\\{\\}\\).*'after'"));
  // Each digit stands for a part of the date or time, and a prefix changes its form: 3 is "March"
  // and %3 is "Mar", %2 pads the month to "03" and $1 pads the day to " 5". 7 is the hour of 24, 8
  // the hour of 12. The weekday isn't passed in, so it has to come from the date.
  EXPECT_EQ(FormatDate("6 %3 3 1, 4 %2/$1/5 7 8:90", {{3, 5, 2004}, {13, 7, 0}}),
            "Friday Mar March 5, 2004 03/ 5/04 13 1:07pm");
}

TEST_F(Reader5Test, EnablesOutputAfterEveryDisabledPart) {
  HideFormats();
  const std::string defined = "DEFINE_CHAR_STYLE('Loud', {mode=3 char={bold=1}}) ";
  // The codes between a style's start or end group and kStyleEnd repeat what the style does, so
  // they are read with output off. Each DISABLE needs exactly one ENABLE: an extra kStyleEnd adds
  // none, and a header that ends too early gets its ENABLE before END_HEADER. The unknown style
  // "Other" is skipped, but its pair is still sent.
  Expect({
      {StyleOn("Loud") + On(12) + kStyleEnd + "a" + kStyleOff + Off(12) + kStyleEnd + "b",
       defined + "DISABLE ENABLE CHAR_STYLE('Loud') 'a' DISABLE ENABLE END_CHAR_STYLE('Loud') 'b'",
       {BoldStyle("Loud")}},
      {StyleOn("Loud") + StyleOn("Other") + kStyleEnd + kStyleEnd + "a",
       defined + "DISABLE DISABLE ENABLE ENABLE CHAR_STYLE('Loud') 'a' END_CHAR_STYLE('Loud')",
       {BoldStyle("Loud")}},
      {kStyleOff + kStyleEnd + kStyleEnd + StyleOn("\xF7") + kStyleEnd + "a",
       "DISABLE ENABLE DISABLE ENABLE 'a'"},
      {MakeGroup5(0xDB, 2, MakeZeros(12)) + "a" + kStyleEnd + "b", "'ab'"},
      {Header(0, kStyleOff) + "a", "HEADER DISABLE ENABLE END_HEADER 'a'"},
  });
}

TEST_F(Reader5Test, Tables) {
  HideFormats();
  // The flags of a cell hold its extra columns and rows: Cell(2, 1) gives 0x1000000 and Cell(1, 2)
  // gives 0x10000. The two cells with the high bit set send nothing.
  const std::string codes = Codes(MakeDocument5(
      kTable + kRow + Cell(2, 1) + "a" + Cell(0x81, 1) + MakeGroup5(0xDD, 3, MakeZeros(8)) + Cell(1, 2) +
      "b" + Cell(1, 1) + kRow + Cell(0x81, 0x81) + Cell(1, 1) + "c" + MakeGroup5(0xDC, 2, "") + "d"));
  EXPECT_THAT(
      codes,
      testing::MatchesRegex(
          R"(BEGIN_TABLE\(\{columns=\[1200 600\][^)]*, 1\) BEGIN_ROW\(-, 1\) BEGIN_CELL\([^)]*topBorder=\{space=6 width=30\}[^)]*0x1000000\) 'a' )"
          R"(BEGIN_ROW BEGIN_CELL\([^)]*0x10000\) 'b' BEGIN_CELL[^)]*\) BEGIN_ROW BEGIN_CELL[^)]*\) 'c' END_TABLE 'd')"));
}

// The alignment set inside the first cell must not reach "b", which gets the outer alignment back.
// Paragraph formats come after the text here, because they are sent when the paragraph ends.
TEST_F(Reader5Test, AlignmentEndsWithItsCell) {
  printer_.hiddenCodes.insert({TF_CHARFORMAT, TF_BEGIN_TABLE, TF_BEGIN_CELL});
  const auto align = [](uint8_t how) { return MakeGroup5(0xD0, 6, MakeBytes({0, how})); };
  EXPECT_EQ(Codes(MakeDocument5(align(3) + kTable + kRow + Cell(1, 1) + align(2) + "a" + Cell(1, 1) + "b" +
                                MakeGroup5(0xDC, 2, "") + "c")),
            "PARAFORMAT({}) PARAFORMAT({alignment=2}) BEGIN_ROW(-, 1) 'a' PARAFORMAT({alignment=1}) 'b' "
            "PARAFORMAT({alignment=2}) END_TABLE 'c' PARAFORMAT({alignment=2})");
}

TEST_F(Reader5Test, ReadsSummariesOfBothVersions) {
  HideFormats();
  // Holds the subject, the author and a third text that sends no code, each ended by a zero.
  const std::string texts =
      "Topic" + MakeZeros(1) + "M" + Extended(1, 71) + "ller" + MakeZeros(1) + "Typist" + MakeZeros(2);
  const std::string codes =
      R"(REV_DATE('1991') TITLE('Brief') SUBJECT 'Topic' END_RESOURCE(-, SUBJECT) AUTHOR 'M\xFCller' END_RESOURCE(-, AUTHOR))";
  // The two versions differ in field widths: 26 bytes for the date and 89 for the title here, 25
  // and 40 below. Reading one with the other's widths would shift each later text.
  EXPECT_EQ(Codes(MakeDocument5("", {{1, PadToSize("1991  ", 26) + PadToSize("Brief", 68 + 21) + texts}})),
            codes);
  EXPECT_EQ(Codes(MakeDocument5("", {{1, PadToSize("1991", 25) + PadToSize("Brief", 40) + texts}}, 0)),
            codes);
}

TEST_F(Reader5Test, NamesFiguresByContent) {
  HideFormats();
  // The packet lists two images with 32-bit lengths, 1 for "x" and 3 for the image, so the image
  // must be exactly three bytes long.
  const auto document = [](const std::string& image) {
    return MakeDocument5(
        MakeGroup5(0xDA, 0,
                   PadToSize(PadToSize(MakeZeros(4) + MakeWords({1200, 600}), 109) + MakeWords({7}), 117)),
        {{8, MakeWords({2, 1, 0, 3, 0}) + "x" + image}});
  };
  std::string file, bytes, wanted;
  // The picture's file must be read while the code is being handled, since a temporary file is
  // gone after the import. A name in wanted goes back to the reader, which then writes to that
  // file and leaves it in place.
  printer_.getResult = [&](const flt::Code& code) {
    if (code.code == TF_OK_BRIXA_OBJECT && !wanted.empty())
      code.NumberAs<FLTOBJECTDEF>()->file = wanted.c_str();
    if (code.code == TF_DEFINE_BRIXA_OBJECT) bytes = Get(file = code.NumberAs<FLTOBJECTDEF>()->file);
    return 0;
  };
  EXPECT_THAT(Codes(document("one")),
              testing::ContainsRegex(R"( BRIXA_OBJECT\('Img_[0-9a-f-]{36}', \{width=1440 height=720)"));
  // The stored image has no file header, so the reader puts the 16 bytes of one in front.
  EXPECT_EQ(bytes, MakePicture().substr(0, 16) + "one");
  EXPECT_FALSE(std::filesystem::exists(file));
  wanted = "kept.wpg";
  const std::string first = Codes(document("one"));
  EXPECT_NE(Codes(document("two")), first);
  EXPECT_THAT(Get(wanted), EndsWith("two"));
  SetResult(TF_OK_BRIXA_OBJECT, TFERR_TAKEN_WITHOUT_DATA);
  EXPECT_THAT(Codes(document("one")),
              testing::AllOf(HasSubstr(" BRIXA_OBJECT"), testing::Not(HasSubstr("DEFINE"))));
}

TEST_F(Reader5Test, RejectedAndDamagedFiles) {
  HideFormats();
  EXPECT_EQ(Codes(MakeDocument6("a")), " => -905");
  EXPECT_EQ(Codes("plain text of some length"), " => -905");
  // An encrypted file counts as a failed import (-903) here, not as a foreign file (-905).
  EXPECT_EQ(Codes(MakeDocument5("a").replace(13, 1, "k")), " => -903");
  EXPECT_THAT(TakeLog(), ElementsAre(HasSubstr("encrypted: input")));

  // The backslash keeps the two question marks and the quote from forming a trigraph.
  EXPECT_EQ(Codes(MakeDocument5(Extended(7, 5) + Extended(40, 1))), "'?\?'");
  EXPECT_THAT(TakeLog(),
              ElementsAre("Warning WP6X:3100 " + flt::GetMessageText(msg::kReplacedCharacters, {2})));
  // The text starts at offset 26. The cut-off 0xD0 follows 4 bytes of group start, 15 fixed bytes
  // and "a", so it is at 46; the note takes 25 bytes, so the next group is at 51. Both are skipped
  // and "b" is still read.
  EXPECT_EQ(Codes(MakeDocument5(Footnote("a\xD0") + MakeGroup5(0xD0, 1, "") + "b")),
            "POPUP_LINK({}) 'a' START_LINK_TEXT '3' END_LINK 'b'");
  EXPECT_THAT(TakeLog(), ElementsAre(EndsWith("offset: 46."), EndsWith("offset: 51.")));
  // The open table must be closed before the error is returned.
  EXPECT_THAT(Codes(MakeDocument5(kTable + kRow + Cell(1, 1) + "a" + kRow.substr(0, 9))),
              EndsWith("'a' END_TABLE => -903"));
  EXPECT_EQ(Codes(MakeDocument5("a").replace(22, 1, "\x10")), "'a'");  // an index block that refers to itself
  std::string deep = "a";
  for (int i = 0; i < 40; ++i) deep = Footnote(deep);
  EXPECT_THAT(Codes(MakeDocument5(deep + "b")), EndsWith("END_LINK 'b'"));
  EXPECT_EQ(TakeLog().size(), 3u);

  // When the receiver declines the header, its text and END_HEADER are left out and the import
  // goes on. TFERR_FILE, below, stops it at once.
  SetResult(TF_HEADER, TFERR_KEPT);
  EXPECT_EQ(Codes(MakeDocument5(Header(0, "head") + "a")), "HEADER 'a'");
  SetResult(TF_TAB, TFERR_FILE);
  EXPECT_EQ(Codes(MakeDocument5(PadToSize("\xC1", 9) + "a")), "TAB => -903");
}

}  // namespace
}  // namespace wp::test
