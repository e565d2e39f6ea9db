#include "controls/document/view/selection.h"

#include <limits>

namespace document {
namespace {

void SelectCells(Selection& selection, const Place& first, const Place& last) {
  const Table& table = *first.table;
  const CellRange range = table.Enclosing(*first.cell, *last.cell);
  // The last one in reading order begins in the lowest row in which any of them begins.
  size_t lastCell = 0;
  for (uint32_t column = range.column; column < range.endColumn; ++column)
    lastCell = std::max(lastCell, table.IndexAt(range.endRow - 1, column));
  selection.kind = Selection::Kind::kCells;
  selection.cells = range;
  selection.start.offset = first.blockStart + table.Cells().StartOf(table.IndexAt(range.row, range.column));
  selection.end.offset = first.blockStart + table.Cells().EndOf(lastCell);
}

}  // namespace

Selection Selection::Between(LoadedRecords& records, Position anchor, Position caret) {
  Selection selection{anchor, caret, std::min(anchor, caret), std::max(anchor, caret)};
  const Place first = records.Locate(selection.start), last = records.Locate(selection.end);
  const bool isInRecord = anchor.record == caret.record;
  selection.isInTable = isInRecord && first.table && first.block == last.block;
  selection.isInCell = selection.isInTable && first.cell == last.cell;
  selection.isInParagraph = isInRecord && first.paragraphStart == last.paragraphStart;
  if (!selection.isInTable) {
    if (first.table) selection.start.offset = first.blockStart;
    if (last.table) selection.end.offset = last.TableEnd();
  } else if (!selection.isInCell) {
    SelectCells(selection, first, last);
  }
  if (isInRecord && first.offset + 1 == last.offset && first.Character() == kObject)
    selection.kind = Kind::kObject;
  return selection;
}

SelectedPart Selection::PartOf(uint32_t record) const {
  if (record < start.record || record > end.record) return {};
  return {record == start.record ? start.offset : 0,
          record == end.record ? end.offset : std::numeric_limits<uint32_t>::max(),
          kind == Kind::kCells ? std::optional(cells) : std::nullopt};
}

}  // namespace document
