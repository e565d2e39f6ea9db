// The tables of one text. Codes say where rows and cells begin, or where they end, or both; tokens only
// divide them.
#pragma once

#include <array>

#include "filters/framework/writer/sinks.h"

namespace framework::infobase {

class TableWriter {
 public:
  TableWriter(const Host& host, TokenSink& sink) : host_(host), sink_(sink) {}

  bool IsOpen() const { return isOpen_; }
  void BeginTable(const tagTAVTABLE* format, uint32_t flags);
  // These want an open table. Those with a result give their code's.
  void EndTable(const tagTAVTABLE* format);
  void BeginRow(uint32_t flags);
  int32_t BreakRow();
  int32_t BeginCell(const tagTAVCELL* format, uint32_t flags);
  void FormatCell(const tagTAVCELL* format, uint32_t flags);
  int32_t BreakCell();
  // Also when no table is open.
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
  uint32_t rowFlag_ = 0;  // goes with each cell of the row

  // A row that cells above cover wholly has no cell, and so nothing that its break could divide.
  bool hasPendingBreak_ = false;
  flt::CellAttributes cell_;
  std::array<uint32_t, TAVTABLE_MAX_COLUMNS> coveredRows_{};  // of each column, from this row down
  size_t columnIndex_ = 0, width_ = 0;                        // where the next cell goes, and the widest row
};

}  // namespace framework::infobase
