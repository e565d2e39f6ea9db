#include "filters/framework/writer/table_writer.h"

#include <algorithm>

#include "filters/framework/infobase/strings.enu.h"

namespace framework::infobase {

void TableWriter::Begin(const tagTAVTABLE* format, uint32_t flags) {
  sink_.WriteToken(TXR_BEGIN_TABLE);
  isOpen_ = true;
  ignoresBreaks_ = flags & FLTTABLE_NO_BREAKS;
  hasFormat_ = hasRow_ = false;
  rowFlag_ = 0;
  lastColumn_ = TAVTABLE_MAX_COLUMNS;
  rowsTaken_.fill(0);
  width_ = 0;
  StartRow();
  if (!format) return;
  WriteFormat(*format);
  if ((format->mask & TAVTABLE_COLUMNS) && format->columnCount > 0)
    lastColumn_ = std::min(lastColumn_, format->columnCount);
}

void TableWriter::End(const tagTAVTABLE* format) {
  FlagUnformattedCell();
  if (format && !hasFormat_) WriteFormat(*format);
  sink_.WriteToken(TXR_END_TABLE);
  isOpen_ = owesBreak_ = false;
}

void TableWriter::BeginRow(uint32_t flags) {
  if (std::exchange(hasRow_, true)) {
    FlagUnformattedCell();
    EndRow();
    owesBreak_ = true;
    if (!IsRowCovered()) WriteOwedBreak();
  }
  rowFlag_ = flags & FLTCELL_HEADER_ROW;
  StartRow();
}

int32_t TableWriter::BreakRow() {
  if (ignoresBreaks_) return TFERR_NOT_HANDLED;
  EndRow();
  WriteOwedBreak();
  sink_.WriteToken(TXR_ROWBRK);
  StartRow();
  return 0;
}

int32_t TableWriter::BeginCell(const tagTAVCELL* format, uint32_t flags) {
  int32_t result = 0;
  WriteOwedBreak();
  if (std::exchange(rowHasCell_, true)) {
    FlagUnformattedCell();
    result = NextCell();
  }
  if (format || flags) FormatCell(format, flags);
  return result;
}

void TableWriter::FormatCell(const tagTAVCELL* format, uint32_t flags) {
  if (cellHasFormat_) return;
  WriteOwedBreak();
  if (format) sink_.WriteToken(TXR_CELLFORMAT, Word(format));
  if (flags | rowFlag_) sink_.WriteToken(TXR_CELL, flags | rowFlag_);
  cellHasFormat_ = format || (flags | rowFlag_);
  cell_ = flt::CellWord::Of(flags);
  column_ += cell_.furtherColumns;
}

int32_t TableWriter::BreakCell() {
  return ignoresBreaks_ ? TFERR_NOT_HANDLED : NextCell();
}

void TableWriter::WriteFormat(const tagTAVTABLE& given) {
  tagTAVTABLE format = given;
  format.columnCount = std::min<uint32_t>(format.columnCount, TAVTABLE_MAX_COLUMNS);
  sink_.WriteToken(TXR_TABLEFORMAT, Word(&format));
  hasFormat_ = true;
}

void TableWriter::FlagUnformattedCell() {
  if (!cellHasFormat_ && rowFlag_ && !owesBreak_) sink_.WriteToken(TXR_CELL, rowFlag_);
}

void TableWriter::StartRow() {
  rowHasCell_ = cellHasFormat_ = false;
  column_ = 1;
  place_ = 0;
}

int32_t TableWriter::NextCell() {
  if (++column_ > lastColumn_) {
    host_.Log(msg::kTooManyColumns, column_, lastColumn_);
    return TFERR_REFUSED;
  }
  WriteOwedBreak();
  EndCell();
  sink_.WriteToken(TXR_COLBRK);
  cellHasFormat_ = false;
  return 0;
}

// It takes the columns that no cell above reaches down into.
void TableWriter::EndCell() {
  const auto [flags, furtherRows, furtherColumns] = std::exchange(cell_, {});
  const auto isFree = [&] { return place_ < rowsTaken_.size() && rowsTaken_[place_] == 0; };
  while (place_ < rowsTaken_.size() && !isFree()) ++place_;
  for (int left = 1 + furtherColumns; left > 0 && isFree(); --left) rowsTaken_[place_++] = 1u + furtherRows;
  width_ = std::max(width_, place_);
}

void TableWriter::EndRow() {
  if (!owesBreak_) EndCell();
  EndTakenRow();
}

void TableWriter::EndTakenRow() {
  for (uint32_t& rows : rowsTaken_) rows -= rows > 0;
}

bool TableWriter::IsRowCovered() const {
  return width_ > 0 && std::ranges::count(rowsTaken_.begin(), rowsTaken_.begin() + width_, 0u) == 0;
}

// A cell that comes all the same belongs below those that cover the row.
void TableWriter::WriteOwedBreak() {
  if (!std::exchange(owesBreak_, false)) return;
  while (IsRowCovered()) EndTakenRow();
  sink_.WriteToken(TXR_ROWBRK);
}

}  // namespace framework::infobase
