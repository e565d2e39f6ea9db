#include "controls/document/editor/table_commands.h"

#include "controls/document/editor/strings.enu.h"
#include "controls/document/editor/typing.h"
#include "controls/errors/errors.h"

namespace document {

using controls::Fail;

namespace {

// That one command adds.
constexpr uint64_t kMostNewCells = 1000000;

// The table that holds the selection, and the places that are selected: for a caret, the first of its cell.
struct SelectedTable {
  TablePtr table;
  Position start;
  CellRange places;

  SelectedTable(Editor& editor, uint32_t refusal) {
    const Selection& selection = editor.GetView().GetSelection();
    if (!selection.isInTable) Fail(ZRCTRL_FAILED, refusal);
    const Place place = editor.Records().Locate(selection.start);
    table = editor.Records().Text(selection.start.record).blocks[place.block].table;
    start = {selection.start.record, place.blockStart};
    places = selection.isInCell
                 ? CellRange{place.cell->row, place.cell->column, place.cell->row + 1, place.cell->column + 1}
                 : selection.cells;
  }

  std::pair<uint32_t, uint32_t> Span(Lines lines) const {
    return lines == Lines::kRows ? std::pair(places.row, places.endRow)
                                 : std::pair(places.column, places.endColumn);
  }
};

uint32_t OutsideText(Lines lines) {
  return lines == Lines::kRows ? 8 : 10;
}

// Null deletes it. The caret goes to the first selected place, or to the nearest that there is.
void ReplaceTable(Editor& editor, UndoKind kind, const SelectedTable& selected, const TablePtr& table) {
  Position caret = selected.start;
  editor.Replace(kind, {.from = caret,
                        .to = {caret.record, caret.offset + selected.table->Length()},
                        .fragment = {table ? FragmentOf({{.table = table}}) : Record::Empty()}});
  if (table) {
    caret.offset +=
        table->Cells().StartOf(table->IndexAt(std::min(selected.places.row, table->Rows() - 1),
                                              std::min(selected.places.column, table->Columns() - 1)));
  }
  editor.GetView().Select(caret, caret);
}

void RestyleTable(Editor& editor, UndoKind kind, const SelectedTable& selected, const TablePtr& table) {
  editor.Restyle(kind, Scope::kTable, [&](const Record& record, const Extent&) {
    return WithTable(record, record.blocks.IndexAt(selected.start.offset), table);
  });
}

}  // namespace

void InsertTable(Editor& editor, uint32_t columns, uint32_t rows, const tagTAVTABLE& format) {
  if (columns == 0 || rows == 0) return;
  if (columns > TAVTABLE_MAX_COLUMNS) Fail(ZRCTRL_FAILED, msg::kTooManyColumns);
  if (uint64_t{columns} * rows > kMostNewCells) Fail(ZRCTRL_FAILED, msg::kTableTooLarge);
  View& view = editor.GetView();
  const Place first = view.Records().Locate(view.GetSelection().start);
  if (InsertsInCell(view) && first.offset != first.blockStart) Fail(ZRCTRL_FAILED, msg::kNoTableInTable);

  DeleteSelection(editor);
  editor.LockSelection();
  Position at = view.GetSelection().caret;
  const Place place = view.Records().Locate(at);
  if (place.table) at.offset = place.blockStart;
  const CharAttributes& typed = *TypingRun(view).attributes;
  const TablePtr plain = NewTable(
      columns, rows,
      EmptyLike(*place.paragraph, {.attributes = Interned(CharAttributes{typed.local, typed.style})}));
  const TablePtr table = WithFormat(*plain, Applied(plain->Format(), format, EmptyFormat<tagTAVTABLE>()));
  editor.Replace(UndoKind::kInsertTable,
                 {.from = at, .to = at, .fragment = {FragmentOf({{.table = table}})}});
  at.offset = view.GetSelection().caret.offset - table->Length();
  view.Select(at, at);
}

void InsertLines(Editor& editor, Lines lines, uint32_t count) {
  const SelectedTable selected(editor, OutsideText(lines));
  const auto [first, end] = selected.Span(lines);
  if (count == 0) count = end - first;
  const bool isRows = lines == Lines::kRows;
  const UndoKind kind = isRows ? UndoKind::kInsertRows : UndoKind::kInsertColumns;
  const uint64_t columns = selected.table->Columns();
  if (!isRows && columns + count > TAVTABLE_MAX_COLUMNS) {
    // Hosts find a step after this refusal, which undoes nothing.
    editor.Restyle(kind, Scope::kTable, [](const Record& record, const Extent&) { return record; });
    Fail(ZRCTRL_FAILED, msg::kTooManyColumns);
  }
  if (isRows && columns * count > kMostNewCells) Fail(ZRCTRL_FAILED, msg::kTableTooLarge);
  const TablePtr table = WithInserted(*selected.table, lines, first, count);
  if (!table) Fail(ZRCTRL_FAILED, msg::kMergedCellTooLarge);
  ReplaceTable(editor, kind, selected, table);
}

void DeleteLines(Editor& editor, Lines lines) {
  const SelectedTable selected(editor, OutsideText(lines));
  auto [first, end] = selected.Span(lines);
  if (lines == Lines::kRows && end == first + 1) end = EndOfBand(*selected.table, first);
  ReplaceTable(editor, lines == Lines::kRows ? UndoKind::kDeleteRows : UndoKind::kDeleteColumns, selected,
               WithDeleted(*selected.table, lines, first, end));
}

void MergeCells(Editor& editor) {
  if (editor.GetView().GetSelection().isInCell) Fail(ZRCTRL_FAILED, msg::kNoCellsToMerge);
  const SelectedTable selected(editor, msg::kNoCellsToMerge);
  const TablePtr table = WithMerged(*selected.table, selected.places);
  if (!table) Fail(ZRCTRL_FAILED, msg::kMergedCellTooLarge);
  ReplaceTable(editor, UndoKind::kMergeCells, selected, table);
}

void SplitCell(Editor& editor) {
  const Selection before = editor.GetView().GetSelection();
  if (!before.isInCell) Fail(ZRCTRL_FAILED, msg::kNoCellToSplit);
  const SelectedTable selected(editor, msg::kNoCellToSplit);
  const size_t index = selected.table->IndexAt(selected.places.row, selected.places.column);
  const Cell& cell = selected.table->Cells()[index];
  if (cell.rows == 1 && cell.columns == 1) Fail(ZRCTRL_FAILED, msg::kCellNotMerged);
  ReplaceTable(editor, UndoKind::kSplitCells, selected, WithSplit(*selected.table, index));
  editor.GetView().Select(before.caret, before.caret);
}

void SetTableFormat(Editor& editor, const tagTAVTABLE& request) {
  const SelectedTable selected(editor, 16);
  if (request.mask == 0) return;
  const tagTAVTABLE format = Applied(selected.table->Format(), request, EmptyFormat<tagTAVTABLE>());
  RestyleTable(editor, UndoKind::kTableFormat, selected, WithFormat(*selected.table, format));
}

void SetCellFormat(Editor& editor, const tagTAVCELL& request) {
  if (request.mask == 0) return void(SelectedTable(editor, msg::kNoCellsToFormat));
  ChangeCellFormat(editor, [&](tagTAVCELL& format) { format = request; });
}

void ChangeCellFormat(Editor& editor, const std::function<void(tagTAVCELL&)>& change) {
  const SelectedTable selected(editor, msg::kNoCellsToFormat);
  RestyleTable(editor, UndoKind::kCellFormat, selected,
               WithCells(*selected.table, selected.places, [&](Cell& cell) {
                 tagTAVCELL request = selected.table->EffectiveFormat(cell);
                 request.mask = kAllMembers;
                 change(request);
                 const Cell plain{cell.row, cell.column, cell.rows, cell.columns};
                 cell.local = Applied(cell.local, request, selected.table->EffectiveFormat(plain));
               }));
}

void SetHeader(Editor& editor, Lines lines, bool on) {
  const bool isRows = lines == Lines::kRows;
  const SelectedTable selected(editor, isRows ? 19 : 18);
  RestyleTable(editor, UndoKind::kTableHeader, selected,
               WithCells(*selected.table, selected.places,
                         [&](Cell& cell) { (isRows ? cell.isHeaderRow : cell.isHeaderColumn) = on; }));
}

}  // namespace document
