#include "filters/framework/writer/table_writer.h"

#include <algorithm>

namespace framework::infobase {

void TableWriter::Begin(const tagTAVTABLE* format, uint32_t flags) {
  sink_.WriteToken(TXR_BEGIN_TABLE);
  isOpen_ = true;
  ignoresBreaks_ = flags & FLTTABLE_NO_BREAKS;
  hasFormat_ = hasRow_ = false;
  rowFlag_ = 0;
  lastColumn_ = TAVTABLE_MAX_COLUMNS;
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
  isOpen_ = false;
}

void TableWriter::BeginRow(uint32_t flags) {
  if (std::exchange(hasRow_, true)) {
    FlagUnformattedCell();
    sink_.WriteToken(TXR_ROWBRK);
  }
  rowFlag_ = flags & FLTCELL_HEADER_ROW;
  StartRow();
}

int32_t TableWriter::BreakRow() {
  if (ignoresBreaks_) return TFERR_NOT_HANDLED;
  sink_.WriteToken(TXR_ROWBRK);
  StartRow();
  return 0;
}

int32_t TableWriter::BeginCell(const tagTAVCELL* format, uint32_t flags) {
  int32_t result = 0;
  if (std::exchange(rowHasCell_, true)) {
    FlagUnformattedCell();
    result = NextCell();
  }
  if (format || flags) FormatCell(format, flags);
  return result;
}

void TableWriter::FormatCell(const tagTAVCELL* format, uint32_t flags) {
  if (cellHasFormat_) return;
  if (format) sink_.WriteToken(TXR_CELLFORMAT, Word(format));
  if (flags | rowFlag_) sink_.WriteToken(TXR_CELL, flags | rowFlag_);
  cellHasFormat_ = format || (flags | rowFlag_);
  column_ += flt::CellWord::Of(flags).furtherColumns;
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
  if (!cellHasFormat_ && rowFlag_) sink_.WriteToken(TXR_CELL, rowFlag_);
}

void TableWriter::StartRow() {
  rowHasCell_ = cellHasFormat_ = false;
  column_ = 1;
}

int32_t TableWriter::NextCell() {
  if (++column_ > lastColumn_) {
    host_.Log(77, column_, lastColumn_);
    return TFERR_REFUSED;
  }
  sink_.WriteToken(TXR_COLBRK);
  cellHasFormat_ = false;
  return 0;
}

}  // namespace framework::infobase
