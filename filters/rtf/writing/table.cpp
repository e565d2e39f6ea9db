#include "filters/rtf/writing/table.h"

#include <algorithm>
#include <span>
#include <utility>

namespace rtf {
namespace {

constexpr int64_t kWholeShare = 10000;
// In twips. This is the default gap in infobases, whereas Word uses no gap by default.
constexpr int32_t kDefaultGap = 108;

// One column in one row. RTF requires a cell at each of these positions, even if it is covered by a merged
// cell.
struct Slot {
  const Table::Cell* cell;
  size_t columnsBefore = 0, columnsAfter = 0;  // columns to the left and right that belong to the same cell
  // Rows above and below that belong to the same cell. Until `CountRowsAfter` is called, `rowsAfter` may
  // include rows beyond the end of the table.
  size_t rowsBefore = 0, rowsAfter = 0;
};
using Slots = std::vector<Slot>;

// Places the cells of a row in the columns that aren't covered by a cell from a row above. An infobase
// doesn't store rows in which all `columns` are covered. Such rows are left out here, too.
Slots PlaceRow(const Table::Row& row, Slots above, size_t columns) {
  static constexpr Table::Cell kFiller;
  if (!above.empty() && above.size() == columns) {
    const size_t coveredRows = std::ranges::min(above, {}, &Slot::rowsAfter).rowsAfter;
    for (Slot& slot : above) slot.rowsAfter -= coveredRows;
  }
  const auto isCovered = [&](size_t column) { return column < above.size() && above[column].rowsAfter > 0; };
  size_t coveredEnd = above.size();
  while (coveredEnd > 0 && !isCovered(coveredEnd - 1)) --coveredEnd;

  Slots slots;
  for (auto next = row.cells.begin(); next != row.cells.end() || slots.size() < coveredEnd;) {
    if (isCovered(slots.size())) {
      Slot& slot = slots.emplace_back(above[slots.size()]);
      ++slot.rowsBefore;
      --slot.rowsAfter;
      continue;
    }
    const Table::Cell& cell = next == row.cells.end() ? kFiller : *next++;
    size_t further = 0;
    while (further < cell.attributes.extraColumns && !isCovered(slots.size() + further + 1)) ++further;
    for (size_t i = 0; i <= further; ++i)
      slots.push_back({&cell, i, further - i, 0, cell.attributes.extraRows});
  }
  return slots;
}

void CountRowsAfter(std::vector<Slots>& grid) {
  for (size_t number = grid.size(); number-- > 0;) {
    const Slots none, &below = number + 1 < grid.size() ? grid[number + 1] : none;
    for (size_t column = 0; column < grid[number].size(); ++column)
      grid[number][column].rowsAfter =
          column < below.size() && below[column].rowsBefore > 0 ? below[column].rowsAfter + 1 : 0;
  }
}

// Returns the right edge of each column in twips. Columns without a width get an equal share of the line.
std::vector<int64_t> RightEdges(const tagTAVTABLE& table, size_t columns) {
  const size_t given =
      table.mask & TAVTABLE_COLUMNS ? std::min<size_t>(table.columnCount, TAVTABLE_MAX_COLUMNS) : 0;
  int64_t fixed = 0;
  for (const int32_t width : std::span(table.columnWidths, given)) fixed += std::max(width, 0);

  std::vector<int64_t> edges;
  for (int64_t edge = 0; edges.size() < columns; edges.push_back(edge)) {
    int64_t width = edges.size() < given ? table.columnWidths[edges.size()] : 0;
    if (width < 0) {
      width = -width * std::max<int64_t>(kLineWidth - fixed, 0) / kWholeShare;
    } else if (fixed > kLineWidth) {
      width = width * kLineWidth / fixed;
    }
    edge += width > 0 ? width : std::max<int64_t>(kLineWidth / columns, 1);
  }
  return edges;
}

struct TableBorder {
  uint32_t bit;
  tagTAVBORDER tagTAVTABLE::*member;
  std::string_view word;
};
constexpr TableBorder kTop{TAVTABLE_TOPBORDER, &tagTAVTABLE::topBorder, "trbrdrt"};
constexpr TableBorder kBottom{TAVTABLE_BOTTOMBORDER, &tagTAVTABLE::bottomBorder, "trbrdrb"};
constexpr TableBorder kLeft{TAVTABLE_LEFTBORDER, &tagTAVTABLE::leftBorder, "trbrdrl"};
constexpr TableBorder kRight{TAVTABLE_RIGHTBORDER, &tagTAVTABLE::rightBorder, "trbrdrr"};
constexpr TableBorder kBetweenRows{TAVTABLE_ROWBORDER, &tagTAVTABLE::rowBorder, "trbrdrh"};
constexpr TableBorder kBetweenColumns{TAVTABLE_COLUMNBORDER, &tagTAVTABLE::columnBorder, "trbrdrv"};

struct Side {
  uint32_t bit;
  tagTAVBORDER tagTAVCELL::*member;
  std::string_view word;
  TableBorder outer, inner;
};
constexpr Side kLeftSide{TAVCELL_LEFTBORDER, &tagTAVCELL::leftBorder, "clbrdrl", kLeft, kBetweenColumns};
constexpr Side kRightSide{TAVCELL_RIGHTBORDER, &tagTAVCELL::rightBorder, "clbrdrr", kRight, kBetweenColumns};
constexpr Side kTopSide{TAVCELL_TOPBORDER, &tagTAVCELL::topBorder, "clbrdrt", kTop, kBetweenRows};
constexpr Side kBottomSide{TAVCELL_BOTTOMBORDER, &tagTAVCELL::bottomBorder, "clbrdrb", kBottom, kBetweenRows};

// Writes the definition that precedes the content of each row.
struct RowDefinitions {
  void Write(const Table::Row& row, size_t number) const {
    WriteProperties(row);
    const Slots& slots = grid[number];
    for (size_t column = 0; column < slots.size(); ++column) {
      const Slot& slot = slots[column];
      const tagTAVCELL& cell = slot.cell->format;
      if (slot.columnsBefore + slot.columnsAfter) out.Word(slot.columnsBefore ? "clmrg" : "clmgf");
      if (slot.rowsBefore + slot.rowsAfter) out.Word(slot.rowsBefore ? "clvmrg" : "clvmgf");
      WriteBorder(cell, kLeftSide, column == slot.columnsBefore);
      WriteBorder(cell, kRightSide, column + slot.columnsAfter + 1 == slots.size());
      WriteBorder(cell, kTopSide, number == slot.rowsBefore);
      WriteBorder(cell, kBottomSide, number + slot.rowsAfter + 1 == grid.size());
      if (cell.mask & TAVCELL_SHADE || table.mask & TAVTABLE_SHADE)
        formats.WriteShading(out, "clcbpat", cell.mask & TAVCELL_SHADE ? cell.shade : table.shade);
      out.Word("cellx", edges[column]);
    }
  }

  void WriteProperties(const Table::Row& row) const {
    constexpr std::string_view kAlignments[] = {"trql", "trqr", "trqc", "trql"};
    out.EndLine().Word("trowd");
    out.Word("trgaph", table.mask & TAVTABLE_GAP ? table.gap : kDefaultGap);
    if (table.mask & TAVTABLE_ALIGNMENT && table.alignment < std::size(kAlignments))
      out.Word(kAlignments[table.alignment]);
    for (const auto& [bit, member, word] : {kTop, kBottom, kLeft, kRight, kBetweenRows, kBetweenColumns})
      if (table.mask & bit) formats.Border(out, word, table.*member);

    int32_t height = 0;
    bool isHeader = row.isHeader, keeps = false;
    for (const Table::Cell& cell : row.cells) {
      if (cell.format.mask & TAVCELL_HEIGHT) height = std::max(height, cell.format.height);
      isHeader |= (cell.attributes.flags & FLTCELL_HEADER_ROW) != 0;
      keeps |= cell.format.mask & TAVCELL_FLAG1 && cell.format.flag1;
    }
    if (height > 0) out.Word("trrh", height);
    if (isHeader) out.Word("trhdr");
    if (keeps) out.Word("trkeep");
  }

  void WriteBorder(const tagTAVCELL& cell, const Side& side, bool isAtEdge) const {
    if (cell.mask & side.bit) return formats.Border(out, side.word, cell.*side.member);
    const TableBorder& border = isAtEdge && table.mask & side.outer.bit ? side.outer : side.inner;
    if (table.mask & border.bit) formats.Border(out, side.word, table.*border.member);
  }

  RtfTextBuffer& out;
  FormattingWriter& formats;
  const tagTAVTABLE& table;
  const std::vector<Slots>& grid;
  std::vector<int64_t> edges;
};

}  // namespace

Table::Table(TemporaryFiles& scratch, const tagTAVTABLE* format, size_t columnCount)
    : columnCount_(columnCount), content_(scratch) {
  if (format) format_ = *format;
}

RtfTextBuffer& Table::GetCellOutput() {
  if (!HasOpenRow())
    while (columns_.IsRowCovered()) columns_.EndRow();
  if (!cell_) cell_ = Cell{.content = {content_.Size()}};
  return content_;
}

int32_t Table::GetCellTextWidth() {
  const tagTAVTABLE format = format_.value_or(tagTAVTABLE{});
  const size_t first = columns_.FindNext(), last = first + (cell_ ? cell_->attributes.extraColumns : 0);
  const std::vector<int64_t> edges = RightEdges(format, std::max(columnCount_, last + 1));
  const int64_t gap = format.mask & TAVTABLE_GAP ? format.gap : kDefaultGap;
  return static_cast<int32_t>(edges[last] - (first ? edges[first - 1] : 0) - 2 * gap);
}

void Table::FormatCell(const tagTAVCELL* format, flt::CellAttributes attributes) {
  GetCellOutput();
  if (format) cell_->format = *format;
  cell_->attributes = attributes;
}

void Table::EndCell() {
  const uint64_t end = GetCellOutput().Word("cell").EndLine().Size();
  cell_->content.end = end;
  columns_.AddCell(cell_->attributes);
  row_.cells.push_back(*std::exchange(cell_, std::nullopt));
}

void Table::EndRow() {
  rows_.push_back(std::exchange(row_, {}));
  columns_.EndRow();
}

void Table::Write(RtfTextBuffer& out, FormattingWriter& formats, const tagTAVTABLE* fallbackFormat) {
  const tagTAVTABLE format = format_.value_or(fallbackFormat ? *fallbackFormat : tagTAVTABLE{});
  const Slots none;
  std::vector<Slots> grid;
  size_t columns = 0;
  for (const Row& row : rows_) {
    grid.push_back(PlaceRow(row, grid.empty() ? none : grid.back(), columns));
    columns = std::max(columns, grid.back().size());
  }
  CountRowsAfter(grid);

  const RowDefinitions definitions{out, formats, format, grid, RightEdges(format, columns)};
  for (size_t number = 0; number < rows_.size(); ++number) {
    definitions.Write(rows_[number], number);
    for (const Slot& slot : grid[number]) {
      const Range content = slot.cell->content;
      if (slot.columnsBefore || slot.rowsBefore || content.begin == content.end) {
        out.Word("pard").Word("plain").Word("intbl").Word("cell");
      } else {
        out.Append(content_, content);
      }
    }
    out.Word("row").EndLine();
  }
}

}  // namespace rtf
