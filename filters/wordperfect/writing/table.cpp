/*
 * Gathers cells in the order they arrive and later lays them out on a grid in which each row fills
 * the same columns. OpenCell() begins rows and cells on demand, and EndCell() and EndRow() close
 * them, while `columns_` follows along so that a cell's width can be told early. MakeGrid() then
 * places the cells around those that extend down from above, fills gaps, and works out widths and
 * lines. Its result points into `rows_`, so the table must outlive it.
 */
#include "filters/wordperfect/writing/table.h"

#include <array>
#include <numeric>
#include <utility>

#include "filters/wordperfect/shared/common_file_format_structures.h"

namespace wp {
namespace {

constexpr uint8_t kMaxColumns = TAVTABLE_MAX_COLUMNS;
constexpr size_t kMaxRowsSpanned = 127;
constexpr int32_t kTableWidth = kPageWidth - 2 * kPageMargin, kWholeShare = 10000;
// The space in twips that WordPerfect leaves on both sides of a cell's text.
constexpr int32_t kMinGap = 120;

// The cells that extend down from the rows above, by their first column.
class Covers {
 public:
  // `endRow` is the first row that is no longer covered. The entry stands at the cell's first
  // column only, so callers step over whole cells.
  void Add(const Grid::GridCell& place, size_t endRow) { covers_[place.column] = {place.columns, endRow}; }
  // Returns the first covered column from this one on, or kMaxColumns if there is none.
  uint8_t Next(uint8_t column, size_t row) const {
    while (column < kMaxColumns && covers_[column].endRow <= row) ++column;
    return column;
  }
  Grid::GridCell At(uint8_t column) const { return {column, covers_[column].columns, 1, true}; }
  // If these cells cover whole rows, such rows have no cells of their own and are left out of the grid.
  // Therefore, shortens these cells by the number of such rows.
  void LeaveOutCoveredRows(uint8_t columns, size_t row) {
    // With two cells that both span three rows from row 0, both end at 3. At row 1 the count is 2,
    // so both now end at 1, and the next row with cells follows directly. If a column is free,
    // nothing changes; an unused entry ends at row 0 and so returns before its width of 0 could
    // stall the loop.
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
  std::array<Cover, kMaxColumns> covers_{};
};

uint8_t GetEnd(const std::vector<Grid::GridCell>& row) {
  return row.empty() ? 0 : row.back().column + row.back().columns;
}

// Sets the number of rows that each cell spans, by counting the covered positions below it.
void CountRows(std::vector<std::vector<Grid::GridCell>>& rows) {
  // Goes upward, so that the count of a covered position is final before it is added to the one
  // above. A cell over three rows gets 1, 2 and then 3.
  for (size_t number = rows.size(); number-- > 1;) {
    auto above = rows[number - 1].begin();
    for (const Grid::GridCell& place : rows[number]) {
      if (!place.isCovered) continue;
      while (above->column != place.column) ++above;
      above->rows = place.rows + 1;
    }
  }
}

struct Side {
  uint32_t bit;
  tagTAVBORDER tagTAVCELL::*line;
  uint32_t outerBit;
  tagTAVBORDER tagTAVTABLE::*outer;
  uint32_t innerBit;
  tagTAVBORDER tagTAVTABLE::*inner;
};
constexpr Side kLeftSide{TAVCELL_LEFTBORDER,       &tagTAVCELL::leftBorder, TAVTABLE_LEFTBORDER,
                         &tagTAVTABLE::leftBorder, TAVTABLE_COLUMNBORDER,   &tagTAVTABLE::columnBorder};
constexpr Side kTopSide{TAVCELL_TOPBORDER,       &tagTAVCELL::topBorder, TAVTABLE_TOPBORDER,
                        &tagTAVTABLE::topBorder, TAVTABLE_ROWBORDER,     &tagTAVTABLE::rowBorder};
constexpr Side kRightSide{TAVCELL_RIGHTBORDER,       &tagTAVCELL::rightBorder, TAVTABLE_RIGHTBORDER,
                          &tagTAVTABLE::rightBorder, TAVTABLE_COLUMNBORDER,    &tagTAVTABLE::columnBorder};
constexpr Side kBottomSide{TAVCELL_BOTTOMBORDER,       &tagTAVCELL::bottomBorder, TAVTABLE_BOTTOMBORDER,
                           &tagTAVTABLE::bottomBorder, TAVTABLE_ROWBORDER,        &tagTAVTABLE::rowBorder};

// A border given by the cell wins, even with width 0, which removes the table's line. The tests
// for the right and bottom edge need the final widths, rows and row counts.
Grid::Lines OwnLines(const Grid& grid, size_t row, const Grid::GridCell& place) {
  const auto widthOf = [&](const Side& side, bool isOuter) {
    if (place.cell && place.cell->format && place.cell->format->mask & side.bit)
      return ((*place.cell->format).*side.line).width;
    if (!grid.format || !(grid.format->mask & (isOuter ? side.outerBit : side.innerBit))) return 0;
    return ((*grid.format).*(isOuter ? side.outer : side.inner)).width;
  };
  return {widthOf(kLeftSide, place.column == 0), widthOf(kTopSide, row == 0),
          widthOf(kRightSide, place.column + size_t{place.columns} == grid.widths.size()),
          widthOf(kBottomSide, row + place.rows == grid.rows.size())};
}

void Share(int32_t& a, int32_t& b) {
  a = b = std::max(a, b);
}

// Calls `visit` with each cell of the lower row and each cell above that it touches.
void VisitPairs(std::vector<Grid::GridCell>& upperRow, std::vector<Grid::GridCell>& lowerRow, auto visit) {
  // Both rows must fill the same columns without gaps, or the search would run past the end.
  // `upper` isn't moved by the inner loop, since a wide cell can touch several cells below it.
  auto upper = upperRow.begin();
  for (Grid::GridCell& lower : lowerRow) {
    while (upper->column + upper->columns <= lower.column) ++upper;
    for (auto place = upper; place != upperRow.end() && place->column < lower.column + lower.columns; ++place)
      visit(*place, lower);
  }
}

// Goes down first, to give covered positions the lines of their cell, and then up, to let
// neighbors share the wider line. If a cell over two rows has a bottom line of 10 and the cell
// below it a top line of 30, the covered position gets 30, and then the covering cell too.
void FindLines(Grid& grid) {
  std::vector<std::vector<Grid::GridCell>>& rows = grid.rows;
  for (size_t number = 0; number < rows.size(); ++number) {
    for (Grid::GridCell& place : rows[number])
      if (!place.isCovered) place.lines = OwnLines(grid, number, place);
    if (number == 0) continue;
    VisitPairs(rows[number - 1], rows[number], [](const Grid::GridCell& upper, Grid::GridCell& lower) {
      if (lower.isCovered) lower.lines = {upper.lines.left, 0, upper.lines.right, upper.lines.bottom};
    });
  }
  for (size_t number = rows.size(); number-- > 0;) {
    std::vector<Grid::GridCell>& row = rows[number];
    for (size_t i = 1; i < row.size(); ++i) Share(row[i - 1].lines.right, row[i].lines.left);
    if (number == 0) continue;
    VisitPairs(rows[number - 1], row, [](Grid::GridCell& upper, Grid::GridCell& lower) {
      Share(upper.lines.bottom, lower.isCovered ? lower.lines.bottom : lower.lines.top);
    });
  }
}

void FillUpTo(uint8_t column, std::vector<Grid::GridCell>& row) {
  while (GetEnd(row) < column) row.push_back({.column = GetEnd(row)});
}

// Returns the widths of the columns. WordPerfect cuts off tables that are wider than the page, so the columns
// of such tables become narrower.
std::vector<int32_t> GetWidths(const std::optional<tagTAVTABLE>& format, uint8_t columns) {
  std::vector<int32_t> widths;
  for (size_t i = 0; i < columns; ++i) {
    const int32_t given =
        format && format->mask & TAVTABLE_COLUMNS && i < format->columnCount ? format->columnWidths[i] : 0;
    // Positive widths are twips, negative ones shares of the table's width, and 0 means an equal
    // part. So -2500 gives a quarter, and shares beyond the whole are cut to it.
    widths.push_back(given > 0   ? ToUnits(given)
                     : given < 0 ? kTableWidth * -std::max(given, -kWholeShare) / kWholeShare
                                 : kTableWidth / columns);
  }
  const int32_t indent = format && format->mask & TAVTABLE_LEFTINDENT ? ToUnits(format->leftIndent) : 0;
  const int64_t available = kTableWidth - std::clamp(indent, 0, kTableWidth / 2);
  // Summed in 64 bits, so that neither the sum nor the products below overflow. Rounding down
  // keeps the total within the available width.
  const int64_t sum = std::reduce(widths.begin(), widths.end(), int64_t{0});
  if (sum > available)
    for (int32_t& width : widths) width = static_cast<int32_t>(width * available / sum);
  return widths;
}

}  // namespace

const tagTAVSHADE* Grid::GetShade(const GridCell& gridCell) const {
  const tagTAVCELL* const cell = gridCell.cell && gridCell.cell->format ? &*gridCell.cell->format : nullptr;
  const tagTAVSHADE* const shade = cell && cell->mask & TAVCELL_SHADE        ? &cell->shade
                                   : format && format->mask & TAVTABLE_SHADE ? &format->shade
                                                                             : nullptr;
  // A cell's shade without a pattern gives null here, so it hides the table's shade.
  return shade && shade->pattern ? shade : nullptr;
}

void Table::SetFormat(const tagTAVTABLE* format) {
  if (format && !format_) format_ = *format;
}

Cell& Table::OpenCell() {
  // Rows that are wholly covered from above get no cells from the sender, so `columns_` has to
  // pass over them first. Later cells don't move this one, because a deque keeps references valid
  // when it grows at the end.
  if (!std::exchange(isInRow_, true)) {
    rows_.emplace_back();
    while (columns_.IsRowCovered()) columns_.EndRow();
  }
  if (!std::exchange(isInCell_, true)) rows_.back().emplace_back();
  return rows_.back().back();
}

// The spans are read only now, since they may be set after the cell was opened.
void Table::EndCell() {
  if (std::exchange(isInCell_, false)) columns_.AddCell(rows_.back().back().spans);
}

void Table::EndRow() {
  EndCell();
  if (std::exchange(isInRow_, false)) columns_.EndRow();
}

int32_t Table::GetCellTextWidth() {
  const Cell& cell = OpenCell();
  const size_t first = columns_.FindNext(), end = first + 1 + cell.spans.extraColumns;
  if (end > kMaxColumns) return 0;
  const std::vector<int32_t> widths = GetWidths(format_, std::max(columnCount_, static_cast<uint8_t>(end)));
  const int32_t gap = format_ && format_->mask & TAVTABLE_GAP ? format_->gap : 0;
  // The gap counts on both sides: a column of 2880 twips with a gap of 100 leaves 2880 - 2 * 120 =
  // 2640.
  return ToTwips(std::reduce(widths.begin() + first, widths.begin() + end)) - 2 * std::max(gap, kMinGap);
}

// Call this once, because cells beyond the last column are appended to the content of the cell
// before them.
Grid Table::MakeGrid(std::string_view separator) {
  Grid grid{format_};
  Covers covers;
  Cell* last = nullptr;
  uint8_t columns = 0;
  for (size_t number = 0; number < rows_.size(); ++number) {
    covers.LeaveOutCoveredRows(columns, number);
    std::vector<Grid::GridCell>& row = grid.rows.emplace_back();
    for (Cell& cell : rows_[number]) {
      while (GetEnd(row) < kMaxColumns && covers.Next(GetEnd(row), number) == GetEnd(row))
        row.push_back(covers.At(GetEnd(row)));
      const uint8_t column = GetEnd(row);
      if (column == kMaxColumns) {
        last->content.Append(separator).Append(cell.content);
        continue;
      }
      // Ends the cell where a covered column begins. At column 1 with two extra columns and a
      // cover at 3, the span is min(3, 2) = 2.
      const int span = std::min(cell.spans.extraColumns + 1, covers.Next(column, number) - column);
      row.push_back({.column = column, .columns = static_cast<uint8_t>(span), .cell = last = &cell});
      covers.Add(row.back(), number + std::min(cell.spans.extraRows + size_t{1}, kMaxRowsSpanned));
    }
    // Places the covers to the right of the last cell. If the row ends at column 1 and a cover
    // starts at 3, columns 1 and 2 get empty cells.
    for (uint8_t column; (column = covers.Next(GetEnd(row), number)) < kMaxColumns;) {
      FillUpTo(column, row);
      row.push_back(covers.At(column));
    }
    columns = std::max(columns, GetEnd(row));
  }
  // The order matters: FindLines() relies on the row counts, on rows of equal length and on the
  // number of widths.
  CountRows(grid.rows);
  for (std::vector<Grid::GridCell>& row : grid.rows) FillUpTo(columns, row);
  grid.widths = GetWidths(format_, columns);
  FindLines(grid);
  return grid;
}

}  // namespace wp
