#include "controls/document/view/selection.h"

#include <limits>

namespace document {
namespace {

void SelectCells(Selection& selection, const Place& first, const Place& last) {
  const Table& table = *first.table;
  const CellRange range = table.Enclosing(*first.cell, *last.cell);
  // The last one in reading order begins in the lowest row in which any of them begins.
  size_t last_cell = 0;
  for (uint32_t column = range.column; column < range.end_column; ++column)
    last_cell = std::max(last_cell, table.IndexAt(range.end_row - 1, column));
  selection.kind = Selection::Kind::kCells;
  selection.cells = range;
  selection.start.offset = first.block_start + table.Cells().StartOf(table.IndexAt(range.row, range.column));
  selection.end.offset = first.block_start + table.Cells().EndOf(last_cell);
}

}  // namespace

Selection Selection::Between(LoadedRecords& records, Position anchor, Position caret) {
  Selection selection{anchor, caret, std::min(anchor, caret), std::max(anchor, caret)};
  const Place first = records.Locate(selection.start), last = records.Locate(selection.end);
  const bool is_in_record = anchor.record == caret.record;
  selection.is_in_table = is_in_record && first.table && first.block == last.block;
  selection.is_in_cell = selection.is_in_table && first.cell == last.cell;
  selection.is_in_paragraph = is_in_record && first.paragraph_start == last.paragraph_start;
  if (!selection.is_in_table) {
    if (first.table) selection.start.offset = first.block_start;
    if (last.table) selection.end.offset = last.TableEnd();
  } else if (!selection.is_in_cell) {
    SelectCells(selection, first, last);
  }
  if (is_in_record && first.offset + 1 == last.offset && first.Character() == kObject)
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
