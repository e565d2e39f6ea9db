// Writes text without formats in UTF-8, with or without line wrapping. Each row of a table becomes a line
// with tabs between the cells. A table with one column is usually a box around text such as an address or a
// code example, so it keeps its lines. The text of a popup is written after its link, and the text of a note
// after its paragraph, both in brackets.
#pragma once

#include "filters/kit/filter.h"
#include "filters/kit/table_cell_column_finder.h"
#include "platform/symbol_fonts.h"

namespace plain {

class ToASCII final : public flt::FileWriter {
 public:
  static constexpr uint32_t kMode = FLTMODE_STREAM;
  explicit ToASCII(const flt::FilterStartInfo& start);

 private:
  int32_t BeginFile(const std::string& path) override;
  int32_t Write(const flt::Code& code) override;
  int32_t EndFile() override;

  void ApplyFormat(const flt::Code& code);
  int32_t WriteText(std::string_view text);
  int32_t WriteLine(const flt::Code& code);
  int32_t WriteNoteText(const flt::Code& code);
  void EndPopupText();
  void WriteParagraphNotes();
  void WriteToInnermostText(std::string_view text);
  bool WriteCellCode(const flt::Code& code);
  int32_t WriteTableCode(const flt::Code& code);
  void OpenCell();
  void EndCell();
  void EndRow();
  void WriteBoxText(std::string_view text);
  void WriteTabsUpTo(size_t column);
  void Text(std::string_view text);
  void AddLetterWithWrapping(std::string_view letter);
  void FlushWord();
  void WriteTab();
  void EndLine(std::string_view lineEnd);

  const size_t width_, tabSize_;  // `width_` is 0 if lines aren't wrapped.
  const std::string lineEnd_, paragraphEnd_;

  // The state of one text: the main text of the file, or a popup or note that is still open. `texts_` begins
  // with the main text. The open popups and notes follow, from the outermost to the innermost one.
  struct Level {
    std::string noteText;
    std::string popup;              // text of a popup, which is written at the end of its link
    std::string notes;              // notes in the current paragraph, which are written at its end
    std::optional<bool> showsLink;  // whether any link text so far is visible; nullopt before any text
    bool isHidden = false;
    uint8_t characterSet = 0;
    // Converts the characters of a symbol font to Unicode; null for other fonts.
    platform::SignToUnicode signs = nullptr;
  };
  std::vector<Level> texts_{1};

  struct {
    bool hasText = false;
    size_t column = 0, blanks = 0, letters = 0;  // `letters` is the number of characters in the current word.
    std::string word;
  } line_;

  struct Table {
    flt::TableCellColumnFinder columns;
    size_t tabs = 0;  // number of tabs in the current line
    flt::CellAttributes cell;
    bool isRowOpen = false, isCellOpen = false;
    // The text of the current cell, which is written at its end, because only then it is known whether the
    // table is a box. Contains '\n' for the end of a paragraph, '\v' for a line break, and tabs.
    std::string text;
    bool followsText = false;  // whether there is text before the table in the same record
  };
  std::optional<Table> table_;
};

}  // namespace plain
