#include "filters/framework/infobase_writer/table_writer.h"

#include <algorithm>
#include <utility>

#include "filters/framework/infobase/strings.enu.h"

namespace framework::infobase {

void TableWriter::BeginTable(const tagTAVTABLE* format, uint32_t flags) {
  sink_.WriteToken(TXR_BEGIN_TABLE);
  isOpen_ = true;
  ignoresBreaks_ = flags & FLTTABLE_NO_BREAKS;
  hasFormat_ = hasRow_ = false;
  rowFlag_ = 0;
  lastColumn_ = TAVTABLE_MAX_COLUMNS;
  columns_ = {};
  PrepareRow();
  if (!format) return;
  WriteTableFormat(*format);
  if ((format->mask & TAVTABLE_COLUMNS) && format->columnCount > 0)
    lastColumn_ = std::min(lastColumn_, format->columnCount);
}

void TableWriter::EndTable(const tagTAVTABLE* format) {
  FlagUnformattedCell();
  if (format && !hasFormat_) WriteTableFormat(*format);
  sink_.WriteToken(TXR_END_TABLE);
  isOpen_ = hasPendingBreak_ = false;
}

void TableWriter::BeginRow(uint32_t flags) {
  if (std::exchange(hasRow_, true)) {
    FlagUnformattedCell();
    EndRow();
    hasPendingBreak_ = true;
    if (!columns_.IsRowCovered()) WritePendingBreak();
  }
  rowFlag_ = flags & FLTCELL_HEADER_ROW;
  PrepareRow();
}

int32_t TableWriter::BreakRow() {
  if (ignoresBreaks_) return TFERR_NOT_HANDLED;
  EndRow();
  WritePendingBreak();
  sink_.WriteToken(TXR_ROWBRK);
  PrepareRow();
  return 0;
}

int32_t TableWriter::BeginCell(const tagTAVCELL* format, uint32_t flags) {
  int32_t result = 0;
  WritePendingBreak();
  if (std::exchange(rowHasCell_, true)) {
    FlagUnformattedCell();
    result = MoveToNextCell();
  }
  if (format || flags) FormatCell(format, flags);
  return result;
}

void TableWriter::FormatCell(const tagTAVCELL* format, uint32_t flags) {
  if (cellHasFormat_) return;
  WritePendingBreak();
  if (format) sink_.WriteToken(TXR_CELLFORMAT, ToInteger(format));
  if (flags | rowFlag_) sink_.WriteToken(TXR_CELL, flags | rowFlag_);
  cellHasFormat_ = format || (flags | rowFlag_);
  cell_ = flt::CellAttributes::Unpack(flags);
  column_ += cell_.extraColumns;
}

int32_t TableWriter::BreakCell() {
  return ignoresBreaks_ ? TFERR_NOT_HANDLED : MoveToNextCell();
}

void TableWriter::WriteTableFormat(const tagTAVTABLE& tableFormat) {
  tagTAVTABLE format = tableFormat;
  format.columnCount = std::min<uint32_t>(format.columnCount, TAVTABLE_MAX_COLUMNS);
  sink_.WriteToken(TXR_TABLEFORMAT, ToInteger(&format));
  hasFormat_ = true;
}

void TableWriter::FlagUnformattedCell() {
  if (!cellHasFormat_ && rowFlag_ && !hasPendingBreak_) sink_.WriteToken(TXR_CELL, rowFlag_);
}

void TableWriter::PrepareRow() {
  rowHasCell_ = cellHasFormat_ = false;
  column_ = 1;
}

int32_t TableWriter::MoveToNextCell() {
  if (++column_ > lastColumn_) {
    host_.Log(msg::kTooManyColumns, column_, lastColumn_);
    return TFERR_REFUSED;
  }
  WritePendingBreak();
  EndCell();
  sink_.WriteToken(TXR_COLBRK);
  cellHasFormat_ = false;
  return 0;
}

void TableWriter::EndCell() {
  columns_.AddCell(std::exchange(cell_, {}));
}

void TableWriter::EndRow() {
  if (!hasPendingBreak_) EndCell();
  columns_.EndRow();
}

// Writes the row break that was postponed. Merged cells from the rows above may cover the whole next row. If
// another cell is sent for such a row, it is written to the first row that isn't covered.
void TableWriter::WritePendingBreak() {
  if (!std::exchange(hasPendingBreak_, false)) return;
  while (columns_.IsRowCovered()) columns_.EndRow();
  sink_.WriteToken(TXR_ROWBRK);
}

}  // namespace framework::infobase
