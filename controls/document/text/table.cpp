/*
 * Maps each grid position to the index of the cell that covers it, and uses this map to deal with
 * merged cells. The constructor derives the grid's size from the cells, fills `owners_`, and only
 * then counts the header rows and columns, because counting looks up cells in the map. The queries
 * for ranges and formats change nothing.
 */
#include "controls/document/text/table.h"

#include <algorithm>

namespace document {

Table::Table(const tagTAVTABLE& format, std::vector<Cell> cells) : format_(format), cells_(std::move(cells)) {
  for (const Cell& cell : cells_) {
    rows_ = std::max(rows_, cell.EndRow());
    columns_ = std::max(columns_, cell.EndColumn());
  }
  owners_.resize(size_t{rows_} * columns_);
  for (uint32_t index = 0; index < cells_.size(); ++index) {
    const Cell& cell = cells_[index];
    for (size_t row = cell.row; row < cell.EndRow(); ++row)
      std::fill_n(&owners_[row * columns_ + cell.column], cell.columns, index);
  }
  CountHeaders();
}

void Table::CountHeaders() {
  for (const Cell& cell : cells_) {
    if (cell.isHeaderRow) headerRows_ = std::max(headerRows_, cell.EndRow());
    if (cell.isHeaderColumn) headerColumns_ = std::max(headerColumns_, cell.EndColumn());
  }
  // `headerRows_` can grow while this loop runs, so rows added by a merged cell are checked too.
  // If row 0 is a header row and one of its cells spans 2 rows, the count becomes 2, and row 1 is
  // checked next.
  for (uint32_t row = 0; row < headerRows_; ++row) {
    for (uint32_t column = 0; column < columns_; ++column)
      headerRows_ = std::max(headerRows_, CellAt(row, column).EndRow());
  }
  for (uint32_t column = 0; column < headerColumns_; ++column) {
    for (uint32_t row = 0; row < rows_; ++row)
      headerColumns_ = std::max(headerColumns_, CellAt(row, column).EndColumn());
  }
}

CellRange Table::GetEnclosingRange(const Cell& a, const Cell& b) const {
  CellRange range{a.row, a.column, a.EndRow(), a.EndColumn()};
  const auto take = [&range](const Cell& cell) {
    range = {std::min(range.row, cell.row), std::min(range.column, cell.column),
             std::max(range.endRow, cell.EndRow()), std::max(range.endColumn, cell.EndColumn())};
  };
  take(b);
  // Repeats until the range stops growing, because a cell taken in at one edge can move another
  // edge into a further merged cell. Checking the edges is enough, since a cell that sticks out
  // also covers a position at an edge. In the grid aaa/bcd/eff, the cells c and e first give
  // columns 0 to 1, then f widens the range to column 2.
  for (CellRange before; before != range;) {
    before = range;
    for (uint32_t row = before.row; row < before.endRow; ++row) {
      take(CellAt(row, before.column));
      take(CellAt(row, before.endColumn - 1));
    }
    for (uint32_t column = before.column; column < before.endColumn; ++column) {
      take(CellAt(before.row, column));
      take(CellAt(before.endRow - 1, column));
    }
  }
  return range;
}

tagTAVCELL Table::GetEffectiveFormat(const Cell& cell) const {
  tagTAVCELL format{.size = sizeof format,
                    .mask = kAllMembers,
                    .leftBorder = cell.column == 0 ? format_.leftBorder : format_.columnBorder,
                    .topBorder = cell.row == 0 ? format_.topBorder : format_.rowBorder,
                    .rightBorder = cell.EndColumn() == columns_ ? format_.rightBorder : format_.columnBorder,
                    .bottomBorder = cell.EndRow() == rows_ ? format_.bottomBorder : format_.rowBorder,
                    .shade = format_.shade};
  // This comes last so that members set in the cell replace those taken from the table.
  OverlayFormat(format, cell.local);
  return format;
}

}  // namespace document
