// Writes the tables of one text. The codes of a table mark the beginning of its rows and cells, their end, or
// both. The tokens of a table only mark the boundaries between them.
#pragma once

#include <array>

#include "filters/framework/writer/sinks.h"

namespace framework::infobase {

class TableWriter {
 public:
  TableWriter(const Host& host, TokenSink& sink) : host_(host), sink_(sink) {}

  bool IsOpen() const { return isOpen_; }
  void BeginTable(const tagTAVTABLE* format, uint32_t flags);
  // These functions require an open table. If they return a value, it is the result for the code.
  void EndTable(const tagTAVTABLE* format);
  void BeginRow(uint32_t flags);
  int32_t BreakRow();
  int32_t BeginCell(const tagTAVCELL* format, uint32_t flags);
  void FormatCell(const tagTAVCELL* format, uint32_t flags);
  int32_t BreakCell();
  // Must be called before any text is written, even if no table is open.
  void BeginText() {
    if (hasPendingBreak_) WritePendingBreak();
  }

 private:
  void WriteFormat(const tagTAVTABLE& format);
  void FlagUnformattedCell();
  void PrepareRow();
  int32_t MoveToNextCell();
  void EndCell();
  void EndRow();
  void EndCoveredRow();
  bool IsRowCovered() const;
  void WritePendingBreak();

  const Host& host_;
  TokenSink& sink_;
  bool isOpen_ = false;
  bool ignoresBreaks_ = false, hasFormat_ = false, hasRow_ = false, rowHasCell_ = false,
       cellHasFormat_ = false;
  uint32_t column_ = 1, lastColumn_ = TAVTABLE_MAX_COLUMNS;
  uint32_t rowFlag_ = 0;  // flag for each cell of a header row

  // There is a row break that hasn't been written yet. If cells from above cover a whole row, this row has no
  // cells of its own, and its break must be left out.
  bool hasPendingBreak_ = false;
  flt::CellAttributes cell_;
  // For each column, how many rows are covered by a cell from above, including the current row.
  std::array<uint32_t, TAVTABLE_MAX_COLUMNS> coveredRows_{};
  size_t columnIndex_ = 0, width_ = 0;  // column of the next cell, and width of the widest row
};

}  // namespace framework::infobase
