// Commands that insert a table, or change the table that contains the selection.
#pragma once

#include "controls/document/changes/table_editing.h"
#include "controls/document/editor/editor.h"

namespace document {

void InsertTable(Editor& editor, uint32_t columns, uint32_t rows, const tagTAVTABLE& format);
// Inserts rows or columns before the selected ones. If `count` is 0, inserts as many as are selected.
void InsertRowsOrColumns(Editor& editor, TableAxis tableAxis, uint32_t count);
void DeleteRowsOrColumns(Editor& editor, TableAxis tableAxis);
void MergeCells(Editor& editor);
void SplitCell(Editor& editor);

void SetTableFormat(Editor& editor, const tagTAVTABLE& request);
void SetCellFormat(Editor& editor, const tagTAVCELL& request);
// Calls `change` for each selected cell, and passes it the format in which the cell is displayed. `change`
// modifies members of this format, and sets the mask to the members that it has modified.
void ChangeCellFormat(Editor& editor, const std::function<void(tagTAVCELL&)>& change);
void SetHeaderCells(Editor& editor, TableAxis tableAxis, bool isHeader);

}  // namespace document
