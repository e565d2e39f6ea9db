// A table: its format and its real cells, which as rectangles fill a grid of rows and columns.
#pragma once

#include <memory>
#include <vector>

#include "controls/document/text/paragraph.h"
#include "controls/document/text/sequence.h"

namespace document {

// What stored text can say of a cell.
constexpr uint32_t kMaxSpan = 256;
// Places that merged cells cover beyond their first, in all tables of a record.
constexpr uint64_t kMaxCoveredPlaces = 1000000;

struct Cell {
  uint32_t row = 0;
  uint32_t column = 0;
  uint32_t rows = 1;
  uint32_t columns = 1;
  bool isHeaderRow = false;
  bool isHeaderColumn = false;
  tagTAVCELL local = EmptyFormat<tagTAVCELL>();
  Sequence<ParagraphPtr> paragraphs;  // at least one

  uint32_t EndRow() const { return row + rows; }
  uint32_t EndColumn() const { return column + columns; }
};

inline uint32_t LengthOf(const Cell& cell) {
  return cell.paragraphs.Length();
}

// The places from the first row and column up to, not including, the end ones.
struct CellRange {
  uint32_t row = 0;
  uint32_t column = 0;
  uint32_t endRow = 0;
  uint32_t endColumn = 0;

  bool operator==(const CellRange&) const = default;
  bool Contains(const Cell& cell) const {
    return cell.row >= row && cell.row < endRow && cell.column >= column && cell.column < endColumn;
  }
};

class Table {
 public:
  // The cells come in reading order, and must fill their grid without overlapping.
  Table(const tagTAVTABLE& format, std::vector<Cell> cells);

  // Members that its mask lacks have their defaults.
  const tagTAVTABLE& Format() const { return format_; }
  const Sequence<Cell>& Cells() const { return cells_; }
  uint32_t Length() const { return cells_.Length(); }
  uint32_t Rows() const { return rows_; }
  uint32_t Columns() const { return columns_; }
  // No merged cell reaches out of the headers.
  uint32_t HeaderRows() const { return headerRows_; }
  uint32_t HeaderColumns() const { return headerColumns_; }
  uint64_t CoveredPlaceCount() const { return owners_.size() - cells_.size(); }

  // The cell that takes a place of the grid.
  size_t CellIndexAt(uint32_t row, uint32_t column) const { return owners_[size_t{row} * columns_ + column]; }
  const Cell& CellAt(uint32_t row, uint32_t column) const { return cells_[CellIndexAt(row, column)]; }
  // Whether the next cell in reading order, if there is one, begins in another row.
  bool EndsRow(size_t index) const {
    return index + 1 == cells_.size() || cells_[index + 1].row != cells_[index].row;
  }
  // The smallest rectangle around two cells whose border no merged cell crosses.
  CellRange GetEnclosingRange(const Cell& a, const Cell& b) const;
  // The cell's own members, with the table's borders and shading where it gives none.
  tagTAVCELL GetEffectiveFormat(const Cell& cell) const;

 private:
  void CountHeaders();

  tagTAVTABLE format_;
  Sequence<Cell> cells_;
  uint32_t rows_ = 0;
  uint32_t columns_ = 0;
  uint32_t headerRows_ = 0;
  uint32_t headerColumns_ = 0;
  std::vector<uint32_t> owners_;  // row by row
};
using TablePtr = std::shared_ptr<const Table>;

// A cell as tokens give it: with the spans that it asks for, and no place yet.
struct UnplacedCell {
  Cell cell;
  bool endsRow = false;
};

// Gives every cell the next free place and makes the grid whole: a short row's last cell is widened, a cell
// above a gap grows down into it, and what neither can fill gets an empty cell. Null when more than
// `mostCovered` places would be covered.
TablePtr ArrangeTable(const tagTAVTABLE& format, std::vector<UnplacedCell> cells, uint64_t maxCoveredPlaces);

}  // namespace document
