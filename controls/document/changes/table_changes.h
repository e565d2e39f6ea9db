// Changes of a table's grid. They work on the cells as rectangles.
#pragma once

#include <functional>

#include "controls/document/text/table.h"

namespace document {

enum class TableAxis { kRows, kColumns };

// Empty cells, each of this one paragraph.
TablePtr MakeTable(uint32_t columns, uint32_t rows, const ParagraphPtr& emptyParagraph);

// Before the line `at`. A merged cell that they cross grows; null when one would span more than can be
// stored.
TablePtr InsertIntoTable(const Table& table, TableAxis tableAxis, uint32_t position, uint32_t count);
// From `first` up to `end`; null when none is left. A cell whose first row goes loses its text.
TablePtr DeleteFromTable(const Table& table, TableAxis tableAxis, uint32_t first, uint32_t end);
// Behind the last row that goes when this one is deleted alone: more than one when all its cells reach down.
uint32_t FindEndOfRowGroup(const Table& table, uint32_t row);

// No merged cell crosses the range. Null when it spans more than can be stored.
TablePtr MergeTableCells(const Table& table, const CellRange& range);
TablePtr SplitTableCell(const Table& table, size_t cellIndex);

// Every cell of the range passed through `change`, which must leave its place alone.
TablePtr ChangeTableCells(const Table& table, const CellRange& range,
                          const std::function<void(Cell&)>& change);
TablePtr ChangeTableFormat(const Table& table, const tagTAVTABLE& format);
// Only their end marks stay.
TablePtr ClearTableCells(const Table& table, const CellRange& range);

}  // namespace document
