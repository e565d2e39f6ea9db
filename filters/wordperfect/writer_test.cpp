/*
 * Checks the writers for WordPerfect 5 and 6 by sending them codes in printed form. Some tests
 * compare the written bytes or the writers' return values. Others read the output back with the
 * import filter of the same version and compare the printed codes, so a failure there can come
 * from the writer or the reader. Formatting codes are hidden from the printed result until a test
 * asks for them. Messages are taken from a log after the runs that cause them, so the order of
 * these steps matters.
 */
#include <gmock/gmock.h>

#include "filters/kit/testing/filter_fixture.h"
#include "filters/wordperfect/testing/sample_documents.h"
#include "filters/wordperfect/wordperfect.enu.h"
#include "filters/wordperfect/wp5/export_filter.h"
#include "filters/wordperfect/wp5/import_filter.h"
#include "filters/wordperfect/wp6/export_filter.h"
#include "filters/wordperfect/wp6/import_filter.h"

namespace wp::test {
namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using To5 = v5::WP5xToFilter;
using To6 = v6::WP6xToFilter;

class WriterTest : public flt::FilterFixture {
 protected:
  // These codes would clutter expectations about text and structure. A test that checks formats
  // erases the code concerned from the set before it reads anything back.
  WriterTest() { printer_.hiddenCodes.insert({TF_CHARFORMAT, TF_PARAFORMAT, TF_DISABLE, TF_ENABLE}); }

  std::string Back5(const std::string& codes) { return Read<v5::Fr5xFilter>(Write<To5>(codes)); }
  std::string Back6(const std::string& codes) { return Read<v6::WP6xFromFilter>(Write<To6>(codes)); }
  // The codes are added to the failure message because the same call checks two formats and many
  // tests call it repeatedly.
  void ExpectOfBoth(const std::string& codes, const testing::Matcher<std::string>& back) {
    EXPECT_THAT(Back5(codes), back) << codes;
    EXPECT_THAT(Back6(codes), back) << codes;
  }

  // Sends the codes to a writer. Returns all results that aren't 0, followed by the result of closing the
  // file.
  template <typename Writer>
  std::vector<int32_t> Answers(const std::string& codes) {
    // The callback below is a lambda without captures that gets its state through one context
    // pointer, so the writer and the list of answers have to travel together.
    struct Run {
      Writer writer;
      std::vector<int32_t> answers;
    } run{Writer(Start())};
    // This is an EXPECT, so the codes are sent even if opening fails, and the later answers then
    // show the consequences.
    EXPECT_EQ(run.writer.Open(outputName_), 0);
    flt::SendPrintedCodes(codes, {[](void* context, TFCODE code, const void* data, uintptr_t number) {
                                    Run& run = *static_cast<Run*>(context);
                                    if (const int32_t answer = run.writer.WriteCode({code, data, number}))
                                      run.answers.push_back(answer);
                                    // The sender sees success even after an error. That way a test
                                    // can observe how the writer answers the codes that follow a
                                    // failure.
                                    return 0;
                                  },
                                  &run});
    // The result of closing is added even if it is 0, so the list has at least one element and its
    // last one belongs to Close.
    run.answers.push_back(run.writer.Close());
    return run.answers;
  }
};

std::string Repeated(const std::string& codes, int count) {
  std::string all;
  while (count-- > 0) all += codes;
  return all;
}

TEST_F(WriterTest, BytesOfShortDocuments) {
  // The numbers depend on each other: 16 bytes precede the block padded to 50, so the data begins
  // at 66. Eight bytes there lead to 74, and two more lead to the start of the text at 76. A
  // change to one size moves all later offsets.
  EXPECT_EQ(Write<To5>(""),
            Prefix({.start = 76, .minor = 1}).ToBytes() +
                PadToSize(MakeWords({0xFFFB, 5, 50, 0, 0, 6, 8, 0, 66, 0, 8, 2, 0, 74, 0}), 50) +
                MakeWords({8, 0x7C, 0x78, 0, 0}));
  // Byte 1 comes out as 0x80 like the space, because control characters count as blanks. The byte
  // 0xA0 and the code HARD_SPACE both give 0x81.
  EXPECT_EQ(Write<To6>("'g h\\xE9\\x01\\xA0\\xAD' HARD_SPACE TAB PAGE_BREAK"),
            MakeDocument6("g\x80h" + MakeBytes({0xF0, 41, 1, 0xF0, 0x80, 0x81, 0x82, 0x81}) +
                          MakeGroup6(0xE0, 17) + "\xC7"));
  // The first RECORD_NEW writes nothing, since no paragraph precedes it, while the last one leaves
  // a line end although no text follows. The byte 0x0A within text becomes a space, so it can't be
  // mistaken for a line end.
  EXPECT_THAT(Write<To5>("RECORD_NEW 'g\\xE9\\x0A\\xA0\\xAD' END_LINE 'h' RECORD_NEW"),
              EndsWith("\xD1g" + MakeBytes({0xC0, 41, 1, 0xC0}) + " \xA0\xAC\nh\n"));
  EXPECT_THAT(Write<To5>("CHARFORMAT({font='Mono' family=3 size=240}) 'g'"),
              AllOf(HasSubstr(MakeBytes({0xD1, 1, 35, 0, 0}) + MakeWords({475})),
                    HasSubstr(MakeWords({600}) + MakeBytes({64, 35, 0, 1, 0xD1}))));
  EXPECT_THAT(Write<To6>("PARAFORMAT({lineSpacing=32769 spaceAfter=360}) 'g'"),
              EndsWith(MakeGroup6(0xD3, 1, MakeBytes({0, 0x80, 1, 0})) +
                       MakeGroup6(0xD3, 10, MakeBytes({0, 127, 2, 0})) + "g"));
  EXPECT_THAT(Write<To6>("GENERATE(-, 1) GENERATE(-, 3) GENERATE(-, 5)"),
              AllOf(HasSubstr(MakeBytes({0xD4, 64, 10})), HasSubstr(MakeBytes({0xD4, 47, 10}))));
  // With this option, a line break comes back as a paragraph end enclosed in a style of its own,
  // which tells it apart from an ordinary RECORD_NEW.
  EXPECT_THAT(Read<v6::WP6xFromFilter>(Write<To6>("'g' END_LINE 'h'", "{Options:Apply Special Styles=1}")),
              EndsWith("'g' CHAR_STYLE('Line Break') RECORD_NEW END_CHAR_STYLE('Line Break') 'h'"));
}

TEST_F(WriterTest, StylesAndFormatChanges) {
  const std::string styles =
      "DEFINE_CHAR_STYLE('A', {char={bold=1}}) DEFINE_PEN('B', {char={italic=1}}) "
      "DEFINE_LEVEL_STYLE('Chapter', {char={size=360} para={alignment=1}}) ";
  // The style name 'a' finds the definition of 'A', so case doesn't matter. Ending 'A' while 'B'
  // is still open must not end 'B', which therefore starts again before 'h'. At the end of the
  // paragraph 'B' is closed too, and 'i' has no style.
  ExpectOfBoth(
      styles + "RECORD_NEW CHAR_STYLE('a') PEN('B') 'g' END_CHAR_STYLE('A') 'h' RECORD_NEW 'i'",
      ContainsRegex(
          R"('A', \{mode=. char=\{bold=1\}.* CHAR_STYLE\('B'\) 'g' .* CHAR_STYLE\('B'\) 'h' END_CHAR_STYLE\('B'\) RECORD_NEW 'i'$)"));
  // The style arrives after 'g' but applies to the whole paragraph, so it has to come back in
  // front of the text. The long name is replaced by a numbered one, in the definition and in its
  // use alike.
  EXPECT_THAT(Back6("DEFINE_PARA_STYLE('A rather long name', {char={font='Arial'}}) RECORD_NEW 'g' "
                    "PARA_STYLE('A rather long name')"),
              EndsWith("('PStyle 1', {mode=1 char={font='Arial' size=240} para={alignment=0 lineSpacing=1}}) "
                       "PARA_STYLE('PStyle 1') 'g'"));
  // A positive first indent turns into a TAB, a negative one doesn't. The link shrinks to a '?' as
  // its text, and the words it enclosed follow it in the link's style.
  EXPECT_THAT(Back5("DEFINE_LINK_STYLE('Jump', {}) PARAFORMAT({firstIndent=360}) JUMP_LINK({style='Jump' "
                    "destination='Top'}) 'g' END_LINK END_PARA PARAFORMAT({firstIndent=-360}) 'h'"),
              EndsWith("TAB JUMP_LINK({destination='Top'}) '?' END_LINK CHAR_STYLE('Jump') 'g' "
                       "END_CHAR_STYLE('Jump') RECORD_NEW 'h'"));

  // A link that already has this form must stay as it is. Otherwise each further round trip would
  // add another '?'.
  EXPECT_THAT(Back5("JUMP_LINK({destination='Top'}) '?' END_LINK 'g'"),
              EndsWith("JUMP_LINK({destination='Top'}) '?' END_LINK 'g'"));

  printer_.hiddenCodes.erase(TF_CHARFORMAT);
  // Direct formatting has to win over the style, even where it switches something off that the
  // style turns on.
  ExpectOfBoth(styles + "RECORD_NEW CHAR_STYLE('A') CHARFORMAT({bold=0}) 'g'",
               ContainsRegex(R"(bold=0[^)]*\) 'g')"));
  // The size of the level style ends with its paragraph, so 'h' is back at 240.
  ExpectOfBoth(styles + "RECORD_NEW('Chapter') 'g' RECORD_NEW 'h'",
               ContainsRegex(R"(size=360\}\) 'g'.*size=240\}\) 'h')"));
  // The codes that end the style enclose the line end.
  EXPECT_THAT(Write<To6>(styles + "RECORD_NEW('Chapter') 'g' RECORD_NEW 'h'"),
              HasSubstr(MakeBytes({0xDD, 0xCC, 0xDD, 9, 10, 0, 3})));
  printer_.hiddenCodes.erase(TF_PARAFORMAT);
  // The positions 32766 and 32767 are no distances but stand for the middle and the right end of
  // the line. With a width of 9360 they become 4680 and 9360, and the stops are then sorted by
  // position.
  ExpectOfBoth("PARAFORMAT({tabs=[{position=32767 kind=2} {position=32766 kind=1}]}) 'g'",
               HasSubstr("tabs=[{position=4680 kind=1} {position=9360 kind=2}]"));
  // Width 24 comes back as 20. The pattern allows no text between the empty border and 'h', so the
  // border must be gone before the second paragraph begins.
  EXPECT_THAT(Back6("PARAFORMAT({topBorder={width=24}}) 'g' END_PARA 'h'"),
              ContainsRegex(R"(topBorder=\{space=2 width=20\}.*'g'.*topBorder=\{\}[^']*'h')"));
}

TEST_F(WriterTest, NestedTexts) {
  // A note can't contain another one, so 'h' joins the outer text, set off by spaces. The link
  // text 'j' moves behind the mark, which is numbered anew. The second popup is never ended by the
  // codes, and the writer closes it at the end.
  ExpectOfBoth("POPUP_LINK 'g' NOTE 'h' END_NOTE 'i' START_LINK_TEXT 'j' END_LINK POPUP_LINK 'k'",
               "RECORD_NEW POPUP_LINK({}) 'g h i' START_LINK_TEXT '1' END_LINK 'j' POPUP_LINK({}) 'k' "
               "START_LINK_TEXT '2' END_LINK");
  // A header within a note is dropped without splitting the note. In the second note, END_NOTE
  // also ends the open footer, or 'i' would vanish with it.
  ExpectOfBoth("NOTE 'g' HEADER 'lost' END_HEADER 'h' END_NOTE NOTE FOOTER END_NOTE 'i'",
               ContainsRegex("NOTE 'gh' END_NOTE .*'i'"));
  // DISABLE is counted: after two of them, a single ENABLE doesn't bring the text back, so 'lost'
  // stays out.
  ExpectOfBoth("HEADER 'g' END_HEADER DISABLE DISABLE ENABLE 'lost' ENABLE RECORD_NEW 'h'",
               "RECORD_NEW HEADER 'g' END_HEADER 'h'");
  EXPECT_EQ(Back5("TITLE('Brief') RECORD_NEW 'g'"), "RECORD_NEW TITLE('Brief') 'g'");
  EXPECT_EQ(Back6("AUTHOR 'lost' TAB END_LINE END_RESOURCE 'g'"), "RECORD_NEW 'g'");
  // Six of these nine codes are refused with 101, such as those with unknown names, the surplus
  // END_NOTE and the row outside a table. Closing still gives 0, so refused codes don't spoil the
  // document.
  const std::string codes =
      "CHAR_STYLE('None') FIELD('None') END_PEN('None') NOTE HEADER END_HEADER END_NOTE END_NOTE BEGIN_ROW";
  EXPECT_THAT(Answers<To5>(codes), ElementsAre(101, 101, 101, 101, 101, 101, 0));
  EXPECT_THAT(Answers<To6>(codes), ElementsAre(101, 101, 101, 101, 101, 101, 0));

  // The two names differ only in their 41st character. Cutting them off would make them equal, so
  // they are shortened to 36 letters plus '~1' and '~2', and the link must follow its own
  // destination.
  const std::string first = std::string(40, 'n') + "1", second = std::string(40, 'n') + "2";
  EXPECT_THAT(
      Back6("JUMPDEST('" + first + "') JUMPDEST('" + second + "') JUMP_LINK({destination='" + first +
            "'}) 'g' RECORD_NEW"),
      ContainsRegex(
          R"(JUMPDEST\('n{36}~1'\) JUMPDEST\('n{36}~2'\) JUMP_LINK\(\{destination='n{36}~1'\}\) 'g' END_LINK RECORD_NEW)"));
}

TEST_F(WriterTest, NotesHaveOnlyOneMark) {
  const std::string popup = " POPUP_LINK 'a' START_LINK_TEXT ",
                    back = " POPUP_LINK({}) 'a' START_LINK_TEXT '1' END_LINK";
  // The file numbers the notes itself, so a link text that is merely a mark would appear twice. A
  // number right after a word, or a letter with an offset as in the next case, counts as a mark
  // and is dropped.
  ExpectOfBoth("RECORD_NEW 'word'" + popup + "'7' END_LINK ' on'", "RECORD_NEW 'word'" + back + " ' on'");
  ExpectOfBoth("RECORD_NEW 'word '" + popup + "CHARFORMAT({offset=-60}) 'b' CHARFORMAT({}) END_LINK",
               "RECORD_NEW 'word '" + back);
  // Here the number belongs to the sentence: a space precedes the '3', and it has no offset. In
  // the next case, '1' and 'st' arrive separately but form one word, so the decision can't be made
  // on the first piece alone.
  ExpectOfBoth("RECORD_NEW 'chapter '" + popup + "'3' END_LINK", "RECORD_NEW 'chapter '" + back + " '3'");
  ExpectOfBoth("RECORD_NEW 'word'" + popup + "'1' 'st' END_LINK", "RECORD_NEW 'word'" + back + " '1st'");
  const std::string link = " START_LINK_TEXT CHARFORMAT({offset=-60}) '7' END_LINK",
                    number = " START_LINK_TEXT '1'";
  // The note repeats its mark 7 at its beginning, where it is dropped. The same digit in the
  // second paragraph is text and stays.
  ExpectOfBoth("POPUP_LINK CHARFORMAT({bold=1}) '7' CHARFORMAT({}) ' See' END_PARA '7'" + link,
               HasSubstr("' See' RECORD_NEW '7'" + number));
  // A note that merely begins with the digit of its mark keeps it, both before a period and as
  // part of a longer number.
  ExpectOfBoth("POPUP_LINK '7. Mose'" + link, HasSubstr("'7. Mose'" + number));
  ExpectOfBoth("POPUP_LINK '7000 years'" + link, HasSubstr("'7000 years'" + number));
}

TEST_F(WriterTest, KeepsFontsAndSizes) {
  printer_.hiddenCodes.erase(TF_CHARFORMAT);
  // The pattern is built from the first and the last field, for example font='Arial' and size=210.
  // The family between them isn't compared, and [^}]* makes sure that both fields belong to the
  // same format.
  for (const std::string font : {"font='Arial' family=2 size=210", "font='Courier' family=3 size=180",
                                 "font='Optima' family=1 size=240"})
    ExpectOfBoth("CHARFORMAT({" + font + "}) 'g'", ContainsRegex(font.substr(0, font.find(" f")) + "[^}]*" +
                                                                 font.substr(font.rfind(' ')) + ".*'g'"));
}

TEST_F(WriterTest, KeepsSizeOfSuperscriptAndSubscript) {
  printer_.hiddenCodes.erase(TF_CHARFORMAT);
  // The offset may change on the way, hence the open number in the pattern, but the size has to
  // return exactly, whether it is far below 240 or close to it.
  for (const std::string size : {"120", "200", "230"}) {
    const std::string script = "'g' CHARFORMAT({size=" + size + " offset=-100}) 'h'";
    for (const std::string& back : {Back5(script), Back6(script)})
      EXPECT_THAT(back, ContainsRegex("size=" + size + " offset=-[0-9]+}\\) 'h'"));
  }
}

TEST_F(WriterTest, CountsUnsupportedLetters) {
  ExpectOfBoth("RECORD_NEW 'a' CHARFORMAT({font='Arial' charSet=177}) '\\xF9\\xEC \\xE1'",
               HasSubstr("'a?? ?'"));
  // Three letters are replaced and the space between them isn't counted. There are two messages
  // because each writer reports its own total.
  EXPECT_THAT(TakeLog(), ElementsAre(HasSubstr("replaced: 3"), HasSubstr("replaced: 3")));
}

TEST_F(WriterTest, HiddenTextStaysHidden) {
  printer_.hiddenCodes.erase(TF_CHARFORMAT);
  EXPECT_THAT(Back6("'g' CHARFORMAT({hidden=1}) 'h' END_PARA CHARFORMAT({}) 'i'"),
              ContainsRegex("'g' CHARFORMAT[^)]*hidden=1[^)]*\\) 'h'.*hidden=0[^)]*\\) 'i'"));
  printer_.hiddenCodes.insert(TF_CHARFORMAT);
  // In version 5, hidden text doesn't survive, whether a format or a style hides it: 'h' and 'j'
  // disappear and 'gik' remains.
  EXPECT_EQ(
      Back5("DEFINE_CHAR_STYLE('A', {char={hidden=1}}) 'g' CHARFORMAT({hidden=1}) 'h' CHARFORMAT({}) 'i' "
            "CHAR_STYLE('A') 'j' END_CHAR_STYLE('A') 'k'"),
      "RECORD_NEW DEFINE_CHAR_STYLE('A', {mode=3 char={}}) 'gik'");
}

TEST_F(WriterTest, ListsHaveHangingIndentAtFirstTab) {
  printer_.hiddenCodes.erase(TF_PARAFORMAT);
  const std::string hanging = "PARAFORMAT({leftIndent=720 firstIndent=-360}) ";
  // The second paragraph has the same indents but no TAB, and must keep its left indent as well.
  ExpectOfBoth(hanging + "'1.' TAB 'g' END_PARA " + hanging + "'h'",
               ContainsRegex("leftIndent=720 [^)]*firstIndent=-360.*leftIndent=720"));
}

TEST_F(WriterTest, CentersAndRightAlignsTextInOneLine) {
  printer_.hiddenCodes.erase(TF_PARAFORMAT);
  const std::string stops = "tabs=[{position=32766 kind=1} {position=32767 kind=2}]";
  // The format with both stops is expected directly before the second TAB, not at the start of the
  // paragraph.
  ExpectOfBoth("PARAFORMAT({" + stops + "}) TAB 'g' TAB 'h' END_PARA 'i'",
               AllOf(HasSubstr(stops + "}) TAB 'h'"), HasSubstr("'i'")));
}

TEST_F(WriterTest, TablesThatDoNotFitAGrid) {
  printer_.hiddenCodes.insert(TF_BEGIN_CELL);
  // The second row has three cells, but only two widths are given. The value -5000 returns as
  // 4680, half of 9360, and the unlisted third column gets 3120, a third of it.
  ExpectOfBoth("BEGIN_TABLE({columns=[1200 -5000]}) 'g' ROWBRK 'h' COLBRK 'i' COLBRK 'j' END_TABLE",
               HasSubstr("columns=[1200 4680 3120]"));
  // The widths add up to 28080, three times 9360, so each is divided by three and their ratio
  // stays 1:2.
  ExpectOfBoth("BEGIN_TABLE({columns=[9360 18720]}) 'g' COLBRK 'h' END_TABLE",
               HasSubstr("columns=[3120 6240]"));
  // After 31 empty cells, 'g' is in the 32nd cell and 'h' in the 33rd. Even if there are too many
  // cells for a row, their text must not be lost.
  ExpectOfBoth(
      "BEGIN_TABLE BEGIN_ROW " + Repeated("BEGIN_CELL ", 31) + "BEGIN_CELL 'g' BEGIN_CELL 'h' END_TABLE",
      ContainsRegex("0x1F\\) BEGIN_ROW 'g' [A-Z_]+ 'h' END_TABLE"));
  // An inner table is dissolved into the text of the outer cell, with a TAB between its columns.
  // The last table has no content and leaves no trace, which the $ verifies.
  ExpectOfBoth("BEGIN_TABLE 'g' BEGIN_TABLE 'h' COLBRK 'i' END_TABLE 'j' END_TABLE BEGIN_TABLE END_TABLE",
               ContainsRegex("'g' [A-Z_]+ 'h' TAB 'i' [A-Z_]+ 'j' END_TABLE$"));
  // The upper half of the number says how many more rows a cell covers. In the next case 0x90000
  // asks for nine, but only one follows, so 0x10000 remains. In the last case the row without
  // cells disappears, which lowers the extent of each cell above it by one.
  printer_.hiddenCodes.erase(TF_BEGIN_CELL);
  // A cell can't extend beyond the table. A short row is filled up to the cell that covers it.
  ExpectOfBoth("BEGIN_TABLE BEGIN_ROW BEGIN_CELL BEGIN_CELL BEGIN_CELL(-, 0x90000) BEGIN_ROW BEGIN_CELL 'g'",
               ContainsRegex(R"(0x10000\) BEGIN_ROW BEGIN_CELL[^)]*\) 'g' BEGIN_CELL[^)]*\) END_TABLE)"));
  // The row after the first one has no cells.
  ExpectOfBoth(
      "BEGIN_TABLE BEGIN_ROW BEGIN_CELL(-, 0x20000) 'g' BEGIN_CELL(-, 0x10000) 'h' BEGIN_ROW BEGIN_ROW "
      "BEGIN_CELL 'i'",
      ContainsRegex(R"(0x10000\) 'g' BEGIN_CELL[^)]*\}\) 'h' BEGIN_ROW BEGIN_CELL[^)]*\}\) 'i' END_TABLE)"));
}

// The second cell has a line on its left side, because the first one has a line on its right side.
TEST_F(WriterTest, LinesAndFillsOfCells) {
  printer_.hiddenCodes.erase(TF_BEGIN_CELL);
  // Matches a border without a line, which may still carry a distance.
  const std::string none = "=\\{(space=6)?\\} ";
  ExpectOfBoth(
      "BEGIN_TABLE({rowBorder={} columnBorder={} topBorder={} leftBorder={} rightBorder={} bottomBorder={}}) "
      "BEGIN_ROW(-, 1) BEGIN_CELL({rightBorder={width=20}}, 1) 'g' BEGIN_CELL 'h' END_TABLE",
      ContainsRegex("BEGIN_ROW\\(-, 1\\).*leftBorder" + none + "topBorder" + none +
                    ".*'g'.*leftBorder=[^}]*width=[^}]*\\} topBorder" + none + ".*'h'"));
  // A table without any border settings must not gain lines on the way.
  ExpectOfBoth("BEGIN_TABLE 'g' END_TABLE", Not(ContainsRegex("BEGIN_CELL.*width=.*'g'")));
  EXPECT_THAT(Back6("BEGIN_TABLE({alignment=1 shade={pattern=1 color=0xFF}}) 'g'"),
              ContainsRegex("alignment=1.*shade=\\{pattern=1 color=0xFF.*'g'"));
}

TEST_F(WriterTest, EmbedsOnlyWpgPictures) {
  WriteTestFile("one.wpg", MakePicture()), WriteTestFile("two.wpg", MakePicture(2)),
      WriteTestFile("other.bmp", std::string(40, 'B'));
  const std::string definitions =
      "DEFINE_BRIXA_OBJECT('Two', {file='two.wpg'}) DEFINE_BRIXA_OBJECT('Other', {file='other.bmp'}) "
      "DEFINE_BRIXA_OBJECT('None', {file='none'}) ";
  // Version 5 refuses the picture in the newer format too, while version 6 accepts it and refuses
  // just the bitmap and the missing file.
  EXPECT_THAT(Answers<To5>(definitions), ElementsAre(100, 100, 100, 0));
  EXPECT_THAT(Answers<To6>(definitions), ElementsAre(100, 100, 0));
  ExpectOfBoth(definitions + "BRIXA_OBJECT('Other') BRIXA_OBJECT('Other') 'g'", "RECORD_NEW 'g'");
  // The object is used twice in each document, but each writer reports it once.
  EXPECT_THAT(TakeLog(), ElementsAre(HasSubstr("'Other' was left out"), HasSubstr("'Other' was left out")));

  // Compares the embedded bytes during reading, as a definition with the right name could still
  // hold a damaged picture.
  printer_.getResult = [&](const flt::Code& code) {
    if (code.code == TF_DEFINE_BRIXA_OBJECT) {
      EXPECT_EQ(Get(code.NumberAs<FLTOBJECTDEF>()->file), MakePicture());
    }
    return 0;
  };
  // The picture's own size is 1440 by 720. A given width of 360 yields the height 180, and 14400
  // is reduced to the text width of about 9360. In the table, the limit is the column of 2000,
  // less some space. The ratio 2:1 is kept throughout, and a definition inside a note doesn't
  // interrupt its text.
  ExpectOfBoth(
      "NOTE 'g' DEFINE_BRIXA_OBJECT('One', {file='one.wpg'}) 'h' END_NOTE BRIXA_OBJECT('One') "
      "BRIXA_OBJECT('One', {width=360}) BRIXA_OBJECT('One', {width=14400}) BEGIN_TABLE({columns=[1000 "
      "2000]}) "
      "'g' COLBRK BRIXA_OBJECT('One', {width=4000 height=2000})",
      ContainsRegex(
          "NOTE 'gh' END_NOTE.*width=1440 height=720.*width=360 height=180.*width=936. height=4680.*"
          "'g'.*width=17.. height=8[78]."));
}

TEST_F(WriterTest, MovesLongNotesIntoTheText) {
  const std::string text(33'000, 'g'), popup = "RECORD_NEW 'a' POPUP_LINK '" + text + "' ";
  EXPECT_THAT(Back5(popup + "START_LINK_TEXT '1' END_LINK 'b'"), HasSubstr("'a' POPUP_LINK"));
  EXPECT_THAT(TakeLog(), testing::IsEmpty());
  // Together the two pieces have 66,000 characters, more than 16 bits can count. The note becomes
  // a paragraph of its own, and its link text '1' is kept because there is no automatic mark any
  // more.
  EXPECT_EQ(Back5(popup + "CHARFORMAT({bold=1}) '" + text + "' START_LINK_TEXT '1' END_LINK 'b'"),
            "RECORD_NEW 'a' RECORD_NEW '" + text + text + "' RECORD_NEW '1b'");
  EXPECT_THAT(TakeLog(), ElementsAre(EndsWith(flt::GetMessageText(msg::kNoteTooLong))));
}

TEST_F(WriterTest, FailsIfLimitsAreExceeded) {
  const auto tooLarge = ElementsAre(EndsWith(flt::GetMessageText(msg::kDocumentTooLarge)));
  // One code fails when the limit is reached, and Close repeats the error instead of reporting a
  // complete file.
  EXPECT_THAT(Answers<To6>(Repeated("JUMPDEST('g') ", 65'535)), ElementsAre(-901, -901));
  EXPECT_THAT(TakeLog(), tooLarge);
  // Links to the same destination share their entry, so this word doesn't grow with the number of
  // links.
  EXPECT_EQ(Write<To6>(Repeated("JUMP_LINK({destination='g'}) ", 3)).substr(18, 2), MakeWords({2}));

  std::string styles;
  // Style '254' is the 255th and still comes back as a style. 'Last' is one too many, so its
  // italics have to return as direct formatting.
  for (int i = 0; i < 255; ++i) styles += "DEFINE_CHAR_STYLE('" + std::to_string(i) + "', {}) ";
  printer_.hiddenCodes.erase(TF_CHARFORMAT);
  EXPECT_THAT(
      Back5(styles + "DEFINE_CHAR_STYLE('Last', {char={italic=1}}) CHAR_STYLE('254') 'g' "
                     "END_CHAR_STYLE('254') CHAR_STYLE('Last') 'h'"),
      ContainsRegex(R"( CHAR_STYLE\('254'\) [^)]*\) 'g' END_CHAR_STYLE\('254'\) [^)]*italic=1[^)]*\) 'h')"));
}

TEST_F(WriterTest, PreservesLongText) {
  std::string codes = "RECORD_NEW '0'";
  // Each paragraph has its own number, so lost, repeated or swapped paragraphs show up. The same
  // string serves as input and expectation.
  for (int i = 1; i < 30'000; ++i) codes += " RECORD_NEW '" + std::to_string(i) + "'";
  ExpectOfBoth(codes, codes);
}

TEST_F(WriterTest, KeepsReportingFullDisk) {
  const std::string large = "'" + std::string(200'000, 'g') + "' RECORD_NEW ";
  ExpectOfBoth(large + "'h'", AllOf(EndsWith("gg' RECORD_NEW 'h'"), testing::SizeIs(testing::Gt(200'000u))));

  // Creating, resizing and flushing succeed and each write fails, so the error first appears when
  // data is really written.
  struct FullDisk : platform::FileJournal {
    int OnCreate(const std::string&) override { return 0; }
    int OnWrite(const std::string& path, uint64_t, const void* bytes, size_t count) override {
      const std::string_view written(static_cast<const char*>(bytes), count);
      // A run of the letter would mean that document text reaches the disk in readable form.
      EXPECT_EQ(written.find("gggggggg"), written.npos) << path << " can be read by others";
      return platform::kDiskFull;
    }
    int OnResize(const std::string&, uint64_t) override { return 0; }
    int OnFlush(const std::string&) override { return 0; }
    int OnFlushDirectory(const std::string&) override { return 0; }
    int OnDelete(const std::string&) override { return 0; }
  } disk;
  platform::SetFileJournal(&disk);
  // An error must persist: after the first failure, the following codes and Close give the same
  // answer. The short document below is written only on closing, so there Close alone fails.
  EXPECT_THAT(Answers<To6>(large + "'h'"), ElementsAre(-903, -903, -903));
  EXPECT_THAT(Answers<To5>("'g'"), ElementsAre(-903));
  // The journal is a local object set for the whole process, so it has to be removed before the
  // test ends.
  platform::SetFileJournal(nullptr);
  EXPECT_THAT(TakeLog(), ElementsAre(HasSubstr("BrixaTxt"), HasSubstr("output")));
}

}  // namespace
}  // namespace wp::test
