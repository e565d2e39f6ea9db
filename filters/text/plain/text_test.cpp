/*
 * Tests the filters for text and tables by comparing whole conversions. Read() and
 * RunChainFilter() return the resulting codes as one string, in which "=> -903" shows that the
 * filter failed, and Write() goes the opposite way, from codes to the bytes of a file. TakeLog()
 * returns the messages of the conversions before it. Most cases are chosen at borders, such as the
 * end of a block, a change of the font or the row limit of a table.
 */
#include <gmock/gmock.h>

#include <random>
#include <sstream>

#include "filters/kit/testing/filter_fixture.h"
#include "filters/text/plain/delimited_text.h"
#include "filters/text/plain/text_reader.h"
#include "filters/text/plain/text_writer.h"
#include "platform/test_seed.h"

namespace plain {
namespace {

using namespace std::string_literals;
class TextTest : public flt::FilterFixture {};

TEST_F(TextTest, ConvertsLineBreaksAsOptionsSay) {
  const char kText[] = "a\r\nb\n\n\nc\r d\te\f\x15\1\n\ff\f\r\ng";
  // This part is the same with all options, because an indented line or a page break begins a
  // record in any case. The character \1 is dropped.
  const std::string kRest =
      "RECORD_NEW 'c' RECORD_NEW ' d' TAB 'e' PAGE_BREAK RECORD_NEW '\\xA7' PAGE_BREAK RECORD_NEW 'f' "
      "PAGE_BREAK RECORD_NEW 'g'";
  // The three line ends after "b" leave two blank lines if line ends are kept, but only one if
  // lines are joined, since then an empty line is the normal separator.
  const std::pair<const char*, const char*> kCases[] = {{"Break=0", "'a b' END_LINE"},
                                                        {"Break=1", "'a' RECORD_NEW 'b' END_LINE END_LINE"},
                                                        {"Break=2", "'a' END_PARA 'b' END_LINE END_LINE"},
                                                        {"Break=3;Strip Blank Lines=1", "'a' END_LINE 'b'"},
                                                        {"Break=4", "'ab' END_LINE"}};
  for (const auto& [options, codes] : kCases)
    EXPECT_EQ(Read<FromASCII>(kText, "{Options:"s + options + "}"), "RECORD_NEW "s + codes + ' ' + kRest);
}

TEST_F(TextTest, KeepsBlankPages) {
  // Two page breaks in a row give a record with nothing but a page break. The line end between the
  // next two doesn't count as a blank line.
  EXPECT_EQ(Read<FromASCII>("\fa\f\f\n\fb"),
            "RECORD_NEW PAGE_BREAK RECORD_NEW 'a' PAGE_BREAK RECORD_NEW PAGE_BREAK RECORD_NEW PAGE_BREAK "
            "RECORD_NEW 'b'");
}

TEST_F(TextTest, ConvertsUtf8UnlessOptionsSpecifyEncoding) {
  // The byte order mark yields no text, and the ligature becomes two letters.
  EXPECT_EQ(Read<FromASCII>("\xEF\xBB\xBF"
                            "café ﬁn"),
            "RECORD_NEW 'caf\\xE9 fin'");
  // The quotation marks and the number sign exist in character set 204 too, so the font doesn't
  // change for them. It ends before "b" and before each new record.
  EXPECT_EQ(Read<FromASCII>("a Жук — «№1» b\n α≤\u2211\n日é"),
            "RECORD_NEW 'a ' CHARFORMAT({font='Times New Roman' family=1 charSet=204}) '\\xC6\\xF3\\xEA "
            "\\x97 \\xAB\\xB91\\xBB ' CHARFORMAT({}) 'b' RECORD_NEW ' ' CHARFORMAT({font='Times New Roman' "
            "family=1 charSet=161}) '\\xE1' CHARFORMAT({}) '<=' CHARFORMAT({font='Symbol' family=1 "
            "charSet=3}) '\\xE5' CHARFORMAT({}) RECORD_NEW '?\\xE9'");
  // Only the Chinese character was replaced.
  EXPECT_THAT(TakeLog(), testing::ElementsAre(testing::HasSubstr("3123 1 char")));
  // The raised 3 in "m³" is part of Windows-1252 and needs no format, unlike the raised minus
  // sign. The blank in "1 1/3" prevents that the number reads as 11/3.
  EXPECT_EQ(Read<FromASCII>("10⁻³ m³ 1⅓ x₂"),
            "RECORD_NEW '10' CHARFORMAT({size=180 offset=-60}) '-3' CHARFORMAT({}) ' m\\xB3 1 1/3 x' "
            "CHARFORMAT({size=180 offset=60}) '2' CHARFORMAT({})");
  EXPECT_THAT(Read<FromASCII>("ἐν ἀρχῇ ἦν\u0387"),
              testing::HasSubstr("'\\xE5\\xED \\xE1\\xF1\\xF7\\xDE \\xDE\\xED' CHARFORMAT({}) '\\xB7'"));
  // The digit and the fraction are in different runs here, so the decoder has to remember the
  // digit for the blank.
  EXPECT_THAT(Read<FromASCII>("β 1⅓"), testing::EndsWith("1' CHARFORMAT({}) ' 1/3'"));
  // One valid and one invalid sequence aren't enough for UTF-8, so all bytes stay as they are. In
  // the next case, three valid characters outweigh two stray bytes, which are then kept as
  // Windows-1252.
  EXPECT_EQ(Read<FromASCII>("é\xE9"), "RECORD_NEW '\\xC3\\xA9\\xE9'");
  EXPECT_EQ(Read<FromASCII>("Größe \x96 ü\xC3"), "RECORD_NEW 'Gr\\xF6\\xDFe \\x96 \\xFC\\xC3'");
  EXPECT_EQ(Read<FromASCII>("\x84x\x94", "{Options:ASCII=1;[Remap Char]148=33}"), "RECORD_NEW '\\xE4x!'");
  EXPECT_EQ(Read<FromASCII>("\x15 1, \xF5 2", "{Options:ASCII=1}"), "RECORD_NEW '\\xA7 1, \\xA7 2'");
  // With one byte less than a block, the euro sign is divided after its first byte. In the second
  // case the "e" ends the block and its accent begins the next one, but they still have to become
  // one character.
  const std::string filling((64 << 10) - 1, 'x');
  EXPECT_EQ(Read<FromASCII>(filling + "€"), "RECORD_NEW '" + filling + "\\x80'");
  EXPECT_EQ(Read<FromASCII>(filling + "e\u0301"), "RECORD_NEW '" + filling + "\\xE9'");
}

TEST_F(TextTest, ReadsDosTextWithCodePageOfCountry) {
  // In code page 437, 0xFC is a raised n and 0xC7 a character for drawing lines, which have only
  // approximate forms. In code page 850, they are "³" and "Ã", which Windows-1252 contains.
  const std::pair<const char*, const char*> kCases[] = {{"en_US.UTF-8", "'5 mn S+O'"},
                                                        {"de_DE.UTF-8", "'5 m\\xB3 S\\xC3O'"}};
  for (const auto& [locale, text] : kCases) {
    // The filter looks up the locale in its constructor, so this must be set before each Read().
    setenv("LC_ALL", locale, 1);
    EXPECT_EQ(Read<FromASCII>("5 m\xFC S\xC7O", "{Options:ASCII=1}"), "RECORD_NEW "s + text);
  }
  unsetenv("LC_ALL");
}

TEST_F(TextTest, SaysThatUtf16MustBeSavedAsUtf8) {
  // Without a byte order mark, the text before the first zero has already been sent. With a mark,
  // the decoder fails before the first record begins. The suffix "s" keeps the zeros in the
  // strings.
  const std::pair<std::string, std::string> kCases[] = {{"a\0b"s, "RECORD_NEW 'a' => -903"},
                                                        {"\xFF\xFE\x16\x04\n\0"s, " => -903"},
                                                        {"\xFE\xFF\x04\x16\0\n"s, " => -903"}};
  for (const auto& [text, codes] : kCases) {
    EXPECT_EQ(Read<FromASCII>(text), codes);
    EXPECT_THAT(TakeLog(), testing::ElementsAre(testing::HasSubstr("save it with the encoding UTF-8")));
  }
}

TEST_F(TextTest, IgnoresZerosAtEndOfFile) {
  // More than one block of the decoder, so the zeros can't be handled by looking at the last block
  // alone.
  const std::string filling(70'000, '\0');
  EXPECT_EQ(Read<FromASCII>("a" + filling), "RECORD_NEW 'a'");
  EXPECT_EQ(Read<FromTableText>("a\n" + filling), "RECORD_NEW BEGIN_TABLE(-, 0x1000) 'a' END_TABLE");
  EXPECT_THAT(TakeLog(), testing::IsEmpty());
  // Zeros in front of other text aren't padding, and a file of zeros has no text that they could
  // follow. Both must fail.
  EXPECT_EQ(Read<FromASCII>("a" + filling + "b"), "RECORD_NEW 'a' => -903");
  EXPECT_EQ(Read<FromASCII>(filling), "RECORD_NEW => -903");
}

TEST_F(TextTest, SplitsTableTextIntoRowsAndCells) {
  const std::string kBegin = "RECORD_NEW BEGIN_TABLE(-, 0x1000) ";
  // The blank after a comma is dropped, two commas enclose an empty cell, and an empty line begins
  // a new table. A tab is ordinary content if the delimiter is a comma.
  EXPECT_EQ(
      Read<FromTableText>("a, b\r\nc,,d\n\ne\tf\n", "{Options:Delimiter=,}"),
      kBegin + "'a' COLBRK 'b' ROWBRK 'c' COLBRK COLBRK 'd' END_TABLE " + kBegin + "'e' TAB 'f' END_TABLE");
  // The font has to end within each cell, so the second cell selects it again.
  const std::string cell =
      "CHARFORMAT({font='Times New Roman' family=1 charSet=204}) '\\xC6' CHARFORMAT({}) ";
  EXPECT_EQ(Read<FromTableText>("Ж,Ж\na", "{Options:Delimiter=,}"),
            kBegin + cell + "COLBRK " + cell + "ROWBRK 'a' END_TABLE");
  EXPECT_EQ(Read<FromTableText>("a\t\t b", "{Options:MultiAsOne=1}"), kBegin + "'a' COLBRK 'b' END_TABLE");
  // Single blanks remain text, and the four blanks together give only one column break.
  EXPECT_EQ(Read<FromTableText>("a b    c d", "{Options:Delimiter=ss}"),
            kBegin + "'a b ' COLBRK 'c d' END_TABLE");
  // The chain filter replaces the code for its own tool with rows and cells, and passes the other
  // one on unchanged.
  EXPECT_EQ(RunChainFilter<TableTextChain>("EXTENSION('tool', '\\x0A a,b\\x0Ac') EXTENSION('other', 'x')",
                                           "{Options:Delimiter=,}"),
            "BEGIN_ROW BEGIN_CELL 'a' BEGIN_CELL 'b' BEGIN_ROW BEGIN_CELL 'c' EXTENSION('other', 'x')");
  // An error from the receiver of a code must end the import immediately, without the second cell.
  printer_.getResult = [](const flt::Code& code) { return code.code == TF_COLBRK ? TFERR_FILE : 0; };
  EXPECT_EQ(Read<FromTableText>("a\tb"), kBegin + "'a' COLBRK => -903");
}

TEST_F(TextTest, DividesLongTablesAndKeepsColumns) {
  // The rows are put together from the end: the first pass adds only a line, and each later one
  // puts another row in front. This gives 1000 rows with 999 row breaks.
  std::string lines, rows = "'a' END_TABLE ";
  for (uint32_t i = 0; i < FromTableText::kMaxRows; ++i)
    lines += "a\n", rows = (i ? "'a' ROWBRK " : "") + rows;
  const auto read = [&](const std::string& more) {
    std::string codes = Read<FromTableText>(lines + more, "{Options:Delimiter=,}");
    const size_t at = codes.find(rows);
    // The long part is shortened so that a failure stays readable. If it isn't found, the
    // beginning of the codes is shown instead.
    return at == codes.npos ? codes.substr(0, 200) : codes.replace(at, rows.size(), "1000 ROWS ");
  };
  const std::string kBegin = "RECORD_NEW BEGIN_TABLE(-, 0x1000) ",
                    kBeginPart = "RECORD_NEW BEGIN_TABLE({columns=[-5000 -5000]}, 0x1000) ";
  // An empty line right after the last permitted row must not create an empty part.
  EXPECT_EQ(read("\nb"), kBegin + "1000 ROWS " + kBegin + "'b' END_TABLE");
  // The second column first appears in row 1001, but the first part must already have it. So the
  // table has to be measured before anything is written.
  EXPECT_EQ(read("b,c\n\nd"),
            kBeginPart + "1000 ROWS " + kBeginPart + "'b' COLBRK 'c' END_TABLE " + kBegin + "'d' END_TABLE");
}

TEST_F(TextTest, ExportsParagraphsAndReadableTables) {
  EXPECT_EQ(
      Write<ToASCII>("RECORD_NEW '5' HARD_SPACE 'mg' END_PARA 'b' TAB END_LINE PAGE_BREAK RECORD_NEW 'c'"),
      "5 mg\r\nb\t\r\n\f\r\nc");
  // Three ways to code the same table, with breaks, with explicit cells and with both, must give
  // the same text.
  for (const char* table :
       {"BEGIN_TABLE 'a' COLBRK COLBRK 'b' ROWBRK 'c' END_TABLE",
        "BEGIN_TABLE BEGIN_ROW BEGIN_CELL 'a' BEGIN_CELL BEGIN_CELL 'b' BEGIN_ROW BEGIN_CELL 'c' END_TABLE",
        "BEGIN_TABLE BEGIN_ROW BEGIN_CELL 'a' COLBRK BEGIN_CELL COLBRK BEGIN_CELL 'b' ROWBRK BEGIN_ROW "
        "BEGIN_CELL 'c' END_TABLE"})
    EXPECT_EQ(Write<ToASCII>("RECORD_NEW 'x' "s + table + " 'y'", "{Options:CR=0}"), "x\na\t\tb\nc\ny")
        << table;
  // A popup follows its link text in brackets, also if it contains another popup. The note comes
  // at the end of the paragraph, after the period.
  EXPECT_EQ(
      Write<ToASCII>("RECORD_NEW 'a ' POPUP_LINK 'b' END_PARA 'c' POPUP_LINK 'd' START_LINK_TEXT 'e' "
                     "END_LINK START_LINK_TEXT 'f' END_LINK '.' NOTE 'g' END_PARA END_NOTE END_PARA 'h'"),
      "a f [b ce [d]]. [g]\r\nh");
  // A word that is longer than the line is divided at the width. The end of a paragraph becomes an
  // empty line when text is wrapped.
  EXPECT_EQ(Write<ToASCII>("RECORD_NEW 'abcdefgh i' END_PARA", "{Options:HardWrap=5;CR=0}"),
            "abcde\nfgh i\n\n");
}

TEST_F(TextTest, ExportsNotesAfterTheirParagraphs) {
  const std::string note = " NOTE 'n' END_NOTE ";
  // A note waits for the end of its paragraph, even if it comes before the text. In a table it
  // stays in its cell, in front of the tab.
  EXPECT_EQ(Write<ToASCII>("RECORD_NEW" + note + "POPUP_LINK" + note +
                               "'a' START_LINK_TEXT 'b' END_LINK 'c' END_PARA" + note +
                               "'d' PAGE_BREAK RECORD_NEW" + note + "'e' BEGIN_TABLE" + note +
                               "'f' COLBRK 'g' END_TABLE" + note + "'h'",
                           "{Options:CR=0}"),
            "b [a [n]]c [n]\nd [n]\f\ne [n]\nf [n]\tg\nh [n]");
}

TEST_F(TextTest, ExportsEachTableRowAsLine) {
  // Line ends and tabs within a cell become a blank, because they would otherwise look like new
  // rows or columns. Places covered by a larger cell stay empty, so each row of the second case
  // has three tabs and "g" stays below "c".
  const std::pair<const char*, const char*> kCases[] = {
      {"'a' END_PARA TAB 'b' END_LINE COLBRK END_PARA 'c' ROWBRK 'd' RECORD_NEW 'e' COLBRK 'f'",
       "a b\tc\nd e\tf\n"},
      {"BEGIN_CELL(-, 0x1000000) 'a' BEGIN_CELL 'b' BEGIN_CELL(-, 0x10000) 'c' "
       "BEGIN_ROW BEGIN_CELL 'd' BEGIN_CELL(-, 0x1010000) 'e' BEGIN_ROW BEGIN_CELL 'f' BEGIN_CELL 'g'",
       "a\t\tb\tc\nd\te\t\t\nf\t\t\tg\n"},
      // The second row is covered completely. Such rows are left out.
      {"BEGIN_CELL(-, 0x10000) 'a' BEGIN_CELL(-, 0x20000) 'b' BEGIN_ROW BEGIN_CELL 'c'", "a\tb\nc\t\n"}};
  for (const auto& [cells, text] : kCases)
    EXPECT_EQ(Write<ToASCII>("RECORD_NEW BEGIN_TABLE "s + cells + " END_TABLE", "{Options:CR=0}"), text);
}

TEST_F(TextTest, ExportsBoxWithItsLines) {
  // With a single column there is nothing to align, so line ends and tabs in the cells are kept.
  // Wrapping also puts empty lines between paragraphs and rows.
  const char kText[] =
      "RECORD_NEW 'x' BEGIN_TABLE 'a' END_LINE TAB 'b' END_PARA 'c' ROWBRK 'd' END_TABLE 'y'";
  EXPECT_EQ(Write<ToASCII>(kText, "{Options:CR=0}"), "x\na\n\tb\nc\nd\ny");
  EXPECT_EQ(Write<ToASCII>(kText, "{Options:CR=0;HardWrap=9}"), "x\n\na\n\tb\n\nc\n\nd\n\ny");
}

TEST_F(TextTest, ExportsUtf8) {
  const std::string latin = "RECORD_NEW '\xE9 \x93' END_LINE ",
                    greek = "CHARFORMAT({font='Arial' charSet=161}) '\xE1\xE2' NOTE 'b' END_NOTE",
                    symbols = "CHARFORMAT({font='Symbol' charSet=3}) '\xE5 \xA5' CHARFORMAT({}) 'a'";
  // Both ways of writing are tested, since wrapping must not change the conversion of characters.
  for (const char* options : {"{Options:CR=0}", "{Options:CR=0;HardWrap=9}"}) {
    EXPECT_EQ(Write<ToASCII>(latin, options), "é “\n");
    EXPECT_EQ(Write<ToASCII>(latin + greek, options), "é “\nαβ [b]");
    EXPECT_EQ(Write<ToASCII>(latin + symbols, options), "é “\n∑ ∞a");
    // Wingdings has the same character set number as Symbol, so the font name has to decide. The
    // last "J" is in the default font again and remains a letter.
    EXPECT_EQ(Write<ToASCII>(latin + "CHARFORMAT({font='Wingdings' charSet=3}) '\xFE J' CHARFORMAT({}) 'J'",
                             options),
              "é “\n☑ ☺J");
  }
}

TEST_F(TextTest, WrapsTextWithoutChangingWords) {
  const uint32_t seed = platform::GetTestSeed();
  // Shows the seed if a check fails, so that the same words can be generated again.
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  for (const size_t width : {12, 80, 400}) {
    std::string codes = "RECORD_NEW '";
    std::vector<std::string> words(2000), found;
    for (std::string& word : words) {
      // Most words have 1 to 8 letters, and some have up to `width`. None is longer than a line,
      // so the writer never has to divide one.
      word = std::string(1 + random() % (random() % 9 ? 8 : width), static_cast<char>('a' + random() % 26));
      // About one word in 40 is followed by a line end, the others by one or two blanks.
      codes += word + (random() % 40 ? std::string(1 + random() % 2, ' ') : "' END_LINE ' ");
    }
    std::istringstream text(
        Write<ToASCII>(codes + "'", "{Options:CR=0;HardWrap=" + std::to_string(width) + "}"));
    for (std::string line, word; std::getline(text, line);) {
      EXPECT_LE(line.size(), width);
      for (std::istringstream in(line); in >> word;) found.push_back(word);
    }
    // Blanks and line ends may move, but a lost, divided or joined word makes the lists differ.
    EXPECT_EQ(found, words);
  }
}

}  // namespace
}  // namespace plain
