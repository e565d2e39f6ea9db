// Writes random codes as RTF, imports the file, and compares the codes.
#include <random>

#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/kit/testing/filter_fixture.h"
#include "filters/rtf/reading/import_filter.h"
#include "filters/rtf/writing/export_filter.h"

namespace rtf {
namespace {

// Contains only formats that both the writer and the reader support.
class RandomDocument {
 public:
  // The seed determines the whole document, so a failing one can be repeated.
  explicit RandomDocument(int seed) : random_(seed) {
    for (int records = 1 + Below(5); records > 0; --records) {
      codes += " RECORD_NEW";
      if (Below(3) == 0) AddTable(true);
      AddParagraphs(true);
      if (Below(4) == 0) codes += " PAGE_BREAK";
    }
  }

  std::string codes;

 private:
  uint32_t Below(uint32_t limit) { return random_() % limit; }
  // Includes each member with a chance of one in four. The result may be "({})" or, for example,
  // "({ bold=1 size=310})".
  std::string Some(std::initializer_list<const char*> members) {
    std::string text;
    for (const char* member : members)
      if (Below(4) == 0) text += std::string(" ") + member;
    return "({" + text + "})";
  }

  void AddParagraphs(bool mayHaveNotes) {
    // END_PARA is added only if another paragraph follows, so it separates paragraphs and doesn't
    // end the last one.
    do AddParagraph(mayHaveNotes);
    while (Below(4) == 0 && (codes += " END_PARA", true));
  }
  void AddParagraph(bool mayHaveNotes) {
    codes += " PARAFORMAT" +
             Some({"alignment=3", "lineSpacing=32769", "spaceAfter=60", "leftIndent=700", "firstIndent=300",
                   "tabs=[{position=900 kind=0x22}]", "topBorder={space=5 width=20 color=0xFF}",
                   "shade={pattern=1 color=0xEEDDCC}", "keepWithNext=1"});
    if (!mayHaveNotes) codes += " 'x'";  // A note mark at the beginning of a note would be left out.
    for (int runs = 1 + Below(4); runs > 0; --runs) {
      // The braces in the font name would open and close a group if they were written without
      // escapes.
      codes += " CHARFORMAT" + Some({"bold=1", "italic=1", "underline=1", "strikeout=1", "hidden=1",
                                     "font='A{b}' family=2 charSet=1", "size=310", "color=0x102030",
                                     "backColor=0xFFFF", "offset=-60"});
      // Half of the characters are any byte from 0x20 to 0xFF. The others are those that RTF could
      // mistake for syntax: directly after a control word, a digit would become its number and a
      // blank would be swallowed.
      for (int count = 1 + Below(8); count > 0; --count)
        codes += common::FormatPrintf(" '\\x%02X'", {Below(2) ? ' ' + Below(224) : " \\{}-1a;"[Below(8)]});
      const char* const kMarks[] = {" TAB", " END_LINE", " JUMPDEST('m\\xE4')", "", ""};
      codes += kMarks[Below(std::size(kMarks))];
      if (!mayHaveNotes || Below(6)) continue;
      codes += " NOTE";
      // Passing false keeps notes from containing further notes, which also bounds the recursion.
      AddParagraphs(false);
      if (Below(4) == 0) codes += " END_PARA", AddTable(false), AddParagraph(false);
      codes += " END_NOTE";
    }
  }
  void AddTable(bool mayHaveNotes) {
    codes += " BEGIN_TABLE({columns=[900 1500 700]})";
    // Is 1 if the first cell of the next row is covered by a merged cell. That row then starts at
    // column 1, and `std::exchange` resets the value for the row after it.
    uint8_t coveredBelow = 0;
    for (int row = 0, rows = 1 + Below(3); row < rows; ++row) {
      codes += " BEGIN_ROW";
      for (uint8_t column = std::exchange(coveredBelow, 0); column < 3; ++column) {
        flt::CellAttributes word;
        // The first row always has three cells and so defines all column edges. Later rows may
        // merge columns 1 and 2.
        if (row > 0 && column == 1) word.extraColumns = Below(2);
        // A cell is merged downwards only if there is a row below it.
        if (column == 0 && row + 1 < rows) coveredBelow = word.extraRows = Below(2);
        codes += " BEGIN_CELL" + Some({"topBorder={width=30}", "shade={pattern=1 color=0x99}"});
        // Replaces the closing parenthesis from `Some`, so that the packed attributes follow as a
        // second argument.
        codes.back() = ',';
        codes += std::to_string(word.Pack()) + ")";
        column += word.extraColumns;
        AddParagraphs(mayHaveNotes);
      }
    }
    codes += " END_TABLE";
  }

  std::mt19937 random_;
};

// Normalizes codes for the comparison: each text is preceded by its format.
std::string NormalizeCodes(const std::string& codes) {
  // Carried from code to code, since a character format applies until the next one.
  struct State {
    flt::CodePrinter printer;
    flt::CFltChar characters;
    std::vector<flt::CFltChar> outer;  // formats of the text around the open notes
    bool isInLinkText = false;
  } state;
  const auto take = [](void* context, TFCODE code, const void* data, uintptr_t number) {
    auto& [printer, characters, outer, isInLinkText] = *static_cast<State*>(context);
    const flt::CodeSink out = printer.GetSink();
    // The format is only remembered here and then sent before each byte, so it doesn't matter how
    // the text is divided into runs or whether a format is repeated.
    if (code == TF_CHARFORMAT) characters = *static_cast<const tagTAVCHARA*>(data);
    if (code == TF_TEXT && !isInLinkText)
      for (const char byte : flt::Code{code, data, number}.Text())
        out(TF_CHARFORMAT, &characters), out.Text({&byte, 1});
    // A paragraph format with an empty mask sets nothing and is left out.
    if (code == TF_PARAFORMAT && static_cast<const tagTAVPARA*>(data)->mask) out(code, data);
    // These three compare as equal, because each of them ends a paragraph.
    if (code == TF_RECORD_NEW || code == TF_END_TABLE || code == TF_END_PARA) out(TF_END_PARA);
    // A note and a pop-up link look the same after this. The text inside starts with an empty
    // format, and the outer one is put aside.
    if (code == TF_NOTE || code == TF_POPUP_LINK)
      out(TF_NOTE), outer.push_back(std::exchange(characters, {}));
    // The start of the link text ends the content of a pop-up. The text up to the end of the link
    // is then ignored, as a note has no counterpart to it.
    if (code == TF_END_NOTE || code == TF_START_LINK_TEXT)
      out(TF_END_NOTE), characters = outer.back(), outer.pop_back();
    if (code == TF_START_LINK_TEXT || code == TF_END_LINK) isInLinkText = code == TF_START_LINK_TEXT;
    // Codes not named in this function are dropped, so the column widths in BEGIN_TABLE, for
    // example, are not compared.
    if (code == TF_TAB || code == TF_END_LINE || code == TF_PAGE_BREAK || code == TF_JUMPDEST ||
        code == TF_BEGIN_ROW || code == TF_BEGIN_CELL)
      out(code, data, number);
    return 0;
  };
  flt::SendPrintedCodes(codes, {take, &state});
  return state.printer.TakeText();
}

using RoundTripTest = flt::FilterFixture;

TEST_F(RoundTripTest, KeepsTextCellsNotesAndFormats) {
  // ROUNDS sets the number of seeds, for longer runs; the default is 40.
  for (int seed = 0, rounds = getenv("ROUNDS") ? atoi(getenv("ROUNDS")) : 40; seed < rounds; ++seed) {
    const std::string codes = RandomDocument(seed).codes, document = Write<ToRTF>(codes);
    const std::string back = Read<FromRTF>(document);
    ASSERT_EQ(NormalizeCodes(back), NormalizeCodes(codes)) << "seed " << seed;
    // A second round trip starts from the imported codes, and only its text is compared.
    ASSERT_EQ(flt::ExtractText(Read<FromRTF>(Write<ToRTF>(back))), flt::ExtractText(back)) << "seed " << seed;
    ASSERT_EQ(TakeLog(), std::vector<std::string>());
  }
}

}  // namespace
}  // namespace rtf
