// A page's tables and rules. An infobase has no table inside a table, so the outer one ends where an inner
// one begins, and its rest becomes a new one. A table or row reaches the writer with its first cell.
#pragma once

#include <vector>

#include "filters/html/text/character_formats.h"

namespace html {

class Tables {
 public:
  Tables(TextFlow& flow, CharacterFormats& formats) : flow_(flow), formats_(formats) {}

  size_t GetDepth() const { return openTables_.size(); }
  // Whether what comes now would stand in a table, but in none of its cells.
  bool IsBetweenCells() const { return !openTables_.empty() && !isInCell_; }

  void BeginTable(const Token& tag);
  // These do nothing outside a table.
  void EndTable();
  void EndRow();
  void BeginCell(const Token& tag);
  // Opens a cell for content that stands between cells.
  void EnsureCell();

  // It is the bottom border of one empty paragraph and the top border of the next.
  void HandleHorzRule(const Token& tag);

 private:
  struct tagTABLE {
    tagTAVTABLE format = flt::NewRecord<tagTAVTABLE>();
    int32_t width = 0;       // its own in twips, or 0
    int32_t firstWidth = 0;  // for a first column that names none, or 0
  };

  bool BeginColumn();
  void SetColumnWidth(int32_t width);
  void AddSpannedCells();
  void EndCell();
  void EndTablePart();
  void FixColumnWidths();

  TextFlow& flow_;
  CharacterFormats& formats_;
  std::vector<tagTABLE> openTables_;
  flt::CFltChar outerCharFormat_;
  flt::CFltPara outerParaFormat_;

  // Of the piece of the innermost table that the writer has open.
  bool hasOpenPart_ = false, hasRow_ = false, isInCell_ = false, spansColumns_ = false;
  uint32_t cellCount_ = 0;                                       // in this row
  int64_t rowCount_ = 0, spannedUntil_[TAVTABLE_MAX_COLUMNS]{};  // the last row of each column's cell
  int32_t neededWidths_[TAVTABLE_MAX_COLUMNS]{};                 // the widest line of each column
};

}  // namespace html
