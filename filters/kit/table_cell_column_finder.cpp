/*
 * Keeps a countdown of covered rows for each column: AddCell sets it, EndRow lowers it, and the
 * other methods read it.
 */
#include "filters/kit/table_cell_column_finder.h"

#include <algorithm>

namespace flt {

size_t TableCellColumnFinder::FindNext() {
  while (!IsFree(next_)) ++next_;
  return next_;
}

void TableCellColumnFinder::AddCell(CellAttributes cell) {
  FindNext();
  // With extraColumns = 2 and extraRows = 1, three columns get 2, and EndRow leaves 1 for the next
  // row. A covered column ends the cell early.
  for (int left = 1 + cell.extraColumns; left > 0 && IsFree(next_); --left, ++next_)
    if (next_ < coveredRows_.size()) coveredRows_[next_] = 1u + cell.extraRows;
  width_ = std::max(width_, std::min(next_, coveredRows_.size()));
}

size_t TableCellColumnFinder::CountInRow() const {
  size_t count = width_;
  while (count > next_ && IsFree(count - 1)) --count;
  return std::max(count, next_);
}

void TableCellColumnFinder::EndRow() {
  for (uint32_t& rows : coveredRows_) rows -= rows > 0;
  next_ = 0;
}

bool TableCellColumnFinder::IsRowCovered() const {
  // Before the first cell, the width is 0 and the count alone would report a covered row.
  return width_ > 0 && std::ranges::count(coveredRows_.begin(), coveredRows_.begin() + width_, 0u) == 0;
}

}  // namespace flt
