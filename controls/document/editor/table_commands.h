// Making a table, and changing the one that holds the selection.
#pragma once

#include "controls/document/changes/table_changes.h"
#include "controls/document/editor/editor.h"

namespace document {

void InsertTable(Editor& editor, uint32_t columns, uint32_t rows, const tagTAVTABLE& format);
// With count 0 as many as are selected.
void InsertRowsOrColumns(Editor& editor, TableAxis tableAxis, uint32_t count);
void DeleteRowsOrColumns(Editor& editor, TableAxis tableAxis);
void MergeCells(Editor& editor);
void SplitCell(Editor& editor);

void SetTableFormat(Editor& editor, const tagTAVTABLE& request);
void SetCellFormat(Editor& editor, const tagTAVCELL& request);
// `change` turns the format that a cell shows into a request.
void ChangeCellFormat(Editor& editor, const std::function<void(tagTAVCELL&)>& change);
void SetHeader(Editor& editor, TableAxis tableAxis, bool on);

}  // namespace document
