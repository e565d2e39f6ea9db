// Finds the column in which each cell of a table begins. Merged cells cover positions to their right and
// below, so the cells after them begin further to the right.
#pragma once

#include <array>

#include "filters/kit/blocks.h"

namespace flt {

class TableCellColumnFinder {
 public:
  // Returns the column in which the next cell begins. Columns that are covered by cells from the rows above
  // are skipped.
  size_t FindNext();
  void AddCell(CellAttributes cell);
  // Returns the number of columns in the current row, including those that are covered by cells from the rows
  // above.
  size_t CountInRow() const;
  void EndRow();
  // Returns the number of columns in the widest row so far.
  size_t GetWidth() const { return width_; }

  // Reports whether cells from the rows above cover all columns. Infobases don't store such rows, so the next
  // cell belongs to a later row.
  bool IsRowCovered() const;

 private:
  bool IsFree(size_t column) const { return column >= coveredRows_.size() || coveredRows_[column] == 0; }

  // For each column, the number of rows in which it is still covered by a cell, including the current row.
  // Columns beyond the end of this array are never treated as covered.
  std::array<uint32_t, 256> coveredRows_{};
  size_t next_ = 0;   // the next cell begins in this column or further to the right
  size_t width_ = 0;  // number of columns in the widest row, but at most the size of `coveredRows_`
};

}  // namespace flt
