/*
 * Turns an anchor and a caret into the range that is really selected. `Between` orders the two
 * positions and then widens `start` and `end` to whole cells or tables, while `anchor` and `caret`
 * keep their original values. `GetSelectedPart` then cuts the range into the piece that belongs to
 * one record.
 */
#include "controls/document/view/selection.h"

#include <limits>

namespace document {
namespace {

void SelectCells(Selection& selection, const TextLocation& first, const TextLocation& last) {
  const Table& table = *first.table;
  const CellRange range = table.GetEnclosingRange(*first.cell, *last.cell);
  // Find the last selected cell in reading order. If there are merged cells, it isn't necessarily the one in
  // the bottom right corner.
  size_t lastCell = 0;
  for (uint32_t column = range.column; column < range.endColumn; ++column)
    lastCell = std::max(lastCell, table.CellIndexAt(range.endRow - 1, column));
  selection.kind = Selection::Kind::kCells;
  selection.cells = range;
  selection.start.offset =
      first.blockStart + table.Cells().GetStart(table.CellIndexAt(range.row, range.column));
  // The offsets alone don't describe the selection. In a table with 3 columns, selecting the first
  // two columns of two rows also encloses the third cell of the first row, so users of the offsets
  // must check `cells` too.
  selection.end.offset = first.blockStart + table.Cells().GetEnd(lastCell);
}

}  // namespace

Selection Selection::Between(LoadedRecords& records, Position anchor, Position caret) {
  Selection selection{anchor, caret, std::min(anchor, caret), std::max(anchor, caret)};
  const TextLocation first = records.Locate(selection.start), last = records.Locate(selection.end);
  const bool isInOneRecord = anchor.record == caret.record;
  selection.isInTable = isInOneRecord && first.table && first.block == last.block;
  selection.isInCell = selection.isInTable && first.cell == last.cell;
  selection.isInParagraph = isInOneRecord && first.paragraphStart == last.paragraphStart;
  if (!selection.isInTable) {
    if (first.table) selection.start.offset = first.blockStart;
    if (last.table) selection.end.offset = last.TableEnd();
  } else if (!selection.isInCell) {
    SelectCells(selection, first, last);
  }
  // Uses the locations from before the widening.
  if (isInOneRecord && first.offset + 1 == last.offset && first.Character() == kObject)
    selection.kind = Kind::kObject;
  return selection;
}

SelectedPart Selection::GetSelectedPart(uint32_t recordIndex) const {
  if (recordIndex < start.record || recordIndex > end.record) return {};
  // The maximum stands for the rest of the record, because the selection continues in the next
  // one.
  return {recordIndex == start.record ? start.offset : 0,
          recordIndex == end.record ? end.offset : std::numeric_limits<uint32_t>::max(),
          kind == Kind::kCells ? std::optional(cells) : std::nullopt};
}

}  // namespace document
