// Arranges the cells of a table so that they fill a complete grid. The numbers of rows and columns that each
// cell spans are read from stored text, so they may be wrong.
#include <algorithm>
#include <optional>
#include <tuple>

#include "controls/document/text/table.h"

namespace document {
namespace {

struct GridSize {
  uint32_t rows = 0;
  uint32_t columns = 0;
};

// Determines the row and column of each cell. If a cell would overlap a merged cell that extends down from a
// row above, it is made narrower. Returns the size of the grid, or nothing if the grid would have more than
// `maxPositions` positions.
std::optional<GridSize> PlaceCells(std::vector<UnplacedCell>& cells, uint64_t maxPositions) {
  std::vector<uint32_t> freeFrom;  // for each column, the first row that isn't covered by a cell from above
  uint32_t row = 0;
  uint32_t column = 0;
  const auto isTaken = [&](uint32_t at) { return at < freeFrom.size() && freeFrom[at] > row; };
  for (auto& [cell, endsRow] : cells) {
    // Skip rows that are completely covered by cells from above. Stored text contains no cells for such a
    // row, so the next cell belongs to the row after it.
    if (column == 0 && !freeFrom.empty()) row = std::max(row, std::ranges::min(freeFrom));
    while (isTaken(column)) ++column;
    cell.row = row;
    cell.column = column;
    while (column < cell.EndColumn() && !isTaken(column)) ++column;
    cell.columns = column - cell.column;
    freeFrom.resize(std::max<size_t>(freeFrom.size(), column));
    std::fill_n(&freeFrom[cell.column], cell.columns, cell.EndRow());
    if ((uint64_t{row} + 1) * freeFrom.size() > maxPositions) return std::nullopt;
    if (endsRow) ++row, column = 0;
  }
  return GridSize{cells.back().cell.row + 1, static_cast<uint32_t>(freeFrom.size())};
}

class Grid {
 public:
  Grid(GridSize size, std::vector<UnplacedCell> cells)
      : size_(size), owners_(size_t{size.rows} * size.columns, kFree) {
    cells_.reserve(cells.size());
    for (UnplacedCell& unplaced : cells) {
      unplaced.cell.rows = std::min(unplaced.cell.rows, size.rows - unplaced.cell.row);
      Add(std::move(unplaced.cell));
    }
  }

  // Widens each cell to the right as long as the positions there are free in all rows that it spans. Only the
  // last cell in a row can have free positions next to it.
  void WidenCells() {
    for (uint32_t index = 0; index < cells_.size(); ++index) {
      Cell& cell = cells_[index];
      while (cell.columns < kMaxSpan && cell.EndColumn() < size_.columns &&
             AssignIfFree({cell.row, cell.EndColumn(), cell.EndRow(), cell.EndColumn() + 1}, index)) {
        ++cell.columns;
      }
    }
  }

  void FillGaps() {
    for (uint32_t row = 0; row < size_.rows; ++row) {
      for (uint32_t column = 0; column < size_.columns; ++column) {
        if (Owner(row, column) == kFree && !ExtendCellAbove(row, column)) AddEmptyCell(row, column);
      }
    }
  }

  std::vector<Cell> TakeCells() {
    const auto position = [](const Cell& cell) { return std::tuple(cell.row, cell.column); };
    if (!std::ranges::is_sorted(cells_, {}, position)) std::ranges::sort(cells_, {}, position);
    // Cells that were added to fill gaps don't contain any paragraphs yet. Each of them gets an end mark with
    // the attributes of the previous cell's end mark. In the middle of a heading, the new cell thus becomes
    // part of the heading. This is necessary because a record can store only one continuous heading text.
    for (size_t index = 1; index < cells_.size(); ++index) {
      if (!cells_[index].paragraphs.empty()) continue;
      auto paragraph = std::make_shared<Paragraph>();
      paragraph->Append({&kEndMark, 1}, cells_[index - 1].paragraphs.back()->runs.back());
      cells_[index].paragraphs.Append(std::move(paragraph));
    }
    return std::move(cells_);
  }

 private:
  static constexpr uint32_t kFree = 0xFFFFFFFF;

  uint32_t& Owner(uint32_t row, uint32_t column) { return owners_[size_t{row} * size_.columns + column]; }

  // Assigns a range of positions to a cell if all of them are free. Otherwise, returns false.
  bool AssignIfFree(CellRange range, uint32_t owner) {
    const uint32_t width = range.endColumn - range.column;
    for (uint32_t row = range.row; row < range.endRow; ++row) {
      const uint32_t* const first = &Owner(row, range.column);
      if (std::count(first, first + width, kFree) != width) return false;
    }
    for (uint32_t row = range.row; row < range.endRow; ++row)
      std::fill_n(&Owner(row, range.column), width, owner);
    return true;
  }

  void Add(Cell cell) {
    AssignIfFree({cell.row, cell.column, cell.EndRow(), cell.EndColumn()},
                 static_cast<uint32_t>(cells_.size()));
    cells_.push_back(std::move(cell));
  }

  bool ExtendCellAbove(uint32_t row, uint32_t column) {
    if (row == 0) return false;
    const uint32_t index = Owner(row - 1, column);
    Cell& above = cells_[index];
    if (above.rows == kMaxSpan || !AssignIfFree({row, above.column, row + 1, above.EndColumn()}, index))
      return false;
    ++above.rows;
    return true;
  }

  void AddEmptyCell(uint32_t row, uint32_t column) {
    Cell cell{.row = row, .column = column};
    while (cell.columns < kMaxSpan && cell.EndColumn() < size_.columns &&
           Owner(row, cell.EndColumn()) == kFree)
      ++cell.columns;
    Add(std::move(cell));
  }

  GridSize size_;
  std::vector<uint32_t> owners_;
  std::vector<Cell> cells_;
};

}  // namespace

TablePtr ArrangeTable(const tagTAVTABLE& format, std::vector<UnplacedCell> cells, uint64_t maxCoveredPlaces) {
  const std::optional<GridSize> size = PlaceCells(cells, maxCoveredPlaces + cells.size());
  if (!size) return nullptr;
  Grid grid(*size, std::move(cells));
  grid.WidenCells();
  grid.FillGaps();
  return std::make_shared<const Table>(format, grid.TakeCells());
}

}  // namespace document
