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
  void Add(const Grid::Place& place, size_t row) {
    covers_[place.column] = {place.columns, row + place.rows};
  }
  // The first covered column from this one on, or kMostColumns.
  uint8_t Next(uint8_t column, size_t row) const {
    while (column < kMostColumns && covers_[column].endRow <= row) ++column;
    return column;
  }
  Grid::Place At(uint8_t column, size_t row) const {
    return {column, covers_[column].columns, static_cast<uint8_t>(covers_[column].endRow - row), true};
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
    std::vector<Grid::Place>& row = grid.rows.emplace_back();
    for (Cell& cell : rows_[number]) {
      while (EndOf(row) < kMostColumns && covers.Next(EndOf(row), number) == EndOf(row))
        row.push_back(covers.At(EndOf(row), number));
      const uint8_t column = EndOf(row);
      if (column == kMostColumns) {
        last->content.Append(separator).Append(cell.content);
        continue;
      }
      const int span = std::min(cell.spans.furtherColumns + 1, covers.Next(column, number) - column);
      const size_t height =
          std::min({cell.spans.furtherRows + size_t{1}, rows_.size() - number, kMostRowsSpanned});
      row.push_back({column, static_cast<uint8_t>(span), static_cast<uint8_t>(height), false, last = &cell});
      covers.Add(row.back(), number);
    }
    for (uint8_t column; (column = covers.Next(EndOf(row), number)) < kMostColumns;) {
      FillUpTo(column, row);
      row.push_back(covers.At(column, number));
    }
    columns = std::max(columns, EndOf(row));
  }
  for (std::vector<Grid::Place>& row : grid.rows) FillUpTo(columns, row);
  grid.widths = WidthsOf(format_, columns);
  return grid;
}

}  // namespace wp
