// For tests: random documents as codes, of all that both versions hold.
#pragma once

#include <random>
#include <string>

namespace wp::test {

class RandomCodes {
 public:
  explicit RandomCodes(uint32_t seed) : random_(seed) {}

  std::string Document() {
    for (int records = 1 + Below(6); records > 0; --records) {
      codes_ += "RECORD_NEW ";
      Paragraphs(true);
      if (Below(3) == 0) Table();
    }
    return codes_;
  }

 private:
  int Below(int limit) { return static_cast<int>(random_() % limit); }
  std::string Maybe(const std::string& member, std::initializer_list<const char*> values) {
    return Below(3) ? "" : member + "=" + values.begin()[Below(static_cast<int>(values.size()))] + " ";
  }

  void Paragraphs(bool mayHaveNotes) {
    for (int left = 1 + Below(2); left > 0; --left) {
      const std::string format =
          "PARAFORMAT({" + Maybe("alignment", {"0", "1", "2", "3"}) +
          Maybe("lineSpacing", {"1", "2", "32769"}) + Maybe("leftIndent", {"0", "360", "720"}) +
          Maybe("rightIndent", {"360"}) +
          Maybe("tabs", {"[{position=600}]", "[{position=1200 kind=1} {position=4800 kind=34}]"}) + "}) ";
      const int place = Below(3);
      if (place == 0) codes_ += format;
      for (int runs = 1 + Below(4); runs > 0; --runs) Run(mayHaveNotes);
      if (place == 1) codes_ += format;
      if (left > 1) codes_ += "END_PARA ";
    }
  }

  void Run(bool mayHaveNotes) {
    constexpr const char* kWords[] = {"court",      "Stra\\xDFe", "\\x93so\\x94", "5\\x80",
                                      "\\xE3\\x9C", "a b",        "x\\x97y"};
    if (Below(2))
      codes_ += "CHARFORMAT({" + Maybe("bold", {"0", "1"}) + Maybe("italic", {"1"}) +
                Maybe("underline", {"1"}) + Maybe("strikeout", {"1"}) + Maybe("size", {"200", "240", "360"}) +
                Maybe("color", {"0xFF", "0x804020"}) + Maybe("offset", {"-60", "60"}) + "}) ";
    codes_ += std::string("'") + kWords[Below(std::size(kWords))] + "' ";
    if (Below(8) == 0) codes_ += "TAB 'on' ";
    if (!mayHaveNotes || Below(10) != 0) return;
    codes_ += "POPUP_LINK ";
    Paragraphs(false);
    codes_ += "START_LINK_TEXT END_LINK ";
  }

  // Its cells fill a grid, and each row has one of its own.
  void Table() {
    const int rows = 1 + Below(4), columns = 2 + Below(3), uncovered = Below(columns);
    const bool byBreaks = Below(2);
    int coveredUntil[4] = {};
    codes_ += "BEGIN_TABLE ";
    for (int row = 0; row < rows; ++row) {
      codes_ += !byBreaks ? "BEGIN_ROW " : row > 0 ? "ROWBRK " : "";
      for (int column = 0, cells = 0; column < columns; ++column) {
        if (coveredUntil[column] > row) continue;
        const int further = column + 1 < columns && coveredUntil[column + 1] <= row && Below(4) == 0;
        const int down = column == uncovered || column + further == uncovered ? 0 : Below(rows - row);
        codes_ += !byBreaks ? "BEGIN_CELL" : cells++ ? "COLBRK CELLFORMAT" : "CELLFORMAT";
        codes_ += "({}, " + std::to_string(further << 24 | down << 16) + ") ";
        coveredUntil[column] = coveredUntil[column + further] = row + down + 1;
        Paragraphs(true);
      }
    }
    codes_ += "END_TABLE 'end' ";
  }

  std::mt19937 random_;
  std::string codes_;
};

}  // namespace wp::test
