#include "filters/wordperfect/writing/table.h"

#include <array>
#include <utility>

#include "filters/wordperfect/shared/format.h"

namespace wp {
namespace {

constexpr uint8_t kMostColumns = TAVTABLE_MAX_COLUMNS;
constexpr size_t kMostRowsSpanned = 127;
constexpr int32_t kTableWidth = 7800, kWholeShare = 10000;

// The cells that reach down from the rows above, by their first column.
class Covers {
 public:
  void Add(const Grid::Place& place, size_t endRow) { covers_[place.column] = {place.columns, endRow}; }
  // The first covered column from this one on, or kMostColumns.
  uint8_t Next(uint8_t column, size_t row) const {
    while (column < kMostColumns && covers_[column].endRow <= row) ++column;
    return column;
  }
  Grid::Place At(uint8_t column) const { return {column, covers_[column].columns, 1, true}; }
  // Rows that are covered up to this column have no cells, and no place in the grid.
  void LeaveOutCoveredRows(uint8_t columns, size_t row) {
    size_t count = SIZE_MAX;
    for (uint8_t column = 0; column < columns; column += covers_[column].columns) {
      if (covers_[column].endRow <= row) return;
      count = std::min(count, covers_[column].endRow - row);
    }
    for (uint8_t column = 0; column < columns; column += covers_[column].columns)
      covers_[column].endRow -= count;
  }

 private:
  struct Cover {
    uint8_t columns;
    size_t endRow;
  };
  std::array<Cover, kMostColumns> covers_{};
};

uint8_t EndOf(const std::vector<Grid::Place>& row) {
  return row.empty() ? 0 : row.back().column + row.back().columns;
}

// A cell reaches down as far as covered places stand below it.
void CountRows(std::vector<std::vector<Grid::Place>>& rows) {
  for (size_t number = rows.size(); number-- > 1;) {
    auto above = rows[number - 1].begin();
    for (const Grid::Place& place : rows[number]) {
      if (!place.isCovered) continue;
      while (above->column != place.column) ++above;
      above->rows = place.rows + 1;
    }
  }
}

void FillUpTo(uint8_t column, std::vector<Grid::Place>& row) {
  while (EndOf(row) < column) row.push_back({.column = EndOf(row)});
}

std::vector<int32_t> WidthsOf(const std::optional<tagTAVTABLE>& format, uint8_t columns) {
  std::vector<int32_t> widths;
  for (size_t i = 0; i < columns; ++i) {
    const int32_t given =
        format && format->mask & TAVTABLE_COLUMNS && i < format->columnCount ? format->columnWidths[i] : 0;
    widths.push_back(given > 0   ? ToUnits(given)
                     : given < 0 ? kTableWidth * -std::max(given, -kWholeShare) / kWholeShare
                                 : kTableWidth / columns);
  }
  return widths;
}

}  // namespace

void Table::SetFormat(const tagTAVTABLE* format) {
  if (format && !format_) format_ = *format;
}

Cell& Table::OpenCell() {
  if (!std::exchange(isInRow_, true)) rows_.emplace_back();
  if (!std::exchange(isInCell_, true)) rows_.back().emplace_back();
  return rows_.back().back();
}

Grid Table::LayOut(std::string_view separator) {
  Grid grid{format_};
  Covers covers;
  Cell* last = nullptr;
  uint8_t columns = 0;
  for (size_t number = 0; number < rows_.size(); ++number) {
    covers.LeaveOutCoveredRows(columns, number);
    std::vector<Grid::Place>& row = grid.rows.emplace_back();
    for (Cell& cell : rows_[number]) {
      while (EndOf(row) < kMostColumns && covers.Next(EndOf(row), number) == EndOf(row))
        row.push_back(covers.At(EndOf(row)));
      const uint8_t column = EndOf(row);
      if (column == kMostColumns) {
        last->content.Append(separator).Append(cell.content);
        continue;
      }
      const int span = std::min(cell.spans.furtherColumns + 1, covers.Next(column, number) - column);
      row.push_back({.column = column, .columns = static_cast<uint8_t>(span), .cell = last = &cell});
      covers.Add(row.back(), number + std::min(cell.spans.furtherRows + size_t{1}, kMostRowsSpanned));
    }
    for (uint8_t column; (column = covers.Next(EndOf(row), number)) < kMostColumns;) {
      FillUpTo(column, row);
      row.push_back(covers.At(column));
    }
    columns = std::max(columns, EndOf(row));
  }
  CountRows(grid.rows);
  for (std::vector<Grid::Place>& row : grid.rows) FillUpTo(columns, row);
  grid.widths = WidthsOf(format_, columns);
  return grid;
}

}  // namespace wp
