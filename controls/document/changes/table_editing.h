// Functions that change the grid, the cells or the format of a table. Tables are immutable, so these
// functions return new ones.
#pragma once

#include <functional>

#include "controls/document/text/table.h"

namespace document {

enum class TableAxis { kRows, kColumns };

// Returns a table in which each cell contains only `emptyParagraph`.
TablePtr MakeTable(uint32_t columns, uint32_t rows, const ParagraphPtr& emptyParagraph);

// Inserts rows or columns before `position`. Merged cells that extend across this position grow. Returns null
// if one of them would become too large to store. New rows get the fields of the row below them, or else of
// the row above them, as empty fields.
TablePtr InsertTableRowsOrColumns(const Table& table, TableAxis tableAxis, uint32_t position, uint32_t count);
// Deletes the rows or columns [first, end). Returns null if nothing would be left. A merged cell that extends
// beyond the deleted rows or columns remains. If its first row is deleted, it loses its text.
TablePtr DeleteTableRowsOrColumns(const Table& table, TableAxis tableAxis, uint32_t first, uint32_t end);
// Returns the end of the range of rows that must be deleted if `row` is deleted. Usually, this range contains
// only `row`. If all cells in `row` also cover the next row, that row has no cells of its own, so the range
// includes it.
uint32_t FindEndOfRowGroup(const Table& table, uint32_t row);

// Merges the cells of a range that doesn't cut through merged cells. Only the text of the first cell is kept.
// Returns null if the merged cell would be too large to store.
TablePtr MergeTableCells(const Table& table, const CellRange& range);
TablePtr SplitTableCell(const Table& table, size_t cellIndex);

// Calls `change` for each cell in the range. `change` must not modify the position or size of the cell.
TablePtr ChangeTableCells(const Table& table, const CellRange& range,
                          const std::function<void(Cell&)>& change);
TablePtr ChangeTableFormat(const Table& table, const tagTAVTABLE& format);
// Removes the text of the cells in the range. In each cell, only the last end mark remains. If
// `keepsNamedMarks` is true, the destinations and bookmarks in the cell are moved there.
TablePtr ClearTableCells(const Table& table, const CellRange& range, bool keepsNamedMarks);

}  // namespace document
