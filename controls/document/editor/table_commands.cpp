/*
 * Inserts tables and edits the one that contains the selection: its rows, columns, merged cells,
 * formats and header cells. Commands on an existing table go through a SelectedTable, which fails
 * with a message chosen by the command if the selection is outside a table. They derive a new
 * table from the old one and hand it to the editor together with an undo kind. Changes to the
 * structure use ReplaceTable, which swaps the table and places the caret. Formats and header flags
 * use RestyleTable, which exchanges the table block and leaves the selection alone.
 */
#include "controls/document/editor/table_commands.h"

#include "controls/document/editor/strings.enu.h"
#include "controls/document/editor/text_insertion_and_deletion.h"
#include "controls/errors/exceptions_and_error_codes.h"

namespace document {

using controls::Fail;

namespace {

// Maximum number of cells that one command can add.
constexpr uint64_t kMaxNewCells = 1000000;

// The table that contains the selection, and the range of selected cells. If the selection is within a single
// cell, the range consists only of the top left position of that cell.
struct SelectedTable {
  TablePtr table;
  // Where the table itself begins in its record, not where the selection begins.
  Position start;
  CellRange places;

  SelectedTable(Editor& editor, uint32_t errorMessage) {
    const Selection& selection = editor.GetView().GetSelection();
    if (!selection.isInTable) Fail(ZRCTRL_FAILED, errorMessage);
    const TextLocation place = editor.Records().Locate(selection.start);
    table = editor.Records().Text(selection.start.record).blocks[place.block].table;
    start = {selection.start.record, place.blockStart};
    // A caret in a cell at row 1, column 2 that spans two rows still gives rows 1 to 2 and columns
    // 2 to 3, with exclusive ends.
    places = selection.isInCell
                 ? CellRange{place.cell->row, place.cell->column, place.cell->row + 1, place.cell->column + 1}
                 : selection.cells;
  }

  std::pair<uint32_t, uint32_t> Span(TableAxis axis) const {
    return axis == TableAxis::kRows ? std::pair(places.row, places.endRow)
                                    : std::pair(places.column, places.endColumn);
  }
};

uint32_t GetOutsideTableMessage(TableAxis axis) {
  return axis == TableAxis::kRows ? 8 : 10;
}

// Replaces the table, or deletes it if `table` is null. Moves the caret to the first selected cell, or to the
// nearest one that remains.
void ReplaceTable(Editor& editor, UndoKind kind, const SelectedTable& selected, const TablePtr& table) {
  Position caret = selected.start;
  editor.Replace(kind, {.from = caret,
                        .to = {caret.record, caret.offset + selected.table->Length()},
                        .fragment = {table ? MakeFragment({{.table = table}}) : Record::MakeEmpty()}});
  if (table) {
    // The selected row or column may be gone. If rows 3 and 4 of five are deleted, three remain,
    // and min(3, 2) puts the caret in row 2. The cell's start is relative to the table, so it is
    // added to the table's offset.
    caret.offset +=
        table->Cells().GetStart(table->CellIndexAt(std::min(selected.places.row, table->Rows() - 1),
                                                   std::min(selected.places.column, table->Columns() - 1)));
  }
  editor.GetView().Select(caret, caret);
}

void RestyleTable(Editor& editor, UndoKind kind, const SelectedTable& selected, const TablePtr& table) {
  editor.RestyleSelection(kind, ChangeScope::kTable, [&](const Record& record, const Extent&) {
    return ReplaceTableBlock(record, record.blocks.IndexAt(selected.start.offset), table);
  });
}

}  // namespace

void InsertTable(Editor& editor, uint32_t columns, uint32_t rows, const tagTAVTABLE& format) {
  if (columns == 0 || rows == 0) return;
  if (columns > TAVTABLE_MAX_COLUMNS) Fail(ZRCTRL_FAILED, msg::kTooManyColumns);
  // Multiplied in 64 bits, because 2 columns and 2147483648 rows would wrap to 0 in 32 bits and
  // pass the check.
  if (uint64_t{columns} * rows > kMaxNewCells) Fail(ZRCTRL_FAILED, msg::kTableTooLarge);
  DocumentViewModel& view = editor.GetView();
  const TextLocation first = view.Records().Locate(view.GetSelection().start);
  // The start of an existing table is allowed, because the new table can go before it. This is
  // checked before the selection is deleted, so that a refused command leaves the text as it was.
  if (IsInsertingInCell(view) && first.offset != first.blockStart) Fail(ZRCTRL_FAILED, msg::kNoTableInTable);

  DeleteSelection(editor, DeletionKind::kDelete);
  editor.LockSelectedRecords();
  Position at = view.GetSelection().caret;
  // Located again, because the deletion may have changed the record since `first` was determined.
  const TextLocation place = view.Records().Locate(at);
  if (place.table) at.offset = place.blockStart;
  // Only the local format and the style are passed on to the empty cells. Fields and the link
  // style of the typing run stay out of the table.
  const CharAttributes& typed = *GetTypingRun(view).attributes;
  const TablePtr plain = MakeTable(
      columns, rows,
      MakeEmptyParagraphLike(*place.paragraph,
                             {.attributes = InternedValue(CharAttributes{typed.local, typed.style})}));
  const TablePtr table =
      ChangeTableFormat(*plain, ApplyFormatRequest(plain->Format(), format, EmptyFormat<tagTAVTABLE>()));
  editor.Replace(UndoKind::kInsertTable,
                 {.from = at, .to = at, .fragment = {MakeFragment({{.table = table}})}});
  // Counts back from the caret that Replace leaves, which must be directly after the new table.
  // The caret then is at the table's start.
  at.offset = view.GetSelection().caret.offset - table->Length();
  view.Select(at, at);
}

void InsertRowsOrColumns(Editor& editor, TableAxis tableAxis, uint32_t count) {
  const SelectedTable selected(editor, GetOutsideTableMessage(tableAxis));
  const auto [first, end] = selected.Span(tableAxis);
  if (count == 0) count = end - first;
  const bool isRows = tableAxis == TableAxis::kRows;
  const UndoKind kind = isRows ? UndoKind::kInsertRows : UndoKind::kInsertColumns;
  // 64 bits wide, so that neither the sum nor the product below can wrap for a huge `count`.
  const uint64_t columns = selected.table->Columns();
  if (!isRows && columns + count > TAVTABLE_MAX_COLUMNS) {
    // Hosts expect an undo step after this error, even though it changes nothing.
    editor.RestyleSelection(kind, ChangeScope::kTable,
                            [](const Record& record, const Extent&) { return record; });
    Fail(ZRCTRL_FAILED, msg::kTooManyColumns);
  }
  // Counts only the new cells, not those that the table already has. With 10 columns, 100000 rows
  // are accepted and 100001 are refused.
  if (isRows && columns * count > kMaxNewCells) Fail(ZRCTRL_FAILED, msg::kTableTooLarge);
  const TablePtr table = InsertTableRowsOrColumns(*selected.table, tableAxis, first, count);
  if (!table) Fail(ZRCTRL_FAILED, msg::kMergedCellTooLarge);
  ReplaceTable(editor, kind, selected, table);
}

void DeleteRowsOrColumns(Editor& editor, TableAxis tableAxis) {
  const SelectedTable selected(editor, GetOutsideTableMessage(tableAxis));
  auto [first, end] = selected.Span(tableAxis);
  // A single row is extended to the end of its row group, which also applies to a mere caret in a
  // cell. If the group of row 2 ends at 5, rows 2 to 4 are deleted. Several selected rows are
  // deleted exactly as selected.
  if (tableAxis == TableAxis::kRows && end == first + 1) end = FindEndOfRowGroup(*selected.table, first);
  ReplaceTable(editor, tableAxis == TableAxis::kRows ? UndoKind::kDeleteRows : UndoKind::kDeleteColumns,
               selected, DeleteTableRowsOrColumns(*selected.table, tableAxis, first, end));
}

void MergeCells(Editor& editor) {
  // SelectedTable accepts a caret in a cell as a range of one cell, so this case must be refused
  // first.
  if (editor.GetView().GetSelection().isInCell) Fail(ZRCTRL_FAILED, msg::kNoCellsToMerge);
  const SelectedTable selected(editor, msg::kNoCellsToMerge);
  const TablePtr table = MergeTableCells(*selected.table, selected.places);
  if (!table) Fail(ZRCTRL_FAILED, msg::kMergedCellTooLarge);
  ReplaceTable(editor, UndoKind::kMergeCells, selected, table);
}

void SplitCell(Editor& editor) {
  // A copy, because ReplaceTable changes the view's selection before the caret is restored from
  // it.
  const Selection before = editor.GetView().GetSelection();
  if (!before.isInCell) Fail(ZRCTRL_FAILED, msg::kNoCellToSplit);
  const SelectedTable selected(editor, msg::kNoCellToSplit);
  const size_t index = selected.table->CellIndexAt(selected.places.row, selected.places.column);
  const Cell& cell = selected.table->Cells()[index];
  if (cell.rows == 1 && cell.columns == 1) Fail(ZRCTRL_FAILED, msg::kCellNotMerged);
  ReplaceTable(editor, UndoKind::kSplitCells, selected, SplitTableCell(*selected.table, index));
  // ReplaceTable has moved the caret to the start of the cell. This returns it to its former
  // offset, and a selection within the cell collapses to its caret.
  editor.GetView().Select(before.caret, before.caret);
}

void SetTableFormat(Editor& editor, const tagTAVTABLE& request) {
  const SelectedTable selected(editor, 16);
  // Comes after the selection is examined, so that even an empty request fails outside a table.
  if (request.mask == 0) return;
  const tagTAVTABLE format =
      ApplyFormatRequest(selected.table->Format(), request, EmptyFormat<tagTAVTABLE>());
  RestyleTable(editor, UndoKind::kTableFormat, selected, ChangeTableFormat(*selected.table, format));
}

void SetCellFormat(Editor& editor, const tagTAVCELL& request) {
  // Constructed only for its check, so that an empty request reports the same error as any other.
  if (request.mask == 0) return void(SelectedTable(editor, msg::kNoCellsToFormat));
  ChangeCellFormat(editor, [&](tagTAVCELL& format) { format = request; });
}

void ChangeCellFormat(Editor& editor, const std::function<void(tagTAVCELL&)>& change) {
  const SelectedTable selected(editor, msg::kNoCellsToFormat);
  RestyleTable(editor, UndoKind::kCellFormat, selected,
               ChangeTableCells(*selected.table, selected.places, [&](Cell& cell) {
                 // Read from the old table, so a cell that has already been changed doesn't affect
                 // the format that the next one starts with.
                 tagTAVCELL request = selected.table->GetEffectiveFormat(cell);
                 // If `change` doesn't set the mask, all members count as requested.
                 request.mask = kAllMembers;
                 change(request);
                 // Has the same place and span as the cell, but no local format. Its effective
                 // format shows what the cell would look like without settings of its own, and the
                 // request is applied relative to that.
                 const Cell plain{cell.row, cell.column, cell.rows, cell.columns};
                 cell.local =
                     ApplyFormatRequest(cell.local, request, selected.table->GetEffectiveFormat(plain));
               }));
}

// Sets the flag only in the selected cells. The rest of their row or column isn't included
// automatically.
void SetHeaderCells(Editor& editor, TableAxis tableAxis, bool isHeader) {
  const bool isRows = tableAxis == TableAxis::kRows;
  const SelectedTable selected(editor, isRows ? 19 : 18);
  RestyleTable(editor, UndoKind::kTableHeader, selected,
               ChangeTableCells(*selected.table, selected.places, [&](Cell& cell) {
                 (isRows ? cell.isHeaderRow : cell.isHeaderColumn) = isHeader;
               }));
}

}  // namespace document
