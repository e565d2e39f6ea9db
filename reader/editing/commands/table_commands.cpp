/*
 * Passes each table command to the matching function of the document control through
 * `RunOnActiveDocument`; the test for a table selection is made in the update procedures.
 */
#include "reader/editing/commands/table_commands.h"

#include "controls/document_editing_api.h"

namespace reader {
namespace {

// Passed as the number of rows or columns to insert, so that the control derives it from the
// selection.
constexpr uint32_t kAsManyAsSelected = 0;

// Returns null if the selection isn't in a table, or if the text can't be changed.
ZWND FindDocumentWithTableSelection() {
  const ZWND document = FindActiveDocument(kNeedsEditing);
  return document && Document_IsSelWithinTable(document) ? document : nullptr;
}

}  // namespace

EXECUTE_PROC(Doc_DoInsertRows) {
  return RunOnActiveDocument(kNeedsEditing, Document_InsertRows, kAsManyAsSelected);
}
UPDATE_PROC(Doc_DoInsertRowsUI) {
  return FindDocumentWithTableSelection() != nullptr;
}

EXECUTE_PROC(Doc_DoInsertColumns) {
  return RunOnActiveDocument(kNeedsEditing, Document_InsertCols, kAsManyAsSelected);
}

EXECUTE_PROC(Doc_DoDeleteRows) {
  return RunOnActiveDocument(kNeedsEditing, Document_DeleteRows);
}

EXECUTE_PROC(Doc_DoDeleteColumns) {
  return RunOnActiveDocument(kNeedsEditing, Document_DeleteCols);
}

EXECUTE_PROC(Doc_DoMergeCells) {
  return RunOnActiveDocument(kNeedsEditing, Document_MergeCells);
}
// Being inside a table isn't enough here: without a selection there are no cells to merge, so the
// result is false.
UPDATE_PROC(Doc_DoMergeCellsUI) {
  const ZWND document = FindDocumentWithTableSelection();
  return document && Document_IsSelection(document);
}

EXECUTE_PROC(Doc_DoSplitCells) {
  return RunOnActiveDocument(kNeedsEditing, Document_SplitCells);
}

}  // namespace reader
