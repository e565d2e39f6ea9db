#include "reader/editing/commands/table_commands.h"

#include "controls/document_editing.h"

namespace reader {
namespace {

constexpr uint32_t kAsManyAsSelected = 0;

// Null unless the selection lies in one that can be changed.
ZWND DocumentInTable() {
  const ZWND document = ActiveDocument(kNeedsEditing);
  return document && Document_IsSelWithinTable(document) ? document : nullptr;
}

}  // namespace

EXECUTE_PROC(Doc_DoInsertRows) {
  return OnDocument(kNeedsEditing, Document_InsertRows, kAsManyAsSelected);
}
UPDATE_PROC(Doc_DoInsertRowsUI) {
  return DocumentInTable() != nullptr;
}

EXECUTE_PROC(Doc_DoInsertColumns) {
  return OnDocument(kNeedsEditing, Document_InsertCols, kAsManyAsSelected);
}

EXECUTE_PROC(Doc_DoDeleteRows) {
  return OnDocument(kNeedsEditing, Document_DeleteRows);
}

EXECUTE_PROC(Doc_DoDeleteColumns) {
  return OnDocument(kNeedsEditing, Document_DeleteCols);
}

EXECUTE_PROC(Doc_DoMergeCells) {
  return OnDocument(kNeedsEditing, Document_MergeCells);
}
UPDATE_PROC(Doc_DoMergeCellsUI) {
  const ZWND document = DocumentInTable();
  return document && Document_IsSelection(document);
}

EXECUTE_PROC(Doc_DoSplitCells) {
  return OnDocument(kNeedsEditing, Document_SplitCells);
}

}  // namespace reader
