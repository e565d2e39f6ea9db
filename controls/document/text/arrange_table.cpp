// From cells in reading order, whose spans may say anything, to a whole grid.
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

// Nothing as soon as the grid has more than `mostPlaces`.
std::optional<GridSize> PlaceCells(std::vector<UnplacedCell>& cells, uint64_t mostPlaces) {
  std::vector<uint32_t> freeFrom;  // for each column, the first row that no cell above covers
  uint32_t row = 0;
  uint32_t column = 0;
  const auto isTaken = [&](uint32_t at) { return at < freeFrom.size() && freeFrom[at] > row; };
  for (auto& [cell, endsRow] : cells) {
    // A row of covered places alone has no cell that could end it.
    if (column == 0 && !freeFrom.empty()) row = std::max(row, std::ranges::min(freeFrom));
    while (isTaken(column)) ++column;
    cell.row = row;
    cell.column = column;
    while (column < cell.EndColumn() && !isTaken(column)) ++column;
    cell.columns = column - cell.column;
    freeFrom.resize(std::max<size_t>(freeFrom.size(), column));
    std::fill_n(&freeFrom[cell.column], cell.columns, cell.EndRow());
    if ((uint64_t{row} + 1) * freeFrom.size() > mostPlaces) return std::nullopt;
    if (endsRow) ++row, column = 0;
  }
  return GridSize{cells.back().cell.row + 1, static_cast<uint32_t>(freeFrom.size())};
}

class Grid {
 public:
  Grid(GridSize size, std::vector<UnplacedCell> cells)
      : size_(size), owners_(size_t{size.rows} * size.columns, kFree) {
    cells_.reserve(cells.size());
    for (UnplacedCell& loose : cells) {
      loose.cell.rows = std::min(loose.cell.rows, size.rows - loose.cell.row);
      Add(std::move(loose.cell));
    }
  }

  // Only the last cell of a row can have free places beside all its rows.
  void WidenCells() {
    for (uint32_t index = 0; index < cells_.size(); ++index) {
      Cell& cell = cells_[index];
      while (cell.columns < kMaxSpan && cell.EndColumn() < size_.columns &&
             Claim({cell.row, cell.EndColumn(), cell.EndRow(), cell.EndColumn() + 1}, index)) {
        ++cell.columns;
      }
    }
  }

  void FillGaps() {
    for (uint32_t row = 0; row < size_.rows; ++row) {
      for (uint32_t column = 0; column < size_.columns; ++column) {
        if (Owner(row, column) == kFree && !GrowDownInto(row, column)) AddEmptyCell(row, column);
      }
    }
  }

  std::vector<Cell> TakeCells() {
    const auto place = [](const Cell& cell) { return std::tuple(cell.row, cell.column); };
    if (!std::ranges::is_sorted(cells_, {}, place)) std::ranges::sort(cells_, {}, place);
    // An added cell goes on as the one before it ends: a heading that it broke would lose its rest.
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

  // Gives the places to a cell, when all of them are free.
  bool Claim(CellRange range, uint32_t owner) {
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
    Claim({cell.row, cell.column, cell.EndRow(), cell.EndColumn()}, static_cast<uint32_t>(cells_.size()));
    cells_.push_back(std::move(cell));
  }

  bool GrowDownInto(uint32_t row, uint32_t column) {
    if (row == 0) return false;
    const uint32_t index = Owner(row - 1, column);
    Cell& above = cells_[index];
    if (above.rows == kMaxSpan || !Claim({row, above.column, row + 1, above.EndColumn()}, index))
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
