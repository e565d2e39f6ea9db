// A table has a format and cells. Each cell covers a rectangle in a grid of rows and columns, and together
// the cells fill the whole grid.
#pragma once

#include <memory>
#include <vector>

#include "controls/document/text/paragraph.h"
#include "controls/document/text/text_piece_list.h"

namespace document {

// The maximum number of rows or columns that a cell can span in stored text.
constexpr uint32_t kMaxSpan = 256;
// The maximum number of grid positions that merged cells can cover in all tables of a record, not counting
// the first position of each cell.
constexpr uint64_t kMaxCoveredPlaces = 1000000;

struct Cell {
  uint32_t row = 0;
  uint32_t column = 0;
  uint32_t rows = 1;
  uint32_t columns = 1;
  bool isHeaderRow = false;
  bool isHeaderColumn = false;
  tagTAVCELL local = EmptyFormat<tagTAVCELL>();
  TextPieceList<ParagraphPtr> paragraphs;  // at least one

  uint32_t EndRow() const { return row + rows; }
  uint32_t EndColumn() const { return column + columns; }
};

inline uint32_t GetLength(const Cell& cell) {
  return cell.paragraphs.Length();
}

// A rectangle of rows and columns in the grid of a table. The end row and end column are not included.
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
  // The cells must be in reading order, and must fill the grid without overlapping.
  Table(const tagTAVTABLE& format, std::vector<Cell> cells);

  // Members that aren't set in the mask contain their default values.
  const tagTAVTABLE& Format() const { return format_; }
  const TextPieceList<Cell>& Cells() const { return cells_; }
  uint32_t Length() const { return cells_.Length(); }
  uint32_t Rows() const { return rows_; }
  uint32_t Columns() const { return columns_; }
  // The number of header rows at the top. If a merged cell starts in a header row, all rows that it spans are
  // header rows. The same applies to header columns.
  uint32_t HeaderRows() const { return headerRows_; }
  uint32_t HeaderColumns() const { return headerColumns_; }
  uint64_t CoveredPlaceCount() const { return owners_.size() - cells_.size(); }

  // Returns the index of the cell that covers this position in the grid.
  size_t CellIndexAt(uint32_t row, uint32_t column) const { return owners_[size_t{row} * columns_ + column]; }
  const Cell& CellAt(uint32_t row, uint32_t column) const { return cells_[CellIndexAt(row, column)]; }
  // Reports whether the cell is the last one that starts in its row.
  bool EndsRow(size_t index) const {
    return index + 1 == cells_.size() || cells_[index + 1].row != cells_[index].row;
  }
  // Returns the smallest rectangle that contains both cells and doesn't cut through a merged cell.
  CellRange GetEnclosingRange(const Cell& a, const Cell& b) const;
  // Returns the cell's format. Borders and shading that the cell itself doesn't set are taken from the
  // table's format.
  tagTAVCELL GetEffectiveFormat(const Cell& cell) const;

 private:
  void CountHeaders();

  tagTAVTABLE format_;
  TextPieceList<Cell> cells_;
  uint32_t rows_ = 0;
  uint32_t columns_ = 0;
  uint32_t headerRows_ = 0;
  uint32_t headerColumns_ = 0;
  std::vector<uint32_t> owners_;  // index of the cell at each grid position, row by row
};
using TablePtr = std::shared_ptr<const Table>;

// A cell as read from tokens. The numbers of rows and columns that it spans may be wrong, and its position in
// the grid isn't known yet.
struct UnplacedCell {
  Cell cell;
  bool endsRow = false;
};

// Builds a table from cells in reading order. Places each cell at the next free position in the grid. If a
// row is too short, its last cell becomes wider. Other gaps are filled by extending the cell above, or else
// with empty cells. Returns null if merged cells would cover more than `maxCoveredPlaces` positions, not
// counting the first position of each cell.
TablePtr ArrangeTable(const tagTAVTABLE& format, std::vector<UnplacedCell> cells, uint64_t maxCoveredPlaces);

}  // namespace document
