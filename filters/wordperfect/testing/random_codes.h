// Creates random documents as codes, for tests. They contain everything that both versions of the file format
// support.
#pragma once

#include <random>
#include <string>

namespace wp::test {

// Builds a document as a string of textual codes, drawing each choice from one seeded generator,
// so a failing test can be repeated from its seed with the same build. MakeDocument loops over
// records, AddParagraphs fills them with runs, and Table puts paragraphs into cells. They append
// straight to codes_, so the order of calls is the order in the document. Since codes_ is not
// cleared, use a new object for each document.
class RandomCodes {
 public:
  explicit RandomCodes(uint32_t seed) : random_(seed) {}

  std::string MakeDocument() {
    for (int records = 1 + RandomBelow(6); records > 0; --records) {
      codes_ += "RECORD_NEW ";
      AddParagraphs(true);
      if (RandomBelow(3) == 0) Table();
    }
    return codes_;
  }

 private:
  int RandomBelow(int limit) { return static_cast<int>(random_() % limit); }
  // Two times in three the member is left out, so formats with few or no members are common.
  std::string RandomMember(const std::string& member, std::initializer_list<const char*> values) {
    return RandomBelow(3) ? ""
                          : member + "=" + values.begin()[RandomBelow(static_cast<int>(values.size()))] + " ";
  }

  // A note's own paragraphs are added with mayHaveNotes false, which stops the recursion through
  // Run after one level.
  void AddParagraphs(bool mayHaveNotes) {
    for (int left = 1 + RandomBelow(2); left > 0; --left) {
      const std::string format =
          "PARAFORMAT({" + RandomMember("alignment", {"0", "1", "2", "3"}) +
          RandomMember("lineSpacing", {"1", "2", "32769"}) + RandomMember("leftIndent", {"0", "360", "720"}) +
          RandomMember("rightIndent", {"360"}) +
          RandomMember("tabs", {"[{position=600}]", "[{position=1200 kind=1} {position=4800 kind=34}]"}) +
          "}) ";
      // 0 puts the format before the runs, 1 after them, and 2 drops it.
      const int place = RandomBelow(3);
      if (place == 0) codes_ += format;
      for (int runs = 1 + RandomBelow(4); runs > 0; --runs) Run(mayHaveNotes);
      if (place == 1) codes_ += format;
      // The last paragraph is not ended here, because the code that follows it closes the record,
      // cell or note text.
      if (left > 1) codes_ += "END_PARA ";
    }
  }

  void Run(bool mayHaveNotes) {
    constexpr const char* kWords[] = {"court",      "Stra\\xDFe", "\\x93so\\x94", "5\\x80",
                                      "\\xE3\\x9C", "a b",        "x\\x97y"};
    if (RandomBelow(2))
      codes_ += "CHARFORMAT({" + RandomMember("bold", {"0", "1"}) + RandomMember("italic", {"1"}) +
                RandomMember("underline", {"1"}) + RandomMember("strikeout", {"1"}) +
                RandomMember("size", {"200", "240", "360"}) + RandomMember("color", {"0xFF", "0x804020"}) +
                RandomMember("offset", {"-60", "60"}) + "}) ";
    codes_ += std::string("'") + kWords[RandomBelow(std::size(kWords))] + "' ";
    if (RandomBelow(8) == 0) codes_ += "TAB 'on' ";
    if (!mayHaveNotes || RandomBelow(10) != 0) return;
    codes_ += "POPUP_LINK ";
    AddParagraphs(false);
    codes_ += "START_LINK_TEXT END_LINK ";
  }

  // Adds a table. Its cells fill a grid, and each row has at least one cell that isn't covered from above.
  void Table() {
    const int rows = 1 + RandomBelow(4), columns = 2 + RandomBelow(3), uncovered = RandomBelow(columns);
    const bool byBreaks = RandomBelow(2);
    // For each column, the first row that is free again; four elements suffice because columns is
    // at most 4.
    int coveredUntil[4] = {};
    codes_ += "BEGIN_TABLE ";
    for (int row = 0; row < rows; ++row) {
      codes_ += !byBreaks ? "BEGIN_ROW " : row > 0 ? "ROWBRK " : "";
      for (int column = 0, cells = 0; column < columns; ++column) {
        if (coveredUntil[column] > row) continue;
        const int further = column + 1 < columns && coveredUntil[column + 1] <= row && RandomBelow(4) == 0;
        // The uncovered column gets no downward extension, even under a wide cell that starts one
        // column earlier. Elsewhere the limit keeps the cell inside the grid.
        const int down = column == uncovered || column + further == uncovered ? 0 : RandomBelow(rows - row);
        codes_ += !byBreaks ? "BEGIN_CELL" : cells++ ? "COLBRK CELLFORMAT" : "CELLFORMAT";
        // One further column and two further rows give 0x01020000, written as 16908288.
        codes_ += "({}, " + std::to_string(further << 24 | down << 16) + ") ";
        // A cell in row 1 with down 2 sets 4, so rows 1 to 3 skip the column. A wide cell marks
        // its second column too, which the loop then skips in this row.
        coveredUntil[column] = coveredUntil[column + further] = row + down + 1;
        AddParagraphs(true);
      }
    }
    codes_ += "END_TABLE 'end' ";
  }

  std::mt19937 random_;
  std::string codes_;
};

}  // namespace wp::test
