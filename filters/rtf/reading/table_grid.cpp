#include "filters/rtf/reading/table_grid.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <optional>
#include <utility>

namespace rtf::reading {
namespace {

constexpr int64_t kSameEdge = 30;
// The width, in twips, that a cell gets if its right edge is invalid, that is, not to the right of the
// previous cell.
constexpr int64_t kFallbackWidth = 720;

using Edges = std::vector<int64_t>;

Edges GetEdges(const RowDefinition& row) {
  Edges edges;
  int64_t last = row.leftEdge;
  for (const CellDefinition& cell : row.cells)
    edges.push_back(last = cell.rightEdge > last ? cell.rightEdge : last + kFallbackWidth);
  return edges;
}

// Combines the cell edges of all rows. Edges at almost the same position are combined into one, at the
// position of the last of them.
Edges UniteEdges(const Table& table) {
  std::map<int64_t, std::vector<size_t>> rowsAt;
  for (size_t row = 0; row < table.rows.size(); ++row)
    for (const int64_t edge : GetEdges(table.rows[row].definition)) rowsAt[edge].push_back(row);

  Edges united;
  // For each row, the size of `united` after the last edge of this row was processed. With this size, the
  // loop detects edges from the same row, which must not be combined.
  std::vector<size_t> columnsUpToRow(table.rows.size());
  int64_t first = 0;
  for (const auto& [edge, rows] : rowsAt) {
    const bool isOfSameRow =
        std::ranges::any_of(rows, [&](size_t row) { return columnsUpToRow[row] == united.size(); });
    if (isOfSameRow || edge - first >= kSameEdge) united.push_back(first = edge);
    united.back() = edge;
    for (const size_t row : rows) columnsUpToRow[row] = united.size();
  }
  return united;
}

// If there are too many edges, keeps the last one and those with the largest distance to the next edge.
Edges KeepMostColumns(const Edges& edges) {
  if (edges.size() <= TAVTABLE_MAX_COLUMNS) return edges;
  std::vector<size_t> order(edges.size() - 1);
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, std::greater(), [&](size_t i) { return edges[i + 1] - edges[i]; });
  Edges kept = {edges.back()};
  for (size_t i = 0; kept.size() < TAVTABLE_MAX_COLUMNS; ++i) kept.push_back(edges[order[i]]);
  std::ranges::sort(kept);
  return kept;
}

tagTAVTABLE TableFormat(const Table& table, const Edges& edges) {
  const RowDefinition& last = table.rows.back().definition;
  tagTAVTABLE format = last.table;
  format.mask |= TAVTABLE_COLUMNS;
  // In an infobase, the padding is the same above and below the text. A smaller one than the default would
  // cut off thick borders.
  constexpr int32_t kDefaultPadding = 32;
  if (const int32_t padding = (last.paddingAbove + last.paddingBelow) / 2; padding > kDefaultPadding) {
    format.padding = padding;
    format.mask |= TAVTABLE_PADDING;
  }
  int64_t left = last.leftEdge, sum = 0;
  for (const int64_t edge : edges) {
    const int64_t width = std::clamp<int64_t>(edge - std::exchange(left, edge), 0, INT16_MAX);
    sum += format.columnWidths[format.columnCount++] = static_cast<int32_t>(width);
  }
  const bool isInPercent = std::ranges::all_of(table.rows, [](const Row& row) {
    return std::ranges::all_of(row.definition.cells, &CellDefinition::isInPercent);
  });
  if (isInPercent && sum > 0)
    for (int32_t& width : format.columnWidths) width = static_cast<int32_t>(-(width * 100 / sum) * 100);
  return format;
}

tagTAVCELL CellFormat(const RowDefinition& row, const CellDefinition& cell) {
  tagTAVCELL format = cell.format;
  format.height = row.height;
  format.shade = cell.shading.GetMixedShade();
  format.flag1 = row.staysTogether;
  if (format.height) format.mask |= TAVCELL_HEIGHT;
  if (format.shade.pattern) format.mask |= TAVCELL_SHADE;
  if (format.flag1) format.mask |= TAVCELL_FLAG1;
  return format;
}

void Join(const std::vector<const Paragraph*>& paragraphs, GridCell& cell) {
  for (const Paragraph* paragraph : paragraphs)
    if (!paragraph->items.empty()) cell.paragraphs.push_back(paragraph);
}

struct RowCell {
  GridCell cell;
  size_t column;
  bool joinsAbove;
};

std::vector<RowCell> LayOutRow(const Row& row, const Edges& grid) {
  const RowDefinition& definition = row.definition;
  const Edges edges = GetEdges(definition);
  std::vector<RowCell> cells;
  size_t column = 0;
  for (size_t i = 0; i < std::max(edges.size(), row.cells.size()); ++i) {
    std::vector<const Paragraph*> paragraphs;
    if (i < row.cells.size())
      for (const Paragraph& paragraph : row.cells[i]) paragraphs.push_back(&paragraph);
    const size_t end =
        i < edges.size() ? std::ranges::lower_bound(grid, edges[i]) - grid.begin() + 1 : column;
    if (i > 0 && (end == column || definition.cells[i].mergesLeft)) {
      Join(paragraphs, cells.back().cell);
    } else {
      const flt::CellAttributes word{.flags =
                                         static_cast<uint8_t>(definition.isHeader ? FLTCELL_HEADER_ROW : 0u)};
      cells.push_back({{CellFormat(definition, definition.cells[i]), word, std::move(paragraphs)},
                       column,
                       definition.cells[i].mergesAbove});
    }
    cells.back().cell.attributes.extraColumns = static_cast<uint8_t>(end - cells.back().column - 1);
    column = end;
  }
  return cells;
}

}  // namespace

TableGrid MakeGrid(const Table& table) {
  const Edges edges = KeepMostColumns(UniteEdges(table));
  TableGrid grid{TableFormat(table, edges), {}};
  // Cells of the previous row by their first column; the pointers remain valid when rows are added.
  std::map<size_t, GridCell*> above;
  for (const Row& row : table.rows) {
    std::vector<RowCell> given = LayOutRow(row, edges);
    std::vector<GridCell> cells;
    cells.reserve(given.size());
    std::map<size_t, GridCell*> here;
    std::vector<GridCell*> growing;
    for (auto& [cell, column, joinsAbove] : given) {
      GridCell* upper = joinsAbove ? above[column] : nullptr;
      if (upper && upper->attributes.extraColumns == cell.attributes.extraColumns &&
          upper->attributes.extraRows < UINT8_MAX) {
        Join(cell.paragraphs, *upper);
        growing.push_back(here[column] = upper);
      } else {
        here[column] = &cells.emplace_back(std::move(cell));
      }
    }
    if (cells.empty()) continue;
    for (GridCell* upper : growing) ++upper->attributes.extraRows;
    grid.rows.push_back(std::move(cells));
    above = std::move(here);
  }
  return grid;
}

}  // namespace rtf::reading
