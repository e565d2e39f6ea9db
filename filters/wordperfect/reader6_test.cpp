/*
 * Feeds hand-built WordPerfect 6 documents to the importer and compares the codes it sends with an
 * expected string. Unlike version 5, the text of notes, headers and boxes is kept in packets, and
 * the groups in the main text refer to them by number, starting at 1, with 0 for none. The helpers
 * build such groups and packets, MakeDocument6 joins them, and Codes runs the import. The order of
 * the packets in a case therefore decides what each number means. The last tests cover file
 * recognition, damaged input and refusals by the receiver.
 */
#include "filters/wordperfect/testing/reader_fixture.h"
#include "filters/wordperfect/wordperfect.enu.h"
#include "filters/wordperfect/wp6/import_filter.h"
#include "platform/ole/storage_tree.h"

// Fontconfig leaks a few bytes when it reads its configuration.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions() {
  // LeakSanitizer finds this function by its name, so it needs C linkage and default visibility.
  return "leak:libfontconfig\n";
}

namespace wp::test {
namespace {

using testing::ContainsRegex;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

class Reader6Test : public ReaderFixture<v6::WP6xFromFilter> {
 protected:
  // The log must be empty after all cases, so a case that is meant to log a message can't go
  // through here.
  void Expect(const std::vector<Case>& cases) {
    for (const auto& [text, codes, packets] : cases) EXPECT_EQ(Codes(MakeDocument6(text, packets)), codes);
    EXPECT_THAT(TakeLog(), ElementsAre());
  }
  // Asks the recognition function alone, without an import. Each call writes to the same file
  // name, so the last bytes replace the earlier ones.
  bool IsMine(std::string_view bytes) {
    return v6::IsMyFile({&tool_, nullptr, WriteTestFile("file", bytes)}) == ISMYFILE_YES;
  }
};

std::string On(uint8_t attribute) {
  return MakeBytes({0xF2, attribute, 0xF2});
}
// 0 starts a deleted stretch and 1 ends it. Stretches can nest; an end without a start is ignored,
// and a stretch still open at the end of the text is closed there.
std::string Undo(uint8_t what) {
  return MakeBytes({0xF1, what, 0, 0, 0xF1});
}
// The "1" between the two groups is the number as it was shown, and it becomes the link text. If
// the packet doesn't exist, as with Footnote(9), it stays in the text as plain '1'.
std::string Footnote(uint16_t packet) {
  return MakeGroup6(0xD7, 0, "", {packet}) + "1" + MakeGroup6(0xD7, 1);
}
// Either number may be 0. With both 0 there is nothing to link to, and only the 'x' is sent.
std::string Link(uint16_t address, uint16_t bookmark) {
  return MakeGroup6(0xD4, 52, "", {address, bookmark}) + "x" + MakeGroup6(0xD4, 54);
}
// The length counts bytes, two for each letter and two more for the word that ends the name.
Packet Font(const std::string& name) {
  return {85, MakeZeros(22) + MakeWords({static_cast<uint16_t>(2 * name.size() + 2)}) + TextAsWords(name)};
}
// The first length covers all that comes before the codes, 32 fixed bytes and the name; the second
// covers the codes. Type 2 gives a character style and type 3 a paragraph style, while type 1 is
// not sent.
Packet Style(uint8_t type, const std::string& name, const std::string& codes) {
  return {48, ByteWriter()
                  .Append(MakeWords({1, 0, 4}))
                  .U32(32 + TextAsWords(name).size())
                  .U32(codes.size())
                  .ZerosUpTo(26)
                  .U8(type)
                  .ZerosUpTo(32)
                  .Append(TextAsWords(name))
                  .Append(codes)
                  .Bytes()};
}
// A content of 1 is text, 2 an equation and 3 a picture. The words 1200 and 600 are the width and
// height, which come out as 1440 and 720.
std::string Box(uint8_t content, std::initializer_list<uint16_t> packets) {
  return MakeGroup6(0xDF, 0,
                    MakeZeros(18) + MakeWords({0x6000, 8, 0x0C00}) + MakeBytes({0}) + MakeWords({1200}) +
                        MakeBytes({0}) + MakeWords({600, 3, 0x4000}) + MakeBytes({content}),
                    packets);
}
// The "7" is the number as it was last shown. In a header it is replaced by GENERATE and read with
// output off; in the main text it stays as '7'.
const std::string kPageNumber = MakeGroup6(0xDA, 4) + "7" + MakeGroup6(0xDA, 5);

TEST_F(Reader6Test, Structures) {
  HideFormats();
  // Jump names are cut to 38 characters. The destination and the link must be cut alike, or they
  // would no longer match.
  const std::string longName(45, 'n'), cutName(38, 'n');
  // The byte 0x20 is a letter, '\xDF', and not a space; a space is 0x80. That is why "Stra e"
  // gives a whole word and the header begins with '\xDF'. The cell and row codes 0xC6 and 0xC0
  // only end a paragraph when no table is open. The suffixes of the two Greek jump names are the
  // same as in the version 5 tests.
  Expect({
      {"Stra e\x80\x01\x84" + MakeBytes({0, 0xFF, 0xF0, 41, 1, 0xF0, 0x81}),
       R"('Stra\xDFe \xE5-\xE9' HARD_SPACE)"},
      {std::string(600, 'w'), "'" + std::string(600, 'w') + "'"},
      {"o" + MakeBytes({0xF0, 52, 4, 0xF0}) + "ce" + MakeBytes({0xF0, 34, 6, 0xF0, 0xF0, 8, 3, 0xF0}),
       R"('office\xB7-')"},
      {"g\xCDh\xCFi\xBAj" + MakeGroup6(0xD0, 20) + "k" + MakeGroup6(0xD0, 1) + "l", "'g h ijk l'"},
      {"g\xC7h\xB4i\xB5j\xC8k\x87l",
       "'g' PAGE_BREAK RECORD_NEW 'h' PAGE_BREAK 'i' RECORD_NEW 'j' RECORD_NEW 'k' RECORD_NEW 'l'"},
      {Undo(1) + Undo(0) + "g" + Undo(0) + Undo(1) + "\xCC" + Undo(1) + "h" + Undo(0),
       "DISABLE DISABLE ENABLE ENABLE 'h' DISABLE ENABLE"},
      {MakeGroup6(0xD6, 0, "", {1}) + MakeGroup6(0xD6, 1, "", {1}) + kPageNumber,
       R"(HEADER '\xDF' GENERATE(-, 1) DISABLE ENABLE END_HEADER '7')",
       {MakeTextPacket6(" " + kPageNumber)}},
      {MakeGroup6(0xD6, 2, "", {1}),
       "FOOTER GENERATE(-, 2) DISABLE ENABLE 'a' END_FOOTER",
       {MakeTextPacket6(MakeGroup6(0xD4, 32) + "May" + MakeGroup6(0xD4, 33) + "a")}},
      {Footnote(1) + Footnote(9),
       "POPUP_LINK({}) 'note' START_LINK_TEXT '1' END_LINK '1'",
       {MakeTextPacket6("note")}},
      {MakeGroup6(0xD4, 29, "", {2}),
       "NOTE 'why' END_NOTE",
       {MakeTextPacket6("why"), {27, MakeWords({1, 1})}}},
      {MakeGroup6(0xD4, 37, "", {1}) + Link(0, 2) + Link(0, 0),
       "JUMPDEST('" + cutName + "') JUMP_LINK({destination='" + cutName + "'}) 'x' END_LINK 'x'",
       {{9, MakeZeros(4) + TextAsWords(longName)}, {23, TextAsWords(longName)}}},
      {MakeGroup6(0xD4, 37, "", {1}) + MakeGroup6(0xD4, 37, "", {2}),  // alpha and beta
       "JUMPDEST('? c491') JUMPDEST('? c258')",
       {{9, MakeZeros(4) + MakeWords({0x0801, 0})}, {9, MakeZeros(4) + MakeWords({0x0803, 0})}}},
      {Link(1, 0) + Link(2, 0),
       "WWW_URL_LINK('HTTPS://a') 'x' END_LINK PROGRAM_LINK({command='b.wpd'}) 'x' END_LINK",
       {{7, MakeWords({1, 0, 0}) + TextAsWords("HTTPS://a"), 1}, {7, TextAsWords("b.wpd")}}},
      {"g" + Box(1, {1}) + "h", "'g' RECORD_NEW 'boxed' RECORD_NEW 'h'", {MakeTextPacket6("boxed")}},
      {"g\xC6h\xC0i", "'g' END_PARA 'h' END_PARA 'i'"},
  });
}

// The plain letters after the first alpha exist in both character sets, but the '\xE4' behind them
// needs the normal font. The font therefore changes back right after the alpha, before ' gr', and
// not in the middle of the word. The final 's' has no such letter after it and stays in the Greek
// font.
TEST_F(Reader6Test, RestoresFontAfterForeignLetters) {
  const std::string alpha = MakeBytes({0xF0, 1, 8, 0xF0});
  const std::string greek = "CHARFORMAT({font='Times New Roman' family=1 charSet=161}) ";
  Expect({{"\x05" + alpha + "\x80gr\x05" + alpha + "s",
           "'\\xE4' " + greek + "'\\xE1' CHARFORMAT({}) ' gr\\xE4' " + greek + "'\\xE1s'"}});
}

// A fraction is one character in the file but three in the output, so a 1 directly before it would
// turn 1/3 into 11/3. The reader adds a space after a digit, even if a change of format lies
// between them, but not after a space that is already there.
TEST_F(Reader6Test, SeparatesFractionsFromNumbers) {
  const std::string third = MakeBytes({0xF0, 64, 4, 0xF0});
  Expect({{third + MakeBytes({0x80, 0x31}) + third, "'1/3 1 1/3'"},
          {"1" + MakeBytes({0xF2, 12, 0xF2}) + third, "'1' CHARFORMAT({bold=1}) ' 1/3'"}});
}

TEST_F(Reader6Test, LogsMissingEquations) {
  // Both boxes use the same packet, yet each one counts, so the message says 2.
  EXPECT_EQ(Codes(MakeDocument6("g" + Box(2, {1}) + Box(2, {1}) + "h", {MakeTextPacket6("sqrt x")})), "'gh'");
  EXPECT_THAT(TakeLog(), ElementsAre(EndsWith(flt::GetMessageText(msg::kLostEquations, {2}))));
}

TEST_F(Reader6Test, Formats) {
  const std::string tab = MakeGroup6(0xE0, 0x11), indent = MakeGroup6(0xE0, 0x30);
  // Attribute 5 takes 60 percent of 240, 144, with an offset of a quarter of the size, -60;
  // attribute 3 then takes 80 percent of that, 115. "Bold" is cut from "Arial Narrow Bold" but not
  // from "Arialish Bold", a name that only begins like a known one. 0xFDA8 is -600, which gives an
  // indent of -720. A tab list that starts with 1 is measured from its base: 1800 less 600 is
  // 1200, sent as 1440, and the indent then goes to that tab stop.
  Expect({
      {On(11) + On(0x8C) + On(5) + On(3),
       "CHARFORMAT({underline=2}) CHARFORMAT({underline=2 size=144 offset=-60}) CHARFORMAT({underline=2 "
       "size=115 offset=-60})"},
      {MakeGroup6(0xD4, 26, "", {1}) + MakeGroup6(0xD4, 26, "", {2}) + MakeGroup6(0xD4, 26, "", {3}) +
           MakeGroup6(0xD4, 27, MakeWords({500}), {0}),
       "CHARFORMAT({font='Arial Narrow'}) CHARFORMAT({font='Arial'}) CHARFORMAT({font='Arialish Bold'}) "
       "CHARFORMAT({font='Arialish Bold' size=200})",
       {Font("Arial Narrow Bold"), Font("Arial "), Font("Arialish Bold")}},
      {MakeGroup6(0xD3, 11, MakeWords({0xFDA8})) + MakeGroup6(0xD3, 1, MakeWords({0x8000, 0})),
       "PARAFORMAT({firstIndent=-720}) PARAFORMAT({lineSpacing=1 firstIndent=-720})"},
      {MakeGroup6(0xD3, 4,
                  MakeBytes({0, 0, 0, 2, 0x12}) + MakeWords({600}) + MakeBytes({0x82}) + MakeWords({600})),
       "PARAFORMAT({tabs=[{position=720 kind=34}]})"},
      {MakeGroup6(0xD3, 4,
                  MakeBytes({1}) + MakeWords({600}) + MakeBytes({2, 0}) + MakeWords({1800}) + MakeBytes({0}) +
                      MakeWords({27305})) +
           indent,
       "PARAFORMAT({tabs=[{position=1440}]}) PARAFORMAT({leftIndent=1440 tabs=[{position=1440}]})"},
      {"g" + tab + indent + "\xCC" + MakeGroup6(0xE0, 0x82),
       "'g' TAB PARAFORMAT({leftIndent=1440 firstIndent=-1440}) RECORD_NEW PARAFORMAT({}) CHARFORMAT({}) "
       "PARAFORMAT({tabs=[{position=32767 kind=18}]}) TAB"},
      {MakeGroup6(0xE0, 0x40) + "g" + MakeGroup6(0xE0, 0x80),
       "PARAFORMAT({tabs=[{position=32766 kind=1}]}) TAB 'g' "
       "PARAFORMAT({tabs=[{position=32766 kind=1} {position=32767 kind=2}]}) TAB"},
      // This case covers page margins, text that extends beyond some tab stops, a tab without effect, and a
      // quotation.
      {MakeGroup6(0xD2, 0, MakeWords({900})) + "g" + MakeGroup6(0xE0, 0x30, MakeWords({2400})) +
           MakeBytes({0xE0, 0x11, 10, 0, 0x40, 0, 0, 10, 0, 0xE0}) + "\xCC" +
           MakeGroup6(0xD2, 0, MakeWords({1500})),
       "'g' TAB PARAFORMAT({leftIndent=1800 firstIndent=-1800}) RECORD_NEW PARAFORMAT({}) CHARFORMAT({}) "
       "PARAFORMAT({leftIndent=720})"},
      {MakeGroup6(0xD3, 15, "", {1, 3}),
       "PARAFORMAT({leftBorder={space=2 width=60 color=0xFF} topBorder={width=40} rightBorder={width=40} "
       "bottomBorder={width=40} shade={pattern=1 color=0xC8C8C8}})",
       {{68, MakeWords({1, 2}) + MakeZeros(6) + MakeWords({0xFFFE, 0, 1})},
        {66,
         MakeZeros(8) + MakeWords({0xFFFC}) + MakeZeros(5) + MakeBytes({1, 8, 0, 0, 0, 0, 0, 0, 0xFF, 0, 0})},
        {67, PadToSize(MakeZeros(7) + MakeBytes({1, 0xFF, 0xFF}), 26)}}},
  });
}

TEST_F(Reader6Test, Styles) {
  HideFormats();
  // The numbers in the text below count this list: 3 is "Loud", 4 the paragraph style and 5
  // "Global". Packet 2 gives the default font by its number, 1, and its size, 500, which comes out
  // as 200. On(2) raises that by a fifth, so "Loud" gets 240. The word "text" in a style's codes
  // is not sent.
  const std::vector<Packet> packets = {Font("Verdana Regular"),
                                       {37, MakeWords({1, 1, 500})},
                                       Style(2, "Loud", On(12) + On(2) + "text"),
                                       Style(3, "\x85", MakeGroup6(0xD3, 5, "\2")),
                                       Style(1, "Global", "")};
  const std::string text = MakeGroup6(0xDD, 4, "", {4}) + MakeGroup6(0xDD, 0, "", {3}) + "g" +
                           MakeGroup6(0xDD, 2, "", {3}) + MakeGroup6(0xDD, 0, "", {5}) +
                           MakeGroup6(0xDD, 8, "", {4});
  Expect({{text,
           "DEFINE_LEVEL_STYLE('Normal Level', {char={font='Verdana' size=200} para={}}) "
           "DEFINE_CHAR_STYLE('Loud', {mode=1 char={bold=1 size=240}}) "
           "DEFINE_PARA_STYLE('WPStyle 5', {mode=1 char={} para={alignment=1}}) PARA_STYLE('WPStyle 5') "
           "CHAR_STYLE('Loud') 'g' END_CHAR_STYLE('Loud')",
           packets}});
  // A name made of printable characters is kept as it is, unlike "\x85", which becomes 'WPStyle
  // 5'.
  EXPECT_THAT(Codes(MakeDocument6(MakeGroup6(0xDD, 4, "", {1}), {Style(3, "(a)", "")})),
              EndsWith("PARA_STYLE('(a)')"));
  // If the receiver refuses the definition, neither the start nor the end of the character style
  // may be sent, but its text must be.
  SetResult(TF_DEFINE_CHAR_STYLE, TFERR_REFUSED);
  EXPECT_THAT(Codes(MakeDocument6(text, packets)), EndsWith("PARA_STYLE('WPStyle 5') 'g'"));
}

// Bold is on before the style starts, and the style also sets it. Inside the style only italic is
// sent, because bold comes from the style; after the style, "i" needs both again. RECORD_NEW ends
// the style and formats in the output, so they are sent again for "h" although the file doesn't
// repeat them.
TEST_F(Reader6Test, ParagraphStylesChangeOnlyTheirOwnFormats) {
  const std::string text = On(12) + On(8) + MakeGroup6(0xD3, 5, "\2") + MakeGroup6(0xDD, 4, "", {1}) +
                           "g\xCCh" + MakeGroup6(0xDD, 8, "", {1}) + "\xCC" + MakeGroup6(0xDD, 9) + "i";
  const std::string plain = "PARAFORMAT({alignment=1}) ", own = "CHARFORMAT({italic=1}) ";
  EXPECT_THAT(Codes(MakeDocument6(text, {Style(3, "Loud", On(12))})),
              EndsWith(own + plain + "PARA_STYLE('Loud') 'g' RECORD_NEW PARA_STYLE('Loud') " + plain + own +
                       "'h' RECORD_NEW " + plain + own + "CHARFORMAT({bold=1 italic=1}) 'i'"));
}

TEST_F(Reader6Test, Tables) {
  const std::string column = MakeGroup6(0xD4, 44, MakeBytes({0}) + MakeWords({1000}));
  const std::string table =
      MakeGroup6(0xD4, 42, MakeBytes({0, 2, 0, 0, 0, 0, 0, 100})) + column + column + MakeGroup6(0xD4, 43);
  // Each block of cell data begins and ends with its own code. The block 0x85 holds 2 columns and
  // 3 rows, which gives one extra column and two extra rows in the flags 0x1020001.
  const std::string first =
      MakeZeros(2) + PadToSize("\x89", 11) +
      MakeBytes({0x80, 4, 0, 0, 0x80, 0x85, 2, 3, 0x85, 0x84, 3, 2, 1, 0, 0x10, 0, 0, 0x84});
  // The second cell has 0x81 columns, so the first one covers it and it sends no BEGIN_CELL. The
  // hard return 0xCC gives END_PARA inside a cell, where a new record would break the table.
  const std::string codes = Codes(
      MakeDocument6(table + MakeGroup6(0xD0, 11, first) + "g\xCCh" +
                    MakeGroup6(0xD0, 10, MakeZeros(2) + MakeBytes({0x85, 0x81, 1, 0x85})) + "\xC0i\xBDj"));
  EXPECT_THAT(
      codes,
      testing::MatchesRegex(
          R"(BEGIN_TABLE\(\{columns=\[1200 1200\] alignment=2[^)]*, 1\) BEGIN_ROW\(-, 1\) BEGIN_CELL\(\{alignment=2[^)]*0x1020001\) )"
          R"(PARAFORMAT\(\{alignment=1\}\) CHARFORMAT\(\{bold=1\}\) 'g' END_PARA PARAFORMAT\(\{alignment=1\}\) CHARFORMAT\(\{bold=1\}\) 'h' )"
          R"(BEGIN_ROW BEGIN_CELL[^)]*\) CHARFORMAT\(\{\}\) 'i' END_TABLE 'j')"));
  // The table must be closed even if the next group is cut off.
  EXPECT_THAT(Codes(MakeDocument6(table + "\xC0g" + column.substr(0, 6))), EndsWith("'g' END_TABLE => -903"));
  // A footer can't be sent inside a table, so it waits until END_TABLE, and the cell's text stays
  // in one piece as 'gh'.
  EXPECT_THAT(Codes(MakeDocument6(table + "\xC0g" + MakeGroup6(0xD6, 2, "", {1}) + "h\xBDi",
                                  {MakeTextPacket6("foot")})),
              EndsWith("'gh' END_TABLE FOOTER 'foot' END_FOOTER 'i'"));
}

// The alignment set in the first cell ends with it, so "b" gets the outer alignment back. Here
// paragraph formats come before their text, not after it as in the version 5 reader, and they are
// sent again after a row starts and after END_TABLE.
TEST_F(Reader6Test, AlignmentEndsWithItsCell) {
  printer_.hiddenCodes.insert({TF_CHARFORMAT, TF_BEGIN_TABLE, TF_BEGIN_CELL});
  const auto align = [](uint8_t how) { return MakeGroup6(0xD3, 5, MakeBytes({how})); };
  // The literals are split because a "b" or "c" right after \xC6 or \xBD would be read as another
  // hexadecimal digit.
  EXPECT_EQ(Codes(MakeDocument6(align(3) + MakeGroup6(0xD4, 42, MakeZeros(8)) + MakeGroup6(0xD4, 43) +
                                "\xC0" + align(2) +
                                "a\xC6"
                                "b\xBD"
                                "c")),
            "PARAFORMAT({alignment=2}) BEGIN_ROW PARAFORMAT({alignment=2}) PARAFORMAT({alignment=1}) 'a' "
            "PARAFORMAT({alignment=2}) 'b' END_TABLE PARAFORMAT({alignment=2}) 'c'");
}

// A line between two cells is defined by the right or lower cell, and a line at the edge by the table.
TEST_F(Reader6Test, LinesAndFillsOfCells) {
  HideFormats();
  // Each bit in sides removes one line of the cell: 5 has two bits set and gives the empty left
  // and top borders of the second cell.
  const auto missing = [](uint8_t sides) { return MakeZeros(2) + MakeBytes({0x8B, sides, 0x8B}); };
  // Two colors, 200 and 100 in red. The fill of packet 2 gives 0x646464 with the default colors,
  // about 61 percent of the way from white to black; 61 percent of the way from 100 to 200 is 161,
  // the 0xA1 below.
  const std::string colors = MakeZeros(2) + MakeBytes({0x86, 200, 0, 0, 100, 100, 0, 0, 100, 0x86});
  // The right cell of the upper row and the cell below it share a line, so its width of 60 must
  // appear in both, as a bottom and as a top border.
  EXPECT_THAT(
      Codes(MakeDocument6(MakeGroup6(0xD4, 42, MakeZeros(8), {0, 0, 0, 0}) + MakeGroup6(0xD4, 43) +
                              MakeGroup6(0xD0, 11, missing(0)) + MakeGroup6(0xD0, 10, missing(5), {0, 0, 1}) +
                              MakeGroup6(0xD0, 11, missing(0), {0, 0, 0, 0, 2}) +
                              MakeGroup6(0xD0, 10, colors, {1, 0, 0, 0, 2}),
                          {{66, MakeZeros(8) + MakeWords({0xFFFC}) + MakeZeros(6)},
                           {67, PadToSize(MakeZeros(8) + MakeWords({0xFFFB}), 26)}})),
      EndsWith("bottomBorder={space=2 width=20} rowBorder={} columnBorder={}}) "
               "BEGIN_ROW BEGIN_CELL({}) "
               "BEGIN_CELL({leftBorder={} topBorder={} bottomBorder={space=2 width=60}}) "
               "BEGIN_ROW BEGIN_CELL({topBorder={space=2 width=20} shade={pattern=1 color=0x646464}}) "
               "BEGIN_CELL({leftBorder={space=2 width=20} topBorder={space=2 width=60} "
               "shade={pattern=1 color=0xA1}}) END_TABLE"));
}

// The style has two lines of width 50. Each gives 60 in the output, and a border there has a
// single width, so the sum, 120, is sent.
TEST_F(Reader6Test, AddsLineWidthsOfNamedStyles) {
  const std::string line = MakeBytes({9, 0, 0, 50, 0, 0, 0, 0xFF, 0, 0, 0});
  EXPECT_THAT(Codes(MakeDocument6(
                  MakeGroup6(0xD3, 15, "", {0, 0, 1}),
                  {{66, MakeZeros(8) + MakeWords({2}) + "n" + MakeZeros(6) + MakeBytes({2}) + line + line}})),
              HasSubstr("leftBorder={space=2 width=120 color=0xFF}"));
}

TEST_F(Reader6Test, ImportsEmbeddedAndLinkedPictures) {
  std::string bytes;
  printer_.getResult = [&](const flt::Code& code) {
    if (code.code == TF_DEFINE_BRIXA_OBJECT) bytes = Get(code.NumberAs<FLTOBJECTDEF>()->file);
    return 0;
  };
  const std::string placed = R"( BRIXA_OBJECT\('Img_[0-9a-f-]{36}', \{width=1440 height=720\}\)$)";
  // Packet 1 holds a count, 2, and the packet numbers 2 and 3. The picture is made of these
  // pieces, joined in that order.
  EXPECT_THAT(Codes(MakeDocument6(Box(3, {1}), {{64, MakeWords({2, 2, 3}), 1}, {111, "one"}, {111, "two"}})),
              ContainsRegex(placed));
  EXPECT_EQ(bytes, "onetwo");

  for (const char* folder : {"case/art", ".keys"}) std::filesystem::create_directories(folder);
  WriteTestFile(".keys/seal.wpg", "key");
  // Links are looked up from the folder of the document, so the input has to be in "case" for the
  // next import to find "art".
  inputName_ = "case/brief.wpd";
  WriteTestFile("case/art/seal.wpg", "seal");
  // The link uses a backslash and capitals, but the file on disk has neither, so the lookup must
  // accept both differences.
  EXPECT_THAT(Codes(MakeDocument6(Box(3, {1}), {{64, "ART\\SEAL.WPG"}})), ContainsRegex(placed));
  // A linked picture is the user's own file: unlike a temporary one, it must still be there after
  // the import.
  EXPECT_EQ(Get("case/art/seal.wpg"), bytes);
  // None of these gives a picture: a path that leaves the document's folder, a folder, a device
  // that never ends, a file that doesn't exist and an empty name. Each link is dropped without an
  // error, and the text after the box is still sent.
  for (const char* link : {"../.keys/seal.wpg", "art", "/dev/zero", "missing", ""})
    EXPECT_EQ(Codes(MakeDocument6(Box(3, {1}) + "g", {{64, link}})), "'g'");
}

TEST_F(Reader6Test, RecognizesWordPerfect6Files) {
  ole::StorageTree tree;
  // A compound file counts only if it has the stream "PerfectOffice_MAIN". The same document in a
  // stream with another name is refused, so foreign must be written before that stream is added.
  tree.SetStream("Other", MakeDocument6("g"));
  const std::string foreign = *ole::WriteCompoundFile(tree);
  tree.SetStream("PerfectOffice_MAIN", MakeDocument6("g"));
  const std::string compound = *ole::WriteCompoundFile(tree);
  EXPECT_EQ(Codes(compound), "'g'");
  EXPECT_TRUE(IsMine(compound) && IsMine(MakeDocument6("")));
  EXPECT_FALSE(IsMine(foreign) || IsMine(MakeDocument5("", {}, 2)) || IsMine(MakePicture(2)));

  // -905 means that the file isn't one for this reader, and -903 that it is damaged. An encrypted
  // file gives -905 here, although the version 5 reader returns -903 for it. Each file must log
  // exactly one message.
  const std::tuple<std::string, const char*, const char*> refused[] = {
      {foreign, " => -905", "Non-WordPerfect file header"},
      {MakePicture(), " => -905", "document or set file"},
      {MakeDocument5("g"), " => -905", "6/7/8"},
      {MakeDocument6("g").replace(12, 1, "k"), " => -905", "encrypted: input"},
      {MakeDocument6("g").substr(0, 10), " => -903", "Error reading file header"},
      {MakeDocument6("g").replace(16, 1, "k"), " => -903", "No index"}};
  for (const auto& [bytes, result, message] : refused) {
    EXPECT_EQ(Codes(bytes), result);
    EXPECT_THAT(TakeLog(), ElementsAre(HasSubstr(message)));
  }
}

TEST_F(Reader6Test, MaliciousFilesAndRejections) {
  HideFormats();
  // The note's packet refers to itself. The inner reference is logged and skipped, but its number
  // stays in the text, which gives 'g1'.
  EXPECT_EQ(Codes(MakeDocument6(Footnote(1), {MakeTextPacket6("g" + Footnote(1))})),
            "POPUP_LINK({}) 'g1' START_LINK_TEXT '1' END_LINK");
  EXPECT_THAT(TakeLog(), ElementsAre(HasSubstr("offset: 55.")));

  std::vector<Packet> doubling;
  // Builds packets 1 to 14, each with three references to the next. No packet refers to itself,
  // but the work triples at each step: packet 14 alone would be read 3^13 = 1,594,323 times. The
  // reader must stop with an error long before that, and still close the links that it opened.
  for (uint16_t next = 2; next < 16; ++next)
    doubling.push_back(MakeTextPacket6(Footnote(next) + Footnote(next) + Footnote(next)));
  EXPECT_THAT(Codes(MakeDocument6(Footnote(1), doubling)), EndsWith("START_LINK_TEXT END_LINK => -903"));
  EXPECT_THAT(TakeLog(), ElementsAre(HasSubstr("Packet data corrupt")));

  // A refused note loses its text and its END_NOTE, and the import goes on with "g".
  SetResult(TF_NOTE, TFERR_REFUSED);
  EXPECT_EQ(Codes(MakeDocument6(MakeGroup6(0xD4, 29, "", {1}) + "g", {MakeTextPacket6("why")})), "NOTE 'g'");
  // A cancelled status update ends the import with -906, so the "h" is not sent.
  SetResult(TF_STATUS_UPDATE, TFERR_CANCELLED);
  EXPECT_EQ(Codes(MakeDocument6("g\x81h")), "'g' HARD_SPACE => -906");
}

}  // namespace
}  // namespace wp::test
