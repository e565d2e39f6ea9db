/*
 * Converts a table in parts, looking ahead over the rows of each part before their cells are sent.
 * ReadTablePart collects the column edges, the outer borders and the vertical merges, and
 * FormatCell later consults them for each row. When the row that ends a part has been sent,
 * BeginRow reads the next part and starts a new table instead of sending a row break. Row numbers
 * run on across the parts, so the keys of the recorded spans stay unique.
 */
#include "filters/word/word97/table_converter.h"

#include <algorithm>

#include "filters/word/word.enu.h"
#include "filters/word/word97/parsed_document.h"

namespace word::modern {

TableConverter97::TableConverter97(const Document& document, Row first, uint32_t end)
    : TableConverterBase(document, std::move(first), end) {
  const tagTAVTABLE format = ReadTablePart();
  out_.Send(TF_BEGIN_TABLE, &format, FLTTABLE_AUTOMATIC);
}

tagTAVTABLE TableConverter97::ReadTablePart() {
  Row row = row_;
  TableGrid grid(row);
  OpenSpans openings;
  // The end of the table must be known before the row is joined, because JoinToRowAbove calls
  // IsLastRow. A row that doesn't fit the grid is dropped here and read again as the first row of
  // the next part. The open spans are local, so no merge crosses from one part to the next.
  for (size_t number = rowNumber_;; ++number) {
    Row next = ReadNextRow(row);
    tableEnd_ = next.isComplete ? 0 : row.end;
    openings = JoinToRowAbove(row, number, openings);
    if (!next.isComplete || !grid.AddRow(next)) break;
    row = std::move(next);
  }
  partEnd_ = row.end;
  edges_ = grid.GetEdges();
  borders_ = row_.tap.borders;
  // A later part continues the same table, so its top edge is a line between rows.
  if (rowNumber_ > 0) borders_[kTop] = borders_[kBetweenRows];
  borders_[kBottom] = row.tap.borders[IsLastRow(row) ? kBottom : kBetweenRows];
  return MakeFormat(row_.tap, row.tap);
}

// Returns the cells that the next row may join. If rows 0 to 2 each have a merged cell with edges
// 0 and 1000, and the lower two are empty continuations, rows 1 and 2 both map these edges to cell
// {0, 0}, whose extraRows becomes 2.
TableConverter97::OpenSpans TableConverter97::JoinToRowAbove(const Row& row, size_t number,
                                                             const OpenSpans& spansAbove) {
  OpenSpans own, joined;
  std::vector<std::pair<CellNumber, CellNumber>> covered;  // covered cells, each with the cell that covers it
  size_t count = 0;
  for (size_t i = 0, next; i < std::min(row.cellCount, row.tap.cells.size()); i = next, ++count) {
    next = std::min(i + row.tap.CountMergedCells(i) + 1, row.tap.cells.size());
    const uint16_t flags = row.tap.cells[i].flags;
    if (!(flags & Cell::kMergedBelow)) continue;
    const std::pair edges{row.tap.edges[i], row.tap.edges[next]};
    own[edges] = joined[edges] = {number, i};
    const auto upper = spansAbove.find(edges);
    // Don't cover cells that contain text, because the text would be hidden.
    if (flags & Cell::kFirstMergedBelow || row.hasText[i] || upper == spansAbove.end() ||
        spans_[upper->second].extraRows == UINT8_MAX)
      continue;
    covered.push_back({joined[edges], upper->second});
    joined[edges] = upper->second;
  }
  // Nothing has been written to the spans yet, so returning here leaves the whole row visible, and
  // its merged cells start new spans.
  if (covered.size() == count) return own;  // a row must have at least one visible cell
  for (const auto& [cell, upper] : covered) {
    spans_[cell].isCovered = true;
    Span& span = spans_[upper];
    ++span.extraRows;
    span.bottom = row.tap.cells[cell.second].borders[kBottom];
    span.reachesEnd = IsLastRow(row);
  }
  return joined;
}

tagTAVTABLE TableConverter97::MakeFormat(const Tap& first, const Tap& last) const {
  tagTAVTABLE table = ConvertRow(first);
  if (edges_.size() > 1) {
    table.mask |= TAVTABLE_COLUMNS | TAVTABLE_LEFTINDENT;
    table.leftIndent = edges_[0];
    table.columnCount = static_cast<uint32_t>(std::min<size_t>(edges_.size() - 1, TAVTABLE_MAX_COLUMNS));
    for (size_t i = 0; i < table.columnCount; ++i) table.columnWidths[i] = edges_[i + 1] - edges_[i];
    // Columns beyond the limit are folded into the last one, which then reaches from its own left
    // edge to the rightmost edge, less the gap.
    if (constexpr size_t kLast = TAVTABLE_MAX_COLUMNS - 1; edges_.size() - 1 > TAVTABLE_MAX_COLUMNS)
      table.columnWidths[kLast] = std::clamp(edges_.back() - edges_[kLast] - table.gap, 0, INT16_MAX);
  }
  for (const Side side : {kTop, kLeft, kBottom, kRight, kBetweenRows, kBetweenColumns}) {
    // The bottom border was taken from the last row, so that row's mask decides whether it counts.
    if ((side == kBottom ? last : first).mask & Tap::kBorders && borders_[side].kind != Border::kRemoved)
      SetTableBorder(side, borders_[side], &table);
  }
  FitPaddingToBorders(&table);
  // In an infobase, the padding is the same above and below the text.
  table.padding = std::max(table.padding, (first.paddingAbove + first.paddingBelow) / 2);
  // Leave no space between the parts of a split table.
  if (rowNumber_ > 0) table.mask |= TAVTABLE_SPACEBEFORE;
  if (!tableEnd_) table.mask |= TAVTABLE_SPACEAFTER;
  return table;
}

// Sets a border of a cell. A cell without its own border gets the border of its row, unless the row and the
// table have the same border.
void TableConverter97::SetBorder(Side side, const Border& cellBorder, Side rowSide, tagTAVCELL* cell) const {
  if (cellBorder.kind != Border::kAbsent) {
    SetCellBorder(side, cellBorder, cell);
  } else if (row_.tap.borders[rowSide] != borders_[rowSide]) {
    SetCellBorder(side, row_.tap.borders[rowSide], cell);
  }
}

bool TableConverter97::IsCellCovered(size_t index) const {
  const auto span = spans_.find({rowNumber_, index});
  return span != spans_.end() && span->second.isCovered;
}

void TableConverter97::FormatCell(size_t index, size_t merged) {
  constexpr uint32_t kAlignments[] = {0, 2, 1, 0};
  if (++passedColumns_ > TAVTABLE_MAX_COLUMNS) return out_.LogOnce(msg::kTooManyCells, TAVTABLE_MAX_COLUMNS);
  const Tap& tap = row_.tap;
  const size_t last = index + merged;
  flt::CellAttributes word{.flags = static_cast<uint8_t>(tap.isHeader ? FLTCELL_HEADER_ROW : 0u)};
  // With grid edges 0, 500, 1000, 1500 and a cell from 0 to 1000, the second column is added
  // because 1000 > 500, and the loop stops at 1000.
  while (last + 1 < tap.edges.size() && passedColumns_ + 1 < edges_.size() &&
         passedColumns_ < TAVTABLE_MAX_COLUMNS && tap.edges[last + 1] > edges_[passedColumns_]) {
    ++passedColumns_;
    ++word.extraColumns;
  }

  // Covered cells return only after their columns are counted, or the cells to their right would
  // be matched with the wrong grid edges.
  if (IsCellCovered(index)) return;

  const Cell own = tap.GetCell(index);
  const auto found = spans_.find({rowNumber_, index});
  // A cell that spans rows takes its bottom border from the lowest row it covers.
  const Span span = found != spans_.end() && found->second.extraRows
                        ? found->second
                        : Span{.bottom = own.borders[kBottom], .reachesEnd = IsLastRow(row_)};
  word.extraRows = span.extraRows;
  tagTAVCELL cell = ConvertCell(tap, index);
  cell.mask |= TAVCELL_ALIGNMENT;
  // Bits 7 and 8 select the entry: flags of 0x80 give index 1 and thus alignment 2.
  cell.alignment = kAlignments[own.flags >> 7 & 3];
  SetBorder(kLeft, own.borders[kLeft], index == 0 ? kLeft : kBetweenColumns, &cell);
  SetBorder(kTop, own.borders[kTop], rowNumber_ == 0 ? kTop : kBetweenRows, &cell);
  SetBorder(kRight, tap.GetCell(last).borders[kRight], last + 1 >= row_.cellCount ? kRight : kBetweenColumns,
            &cell);
  SetBorder(kBottom, span.bottom, span.reachesEnd ? kBottom : kBetweenRows, &cell);
  out_.Send(TF_CELLFORMAT, &cell, word.Pack());
}

void TableConverter97::BeginRow(Row next) {
  // This must be compared before the current row is replaced. ReadTablePart in turn needs the new
  // row and its number.
  const bool endsPart = row_.end == partEnd_;
  row_ = std::move(next);
  passedColumns_ = 0;
  ++rowNumber_;
  if (endsPart) {
    const tagTAVTABLE format = ReadTablePart();
    out_.Send(TF_END_TABLE);
    out_.Send(TF_BEGIN_TABLE, &format, FLTTABLE_AUTOMATIC);
  } else {
    out_.Send(TF_ROWBRK);
  }
}

}  // namespace word::modern
