#include "controls/document/layout/table_layout.h"

#include <numeric>

namespace document {
namespace {

enum TableAlignment : uint32_t { kTableRight = 1, kTableCentered = 2 };
enum CellAlignment : uint32_t { kCellBottom = 1, kCellCentered = 2 };

constexpr int64_t kWholeShare = 10000;
// If the table format specifies the widths of only some columns, each of the others gets the text width
// divided by this number.
constexpr int64_t kDefaultColumnPart = 10;
// On paper, the columns with relative widths together get at least the table's width divided by this number,
// even if the columns with fixed widths leave less.
constexpr int64_t kMinRelativePart = 10;

uint32_t IndexAt(const std::vector<int64_t>& edges, int64_t position) {
  return static_cast<uint32_t>(std::upper_bound(edges.begin() + 1, edges.end() - 1, position) -
                               edges.begin() - 1);
}

std::vector<int64_t> MakeEdges(int64_t first, const std::vector<int64_t>& sizes) {
  std::vector<int64_t> edges{first};
  for (const int64_t size : sizes) edges.push_back(edges.back() + size);
  return edges;
}

struct TableWidth {
  int64_t available;
  int64_t usable;  // without the indents of the table
};

// Returns the widths of all columns, which are at least `minWidth`. The table format specifies either a fixed
// width or a relative one for a column. A relative width is a share of `rest`, the space that the columns
// with fixed widths leave.
std::vector<int64_t> CalculateColumnWidths(const Typesetter& typesetter, const Table& table,
                                           const TableWidth& tableWidth, int64_t rest, int64_t minWidth) {
  const tagTAVTABLE& format = table.Format();
  const uint32_t given = std::min(format.columnCount, table.Columns());
  std::vector<int64_t> widths(table.Columns(), given ? tableWidth.available / kDefaultColumnPart
                                                     : tableWidth.usable / table.Columns());
  for (uint32_t i = 0; i < given; ++i) {
    const int64_t width = format.columnWidths[i];
    widths[i] = width < 0 ? (rest * -width + kWholeShare / 2) / kWholeShare : typesetter.ToDeviceUnits(width);
  }
  for (int64_t& width : widths) width = std::max(width, minWidth);
  return widths;
}

std::vector<int64_t> CalculateColumnEdges(const Typesetter& typesetter, const Table& table, int64_t textWidth,
                                          int64_t gap) {
  const tagTAVTABLE& format = table.Format();
  const int64_t minWidth = std::max<int64_t>(2 * gap, 1);
  // Word tables can begin in the margin. Here, they begin at the left edge of the text, as paragraphs do,
  // because anything further to the left would be cut off.
  const int64_t indent = typesetter.ToNonNegativeDeviceUnits(format.leftIndent);
  const auto getTableWidth = [&](int64_t width) {
    const int64_t available = std::max<int64_t>(width + 2 * gap, 0);
    return TableWidth{
        available, std::max<int64_t>(available - indent - typesetter.ToDeviceUnits(format.rightIndent), 0)};
  };
  int64_t fixed = 0;
  bool hasShares = false;
  for (uint32_t i = 0; i < std::min(format.columnCount, table.Columns()); ++i) {
    hasShares |= format.columnWidths[i] < 0;
    if (format.columnWidths[i] >= 0)
      fixed += std::max(typesetter.ToDeviceUnits(format.columnWidths[i]), minWidth);
  }

  const TableWidth tableWidth = getTableWidth(textWidth);
  const int64_t rest = std::max<int64_t>(tableWidth.usable - fixed, 0);
  std::vector<int64_t> widths = CalculateColumnWidths(typesetter, table, tableWidth, rest, minWidth);
  // Users can make a window wider, but not a sheet of paper. If a table is printed in a narrow text column,
  // its columns with fixed widths can leave little space for those with relative widths. If the relative ones
  // get less than half of the percentage of the table that they would get on a full page, lay out the table
  // for the full page, and then reduce it to the width of the text column.
  if (const int32_t twips = typesetter.GetSettings().paperWidth; twips && hasShares) {
    const TableWidth paper = getTableWidth(typesetter.ToDeviceUnits(twips));
    const int64_t restOnPage = std::max(paper.usable - fixed, paper.usable / kMinRelativePart);
    if (2 * rest * paper.usable < restOnPage * tableWidth.usable) {
      widths = CalculateColumnWidths(typesetter, table, paper, restOnPage, minWidth);
      for (int64_t& width : widths) width = std::max(width * tableWidth.usable / paper.usable, minWidth);
    }
  }

  const int64_t spare = std::max<int64_t>(tableWidth.usable - std::reduce(widths.begin(), widths.end()), 0);
  const int64_t offset = format.alignment == kTableCentered ? spare / 2
                         : format.alignment == kTableRight  ? spare
                                                            : 0;
  return MakeEdges(indent + offset - gap, widths);
}

// Breaks the text of a cell into lines. The position of each passage is relative to the top of the cell's
// text.
std::vector<CellPassage> LayOutCell(Typesetter& typesetter, const tagTAVID& level, const Cell& cell,
                                    uint32_t start, const AvailableSpace& space) {
  std::vector<CellPassage> passages;
  TextPieceList<ParagraphPtr> joined;
  int64_t top = 0;
  for (const ParagraphPtr& paragraph : cell.paragraphs) {
    joined.Append(paragraph);
    if (&paragraph != &cell.paragraphs.back() && HasHiddenEnd(typesetter, level, *paragraph)) continue;
    passages.push_back({start, top, BreakLines(typesetter, level, std::exchange(joined, {}), space)});
    start += passages.back().passage.paragraphs.Length();
    top += passages.back().passage.Height();
  }
  return passages;
}

int64_t GetHeight(const std::vector<CellPassage>& passages) {
  return passages.back().top + passages.back().passage.Height();
}

int64_t GetTextWidth(const TableLayout& layout, const Cell& cell) {
  return layout.columnEdges[cell.EndColumn()] - layout.columnEdges[cell.column] - 2 * layout.gap;
}

// Returns the passages of a cell from the previous layout, with positions as in the result of `LayOutCell`.
// Returns nothing if the cell has changed.
std::vector<CellPassage> ReuseCell(const TableLayout& previousLayout, size_t index, const Cell& cell,
                                   uint32_t start, int64_t width) {
  const TextPieceList<Cell>& cells = previousLayout.table->Cells();
  if (index >= previousLayout.cells.size() || GetTextWidth(previousLayout, cells[index]) != width ||
      !std::ranges::equal(cells[index].paragraphs, cell.paragraphs)) {
    return {};
  }
  std::vector<CellPassage> passages = previousLayout.cells[index];
  for (CellPassage& passage : passages) {
    passage.start += start - cells.GetStart(index);
    passage.top -= previousLayout.cells[index][0].top;
  }
  return passages;
}

}  // namespace

ZRECT Box::ToRect() const {
  constexpr int64_t kMaxCoordinate = 1 << 29;
  const auto clamp = [=](int64_t position) {
    return static_cast<int32_t>(std::clamp(position, -kMaxCoordinate, kMaxCoordinate));
  };
  return {clamp(left), clamp(top), clamp(right), clamp(bottom)};
}

uint32_t TableLayout::ColumnAt(int64_t x) const {
  return IndexAt(columnEdges, x);
}

uint32_t TableLayout::RowAt(int64_t y) const {
  return IndexAt(rowEdges, y);
}

Box TableLayout::HeaderBox() const {
  return {columnEdges[0], rowEdges[0], columnEdges[table->HeaderColumns()], rowEdges[table->HeaderRows()]};
}

bool TableLayout::CanFreezeHeaderRows(int64_t viewHeight) const {
  const int64_t height = HeaderBox().Height();
  return height > 0 && 2 * height <= viewHeight;
}

HeaderShift TableLayout::GetFrozenShift(const Box& view) const {
  const Box headers = HeaderBox();
  HeaderShift shift;
  if (headers.Width() > 0 && headers.Width() < view.Width()) {
    const int64_t indent = std::max(headers.left + gap, -area.margin);
    shift.x = std::clamp<int64_t>(view.left - indent, 0, columnEdges.back() - headers.right);
  }
  if (CanFreezeHeaderRows(view.Height()))
    shift.y = std::clamp<int64_t>(view.top - headers.top, 0, rowEdges.back() - headers.bottom);
  return shift;
}

bool IsHidden(Typesetter& typesetter, const tagTAVID& level, const Table& table) {
  return std::ranges::all_of(table.Cells(), [&](const Cell& cell) {
    return std::ranges::all_of(cell.paragraphs, [&](const ParagraphPtr& paragraph) {
      const ParaLook& look = typesetter.GetParaLook(level, *paragraph);
      return std::ranges::all_of(paragraph->runs,
                                 [&](const Run& run) { return typesetter.GetCharLook(look, run).isHidden; });
    });
  });
}

TableLayout LayOutColumns(const Typesetter& typesetter, const TablePtr& table, TextAreaWidth area,
                          bool isHidden) {
  const tagTAVTABLE& format = table->Format();
  TableLayout layout{table, area, typesetter.ToNonNegativeDeviceUnits(format.gap),
                     typesetter.ToNonNegativeDeviceUnits(format.padding), isHidden};
  layout.columnEdges = CalculateColumnEdges(typesetter, *table, area.width, layout.gap);
  layout.rowEdges = {isHidden ? 0 : typesetter.ToNonNegativeDeviceUnits(format.spaceBefore)};
  return layout;
}

void LayOutRow(Typesetter& typesetter, const tagTAVID& level, TableLayout& layout,
               const TableLayout* previousLayout) {
  const Table& table = *layout.table;
  const TextPieceList<Cell>& cells = table.Cells();
  const size_t first = layout.cells.size();
  const uint32_t firstRow = cells[first].row;

  const int64_t headerHeight = first > 0 ? layout.HeaderBox().Height() : 0,
                reservedHeight = headerHeight + 2 * layout.padding;

  std::vector<int64_t> heights(std::max(table.HeaderRows(), firstRow + 1) - firstRow);
  for (size_t index = first; index < cells.size() && cells[index].row < firstRow + heights.size(); ++index) {
    const Cell& cell = cells[index];
    const int64_t width = GetTextWidth(layout, cell);
    std::vector<CellPassage>& passages = layout.cells.emplace_back();
    if (previousLayout) passages = ReuseCell(*previousLayout, index, cell, cells.GetStart(index), width);
    if (passages.empty())
      passages = LayOutCell(typesetter, level, cell, cells.GetStart(index), {width, true, reservedHeight});
    const int64_t needed = std::max(GetHeight(passages) + 2 * layout.padding,
                                    typesetter.ToNonNegativeDeviceUnits(cell.local.height));
    heights.resize(std::max<size_t>(heights.size(), cell.EndRow() - firstRow));
    for (uint32_t row = 0; row < cell.rows; ++row) {
      int64_t& height = heights[cell.row - firstRow + row];
      height = std::max(height, needed / cell.rows + (row < needed % cell.rows));
    }
  }
  for (const int64_t height : heights)
    layout.rowEdges.push_back(layout.rowEdges.back() + (layout.isHidden ? 0 : height));
  // If more rows follow, don't include the padding at the bottom of the last row so far, because the border
  // of the next row will extend into this padding.
  if (!layout.isHidden)
    layout.height = layout.rowEdges.back() +
                    (layout.IsComplete() ? typesetter.ToNonNegativeDeviceUnits(table.Format().spaceAfter)
                                         : -layout.padding);

  for (size_t index = first; index < layout.cells.size(); ++index) {
    const Box box = layout.GetCellBox(cells[index]);
    const uint32_t alignment = cells[index].local.alignment;
    const int64_t spare = box.Height() - 2 * layout.padding - GetHeight(layout.cells[index]);
    const int64_t offset = alignment == kCellBottom ? spare : alignment == kCellCentered ? spare / 2 : 0;
    for (CellPassage& passage : layout.cells[index]) passage.top += box.top + layout.padding + offset;
  }
}

}  // namespace document
