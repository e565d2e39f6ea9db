// Converts the tables and horizontal rules of a page. In an infobase, a table can't contain another table.
// Therefore, the outer table ends where an inner table begins, and the rest of the outer table becomes a new
// table. The writer receives the beginning of a table or row only when the first cell begins.
#pragma once

#include <vector>

#include "filters/html/text/character_formats.h"

namespace html {

class HtmlTableConverter {
 public:
  HtmlTableConverter(BufferedTextWriter& flow, CharacterFormats& formats) : flow_(flow), formats_(formats) {}

  size_t GetDepth() const { return openTables_.size(); }
  // Reports whether the current position is in a table, but not in a cell.
  bool IsBetweenCells() const { return !openTables_.empty() && !isInCell_; }

  void BeginTable(const Token& tag);
  // `EndTable`, `EndRow` and `BeginCell` do nothing outside a table.
  void EndTable();
  void EndRow();
  void BeginCell(const Token& tag);
  // If the current position is between cells, begins a cell for the content that follows.
  void EnsureCell();

  // Writes a horizontal rule as the bottom border of an empty paragraph and the top border of the next one.
  void HandleHorzRule(const Token& tag);

 private:
  struct tagTABLE {
    tagTAVTABLE format = flt::NewRecord<tagTAVTABLE>();
    int32_t width = 0;       // width of the table in twips; 0 if the page doesn't specify it
    int32_t firstWidth = 0;  // width of the first column if the page doesn't specify it; 0 for automatic
  };

  bool BeginColumn();
  void SetColumnWidth(int32_t width);
  void AddSpannedCells();
  void EndCell();
  void EndTablePart();
  void FixColumnWidths();

  BufferedTextWriter& flow_;
  CharacterFormats& formats_;
  std::vector<tagTABLE> openTables_;
  flt::CFltChar outerCharFormat_;
  flt::CFltPara outerParaFormat_;

  // The state of the table that the writer is receiving. It may be only a part of the innermost table on the
  // page.
  bool hasOpenPart_ = false, hasRow_ = false, isInCell_ = false, spansColumns_ = false;
  uint32_t cellCount_ = 0;  // number of columns filled so far in the current row
  int64_t firstRow_ = 1;    // number of the first row below the caption
  // For each column, `spannedUntil_` contains the last row that the column's current cell covers.
  int64_t rowCount_ = 0, spannedUntil_[TAVTABLE_MAX_COLUMNS]{};
  int32_t neededWidths_[TAVTABLE_MAX_COLUMNS]{};  // width of the widest line in each column, in twips
};

}  // namespace html
