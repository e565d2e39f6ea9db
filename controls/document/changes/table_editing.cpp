/*
 * Builds changed copies of a table, with rows or columns inserted or deleted, or cells merged,
 * split, cleared or restyled. A cell is a rectangle with a first row, a first column and two
 * spans. The operations copy the cells, adjust these rectangles and make a new table, so the given
 * table stays as it is. Operations that can disturb the order of the cells sort them again.
 * Inserted rows also take over the fields of a neighbouring row. Insertion, deletion and merging
 * can return null.
 */
#include "controls/document/changes/table_editing.h"

#include <tuple>

#include "controls/document/changes/text_replacement.h"
#include "platform/code_page.h"

namespace document {
namespace {

// The members of a cell that contain its first row and its number of rows, or its first column and its number
// of columns. They allow the functions below to use the same code for rows and columns.
struct Axis {
  uint32_t Cell::*first;
  uint32_t Cell::*span;
};
constexpr Axis kRowAxis{&Cell::row, &Cell::rows};
constexpr Axis kColumnAxis{&Cell::column, &Cell::columns};

std::vector<Cell> CopyCells(const Table& table) {
  return {table.Cells().begin(), table.Cells().end()};
}

// The insertion below relies on this order when it looks at the cell that was added last.
TablePtr MakeTableInReadingOrder(const tagTAVTABLE& format, std::vector<Cell> cells) {
  std::ranges::sort(cells, {}, [](const Cell& cell) { return std::tuple(cell.row, cell.column); });
  return std::make_shared<const Table>(format, std::move(cells));
}

// Returns an empty cell that isn't merged, at the position of `like` and with its formats and header flags.
Cell MakeEmptyCellLike(const Cell& like) {
  Cell cell{like.row, like.column, 1, 1, like.isHeaderRow, like.isHeaderColumn, like.local};
  const Paragraph& first = *like.paragraphs[0];
  // Only the local format and the style of the old run are taken, not its fields.
  CharAttributes attributes{first.runs[0].attributes->local, first.runs[0].attributes->style};
  cell.paragraphs.Append(MakeEmptyParagraphLike(first, {.attributes = InternedValue(attributes)}));
  return cell;
}

// Returns the fields that contain all numbers in the cell, or all words if there are no numbers. In "12.50
// EUR", this is the field of the price. Returns nothing if the cell contains no words.
std::optional<std::vector<tagTAVID>> FindFieldsOfValue(const Cell& cell) {
  std::optional<std::vector<tagTAVID>> common;
  // Each pass narrows `common` to the fields that all its characters share. In "12.50 EUR" the
  // digits settle it, so a field on the currency alone doesn't count. An empty list, unlike no
  // list, means that there is a value but no common field.
  for (const auto isInValue : {platform::IsDigit, platform::IsAlphanumeric}) {
    for (const ParagraphPtr& paragraph : cell.paragraphs) {
      for (uint32_t offset = 0; offset < paragraph->Length(); ++offset) {
        if (!isInValue(paragraph->text[offset])) continue;
        const std::vector<tagTAVID>& fields = paragraph->RunAt(offset).attributes->fields;
        if (!common) common = fields;
        std::erase_if(*common, [&](const tagTAVID& field) { return std::ranges::count(fields, field) == 0; });
      }
    }
    if (common) break;
  }
  return common;
}

// Returns empty fields for a new cell in the same column, so that its value can be found like the others.
std::vector<Mark> MakeEmptyFieldsLike(const Cell& cell) {
  std::vector<Mark> marks;
  if (const auto fields = FindFieldsOfValue(cell)) {
    // Each mark lists its own field and those before it. Fields A and B give a mark for A with {A}
    // and one for B with {A, B}.
    for (auto field = fields->begin(); field != fields->end(); ++field)
      marks.push_back(
          {.kind = Mark::Kind::kEmptyField, .id = *field, .fields = {fields->begin(), field + 1}});
    return marks;
  }
  // Without a value, the empty fields that the cell already has are copied, and all of them are
  // moved to offset 0.
  for (const ParagraphPtr& paragraph : cell.paragraphs)
    std::ranges::copy_if(paragraph->marks, std::back_inserter(marks),
                         [](const Mark& mark) { return mark.kind == Mark::Kind::kEmptyField; });
  for (Mark& mark : marks) mark.offset = 0;
  return marks;
}

// Replaces the last paragraph of the cell with a changed copy.
void ChangeLastParagraph(Cell& cell, const std::function<void(Paragraph&)>& change) {
  const TextPieceList<ParagraphPtr> paragraphs = std::exchange(cell.paragraphs, {});
  auto last = std::make_shared<Paragraph>(*paragraphs.back());
  change(*last);
  cell.paragraphs.Append(paragraphs, 0, paragraphs.size() - 1);
  cell.paragraphs.Append(std::move(last));
}

// Removes the end of the cell from the fields that begin in the next cell. Otherwise, the values in both
// cells would be one value.
void SeparateFields(Cell& cell, const Cell& next) {
  ChangeLastParagraph(cell, [&](Paragraph& paragraph) {
    // The end mark needs attributes of its own, so the paragraph is rebuilt with a separate run
    // for it.
    Paragraph changed{.attributes = paragraph.attributes, .note = paragraph.note};
    changed.Append(paragraph, 0, paragraph.Length() - 1);
    Run end = paragraph.runs.back();
    CharAttributes attributes = *end.attributes;
    for (const Mark& mark : next.paragraphs[0]->marks) std::erase(attributes.fields, mark.id);
    end.attributes = InternedValue(attributes);
    changed.Append({&kEndMark, 1}, end);
    // The rebuilt end mark has no marks yet. The length of the text is the same, so the old list
    // fits with its offsets.
    changed.marks = paragraph.marks;
    paragraph = std::move(changed);
  });
}

// Removes the text of the cell. Keeps its destinations and bookmarks if `keepsNamedMarks` is true.
void ClearCell(Cell& cell, bool keepsNamedMarks = false) {
  const Paragraph& last = *cell.paragraphs.back();
  auto end = std::make_shared<Paragraph>(Paragraph{.attributes = last.attributes, .note = last.note});
  for (const ParagraphPtr& paragraph : cell.paragraphs) {
    // Marks at the last end mark are left out here, because they are copied together with it
    // below.
    const uint32_t to = paragraph.get() == &last ? last.Length() - 1 : paragraph->Length();
    for (const Mark& mark : paragraph->GetMarksBetween(0, keepsNamedMarks ? to : 0))
      if (!IsNone(mark.id)) end->marks.emplace_back(mark).offset = 0;
  }
  // `last` belongs to the paragraphs of the cell, so this must happen before they are released.
  end->Append(last, last.Length() - 1, last.Length());
  cell.paragraphs = {};
  cell.paragraphs.Append(std::move(end));
}

tagTAVTABLE SetColumnWidths(tagTAVTABLE format, const std::vector<int32_t>& widths) {
  format.columnCount = static_cast<uint32_t>(std::min<size_t>(widths.size(), TAVTABLE_MAX_COLUMNS));
  std::ranges::fill(format.columnWidths, 0);
  std::copy_n(widths.begin(), format.columnCount, format.columnWidths);
  return format;
}

tagTAVTABLE InsertColumnWidths(const tagTAVTABLE& format, uint32_t column, uint32_t count) {
  if (column >= format.columnCount) return format;
  std::vector<int32_t> widths(format.columnWidths, format.columnWidths + format.columnCount);
  int32_t width = widths[column];
  if (const int32_t added = static_cast<int32_t>(count); width < 0) {
    // A negative width is divided among the old and new columns. With two columns added, -100
    // gives -33 to each new one and leaves -34 here, so the sum stays the same. No part may become
    // 0, so -1 with one column added gives -1 twice. Other widths are repeated unchanged.
    width = std::min(width / (added + 1), -1);
    widths[column] = std::min(widths[column] - added * width, -1);
  }
  widths.insert(widths.begin() + column, count, width);
  return SetColumnWidths(format, widths);
}

tagTAVTABLE DeleteColumnWidths(const tagTAVTABLE& format, uint32_t first, uint32_t end) {
  std::vector<int32_t> widths;
  for (uint32_t column = 0; column < format.columnCount; ++column)
    if (column < first || column >= end) widths.push_back(format.columnWidths[column]);
  return SetColumnWidths(format, widths);
}

}  // namespace

TablePtr MakeTable(uint32_t columns, uint32_t rows, const ParagraphPtr& emptyParagraph) {
  std::vector<Cell> cells;
  for (uint32_t row = 0; row < rows; ++row) {
    for (uint32_t column = 0; column < columns; ++column)
      cells.emplace_back(row, column).paragraphs.Append(emptyParagraph);
  }
  return std::make_shared<const Table>(EmptyFormat<tagTAVTABLE>(), std::move(cells));
}

// `position` must be an existing row or column, as new cells are modelled on those that start
// there. Where a merged cell crosses the position, it grows instead, so that the grid has no gaps.
TablePtr InsertTableRowsOrColumns(const Table& table, TableAxis tableAxis, uint32_t position,
                                  uint32_t count) {
  const auto [axis, other] =
      tableAxis == TableAxis::kRows ? std::pair(kRowAxis, kColumnAxis) : std::pair(kColumnAxis, kRowAxis);
  std::vector<Cell> cells;
  for (Cell cell : table.Cells()) {
    if (cell.*axis.first == position) {
      Cell added = MakeEmptyCellLike(cell);
      if (tableAxis == TableAxis::kRows) {
        std::vector<Mark> fields = MakeEmptyFieldsLike(cell);
        if (fields.empty() && position > 0)
          fields = MakeEmptyFieldsLike(table.CellAt(position - 1, cell.column));
        ChangeLastParagraph(added, [&](Paragraph& paragraph) { paragraph.marks = std::move(fields); });
        // This applies at most once, to the first new cell. The cell before it in reading order is
        // then the last one that starts above the new rows.
        if (!cells.empty() && cells.back().row < position) SeparateFields(cells.back(), added);
      }
      for (uint32_t line = 0; line < count; ++line) {
        for (uint32_t offset = 0; offset < cell.*other.span; ++offset) {
          added.*axis.first = position + line;
          added.*other.first = cell.*other.first + offset;
          cells.push_back(added);
        }
      }
    }
    // For a cell in rows 1 to 3, inserting two rows at 1 moves it to row 3, at 2 extends its span
    // to 5, and at 4 changes nothing.
    if (cell.*axis.first >= position) {
      cell.*axis.first += count;
    } else if (cell.*axis.first + cell.*axis.span > position) {
      // Written as a subtraction, so that a large count can't overflow the sum.
      if (count > kMaxSpan - cell.*axis.span) return nullptr;
      cell.*axis.span += count;
    }
    cells.push_back(std::move(cell));
  }
  return MakeTableInReadingOrder(
      tableAxis == TableAxis::kRows ? table.Format() : InsertColumnWidths(table.Format(), position, count),
      std::move(cells));
}

TablePtr DeleteTableRowsOrColumns(const Table& table, TableAxis tableAxis, uint32_t first, uint32_t end) {
  const Axis axis = tableAxis == TableAxis::kRows ? kRowAxis : kColumnAxis;
  // Maps an edge of the old grid to the new one. When 2 up to 4 is deleted, edge 1 stays, 3
  // becomes 2 and 6 becomes 4. A cell from 1 up to 5 then goes from 1 up to 3, and one from 2 up
  // to 4 has no span left.
  const auto getNewPosition = [&](uint32_t edge) { return edge - (std::clamp(edge, first, end) - first); };
  std::vector<Cell> cells;
  for (Cell cell : table.Cells()) {
    const uint32_t start = cell.*axis.first;
    cell.*axis.span = getNewPosition(start + cell.*axis.span) - getNewPosition(start);
    cell.*axis.first = getNewPosition(start);
    if (cell.*axis.span == 0) continue;
    // A cell that starts in a deleted row but reaches below it keeps its remaining rows, without
    // the text. When columns are deleted, such a cell keeps its text.
    if (tableAxis == TableAxis::kRows && start >= first && start < end) ClearCell(cell);
    cells.push_back(std::move(cell));
  }
  if (cells.empty()) return nullptr;
  return MakeTableInReadingOrder(
      tableAxis == TableAxis::kRows ? table.Format() : DeleteColumnWidths(table.Format(), first, end),
      std::move(cells));
}

// If the cells of the row end at 3 and 4, the result is 3. A single cell that isn't merged
// downwards makes it `row` + 1.
uint32_t FindEndOfRowGroup(const Table& table, uint32_t row) {
  uint32_t end = table.Rows();
  for (uint32_t column = 0; column < table.Columns(); ++column)
    end = std::min(end, table.CellAt(row, column).EndRow());
  return end;
}

// The first cell provides the text and the formats, and the last one the right and bottom borders.
// The text of the other cells isn't kept.
TablePtr MergeTableCells(const Table& table, const CellRange& range) {
  Cell merged = table.CellAt(range.row, range.column);
  merged.rows = range.endRow - range.row;
  merged.columns = range.endColumn - range.column;
  if (merged.rows > kMaxSpan || merged.columns > kMaxSpan) return nullptr;
  OverlayFormat(merged.local, table.CellAt(range.endRow - 1, range.endColumn - 1).local,
                TAVCELL_RIGHTBORDER | TAVCELL_BOTTOMBORDER);
  std::vector<Cell> cells = CopyCells(table);
  std::erase_if(cells, [&](const Cell& cell) { return range.Contains(cell); });
  cells.push_back(std::move(merged));
  return MakeTableInReadingOrder(table.Format(), std::move(cells));
}

TablePtr SplitTableCell(const Table& table, size_t index) {
  // This is the cell in the old table. It keeps its full extent while its copy in `cells` shrinks
  // and the vector grows.
  const Cell& merged = table.Cells()[index];
  std::vector<Cell> cells = CopyCells(table);
  Cell part = MakeEmptyCellLike(merged);
  for (part.row = merged.row; part.row < merged.EndRow(); ++part.row) {
    for (part.column = merged.column; part.column < merged.EndColumn(); ++part.column) {
      // Borders between the parts are dropped, and the outer ones are kept. If a cell is split
      // into two columns, the left part loses its right border and the right part its left one.
      uint32_t innerBorders = 0;
      if (part.column != merged.column) innerBorders |= TAVCELL_LEFTBORDER;
      if (part.row != merged.row) innerBorders |= TAVCELL_TOPBORDER;
      if (part.EndColumn() != merged.EndColumn()) innerBorders |= TAVCELL_RIGHTBORDER;
      if (part.EndRow() != merged.EndRow()) innerBorders |= TAVCELL_BOTTOMBORDER;
      if (part.row == merged.row && part.column == merged.column) {
        // The first part stays at its index and keeps the text.
        cells[index].rows = cells[index].columns = 1;
        cells[index].local = MakeCanonical(merged.local, ~innerBorders);
        continue;
      }
      constexpr uint32_t kMembersForAllParts =
          TAVCELL_LEFTBORDER | TAVCELL_TOPBORDER | TAVCELL_RIGHTBORDER | TAVCELL_BOTTOMBORDER | TAVCELL_SHADE;
      part.local = MakeCanonical(merged.local, kMembersForAllParts & ~innerBorders);
      cells.push_back(part);
    }
  }
  return MakeTableInReadingOrder(table.Format(), std::move(cells));
}

// The cells aren't sorted again, so `change` must not move them.
TablePtr ChangeTableCells(const Table& table, const CellRange& range,
                          const std::function<void(Cell&)>& change) {
  std::vector<Cell> cells = CopyCells(table);
  for (Cell& cell : cells)
    if (range.Contains(cell)) change(cell);
  return std::make_shared<const Table>(table.Format(), std::move(cells));
}

TablePtr ChangeTableFormat(const Table& table, const tagTAVTABLE& format) {
  return std::make_shared<const Table>(format, CopyCells(table));
}

TablePtr ClearTableCells(const Table& table, const CellRange& range, bool keepsNamedMarks) {
  return ChangeTableCells(table, range, [&](Cell& cell) { ClearCell(cell, keepsNamedMarks); });
}

}  // namespace document
