// Converts the codes of tables to tokens. Filters can mark the beginning of rows and cells, their end, or
// both. In contrast, the tokens of an infobase mark only the boundaries between them.
#pragma once

#include "filters/framework/infobase_writer/record_and_popup_token_output.h"
#include "filters/kit/table_cell_column_finder.h"

namespace framework::infobase {

class TableWriter {
 public:
  TableWriter(const FilterErrorLogger& host, TokenSink& sink) : host_(host), sink_(sink) {}

  bool IsOpen() const { return isOpen_; }
  void BeginTable(const tagTAVTABLE* format, uint32_t flags);
  // These functions may be called only while a table is open. Those with a result return 0 or an error code,
  // which the writer returns to the filter.
  void EndTable(const tagTAVTABLE* format);
  void BeginRow(uint32_t flags);
  int32_t BreakRow();
  int32_t BeginCell(const tagTAVCELL* format, uint32_t flags);
  void FormatCell(const tagTAVCELL* format, uint32_t flags);
  int32_t BreakCell();
  // Must be called before any text is written, even outside of tables, because a row break may still have to
  // be written before the text.
  void BeginText() {
    if (hasPendingBreak_) WritePendingBreak();
  }

 private:
  void WriteTableFormat(const tagTAVTABLE& format);
  void FlagUnformattedCell();
  void PrepareRow();
  int32_t MoveToNextCell();
  void EndCell();
  void EndRow();
  void WritePendingBreak();

  const FilterErrorLogger& host_;
  TokenSink& sink_;
  bool isOpen_ = false;
  bool ignoresBreaks_ = false, hasFormat_ = false, hasRow_ = false, rowHasCell_ = false,
       cellHasFormat_ = false;
  uint32_t column_ = 1, lastColumn_ = TAVTABLE_MAX_COLUMNS;
  uint32_t rowFlag_ = 0;  // cell flag that marks the cells of a header row, or 0

  // Whether a row has ended, but its row break hasn't been written yet. If merged cells from the rows above
  // cover the whole next row, that row isn't stored, so no additional row break is written for it.
  bool hasPendingBreak_ = false;
  flt::CellAttributes cell_;
  flt::TableCellColumnFinder columns_;
};

}  // namespace framework::infobase
