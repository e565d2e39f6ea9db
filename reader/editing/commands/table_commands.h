// Commands for the rows, columns and cells of tables.
#pragma once

#include "reader/editing/commands/active_document_lookup.h"

namespace reader {

EXECUTE_PROC(Doc_DoInsertRows);
UPDATE_PROC(Doc_DoInsertRowsUI);
EXECUTE_PROC(Doc_DoInsertColumns);
EXECUTE_PROC(Doc_DoDeleteRows);
EXECUTE_PROC(Doc_DoDeleteColumns);
EXECUTE_PROC(Doc_DoMergeCells);
UPDATE_PROC(Doc_DoMergeCellsUI);
EXECUTE_PROC(Doc_DoSplitCells);

}  // namespace reader
