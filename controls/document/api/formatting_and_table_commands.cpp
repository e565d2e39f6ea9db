// Exported functions that set the attributes of the selected text and change the selected table.
#include "controls/document/editor/formatting_and_link_commands.h"

#include "controls/document/api/exception_safe_api_wrappers.h"
#include "controls/document/editor/record_serialization.h"
#include "controls/document/editor/table_commands.h"
#include "platform/desk/desktop.h"

using namespace document;

namespace {

// Calls `change` with the editor and the arguments. If several records are selected, this may take a while,
// so the wait cursor is shown.
int32_t Set(ZWND window, Right right, auto change, const auto&... arguments) {
  // The lambda runs inside the wrappers, so whatever `change` throws comes back to the host as an
  // error code.
  return EditDocument(window, right, [&](Editor& editor) {
    const Selection& selection = editor.GetView().GetSelection();
    // The cursor object is created only when needed, but it is declared outside the `if` so that
    // it lasts until `change` has returned or thrown.
    std::optional<desk::WaitCursor> wait;
    // A selection from record 3 to record 5 shows the wait cursor. One that starts and ends in
    // record 3 does not, however long it is.
    if (selection.start.record != selection.end.record) wait.emplace();
    change(editor, arguments...);
  });
}

// Turns the optional pointers of the API into values. Null becomes a value-initialized id, which
// the setters receive as "no id". Functions that dereference their pointer directly need a real
// one instead.
tagTAVID OrNone(const tagTAVID* id) {
  return id ? *id : tagTAVID{};
}

// Null gives an empty span whatever `count` says, so a null pointer with a count of 5 is not read.
// With a real pointer, the caller must supply at least `count` ids.
std::span<const tagTAVID> ToSpan(const tagTAVID* ids, uint32_t count) {
  return {ids, ids ? count : 0};
}

// Brings the loaded copies of the records in line with tags that were already changed in the
// infobase. `first` and `last` are both included. Records that are not loaded are not touched.
void UpdateTags(DocumentWindow& document, uint32_t first, uint32_t last, bool on) {
  DocumentViewModel& view = document.GetView();
  for (const auto& [index, loaded] : view.Records().Loaded()) {
    if (index < first || index > last) continue;
    // The flag is part of the record's text object, so the whole record is taken, changed and
    // handed back to the layout through `SetText`.
    Record record = loaded->layout.Text();
    record.isTagged = on;
    loaded->layout.SetText(std::move(record));
  }
  // Passes the present anchor and caret, so the view learns of the new text while the selection
  // keeps its ends.
  view.OnTextChanged(view.GetSelection().anchor, view.GetSelection().caret);
  document.Repaint();
}

}  // namespace

// A null `style` is passed on as the empty id.
int32_t Document_SetCharStyle(ZWND window, const tagTAVID* style) {
  return Set(window, Right::kText, SetCharStyle, OrNone(style));
}

// `format` must not be null, because it is dereferenced before the wrappers are entered. The same
// holds for the other setters here that pass `*format`.
int32_t Document_SetCharFormat(ZWND window, const tagTAVCHARA* format) {
  return Set(window, Right::kText, SetCharFormat, *format);
}

// Needs the highlighter right rather than the right to change text, so the two can be granted
// separately.
int32_t Document_SetHighlighter(ZWND window, const tagTAVID* highlighter) {
  return Set(window, Right::kHighlighters, SetHighlighter, OrNone(highlighter));
}

int32_t Document_SetHeading(ZWND window) {
  return Set(window, Right::kWrite, MarkSelectionAsHeading);
}

int32_t Document_AddFields(ZWND window, const tagTAVID* fields, uint32_t count) {
  // Null means "remove every field from the selection". A real pointer with a count of 0 takes the
  // other branch and passes an empty list to `AddFieldsToSelection`.
  return fields ? Set(window, Right::kText, AddFieldsToSelection, ToSpan(fields, count))
                : Set(window, Right::kText, RemoveAllFieldsFromSelection);
}

int32_t Document_RemoveFields(ZWND window, const tagTAVID* fields, uint32_t count) {
  // Null gives an empty list here. It does not stand for all fields, as it does in
  // `Document_AddFields`.
  return Set(window, Right::kText, RemoveFieldsFromSelection, ToSpan(fields, count));
}

int32_t Document_SetLink(ZWND window, const tagTAVLINKA* link, const tagTAVID* style) {
  // The link is converted inside the lambda, so an exception from `MakeStorableLink` also becomes
  // an error code. Evaluated as an argument of `Set`, it would be thrown outside the wrappers.
  return Set(window, Right::kText,
             [&](Editor& editor) { SetLink(editor, MakeStorableLink(link, TXR_LINK), OrNone(style)); });
}

int32_t Document_SetDestination(ZWND window, const tagTAVID* destination) {
  // Destinations and bookmarks share `SetMark` and differ in the kind and in the right they need:
  // `kWrite` here, `kBookmarks` for a bookmark.
  return Set(window, Right::kWrite, SetMark, Mark::Kind::kDestination, OrNone(destination));
}

int32_t Document_SetBookmark(ZWND window, const tagTAVID* bookmark) {
  return Set(window, Right::kBookmarks, SetMark, Mark::Kind::kBookmark, OrNone(bookmark));
}

int32_t Document_MoveBookmark(ZWND window, const tagTAVID* bookmark, const tagTAVID* oldBookmark) {
  // Neither id may be null; the new bookmark comes first and the old one second.
  return Set(window, Right::kBookmarks, MoveBookmark, *bookmark, *oldBookmark);
}

int32_t Document_SetParaStyle(ZWND window, const tagTAVID* style) {
  return Set(window, Right::kText, SetParaStyle, OrNone(style));
}

int32_t Document_SetParaFormat(ZWND window, const tagTAVPARA* format) {
  return Set(window, Right::kText, SetParaFormat, *format);
}

int32_t Document_ChangeParaFormat(ZWND window, void (*change)(void* user, tagTAVPARA* format), void* user) {
  // The host's callback is wrapped in a lambda that is passed as an argument of
  // `ChangeParaFormat`, not as the command itself. `user` is handed back to the callback
  // untouched.
  return Set(window, Right::kText, ChangeParaFormat, [&](tagTAVPARA& format) { change(user, &format); });
}

int32_t Document_SetNote(ZWND window, const tagTAVLINKA* note) {
  return Set(window, Right::kNotes,
             [&](Editor& editor) { SetNote(editor, MakeStorableLink(note, TXR_NOTE)); });
}

int32_t Document_SetLevel(ZWND window, const tagTAVID* level) {
  return Set(window, Right::kWrite, SetLevel, OrNone(level));
}

int32_t Document_AddGroups(ZWND window, const tagTAVID* groups, uint32_t count) {
  return Set(window, Right::kText, AddSelectionToGroups, ToSpan(groups, count));
}

int32_t Document_RemoveGroups(ZWND window, const tagTAVID* groups, uint32_t count) {
  return Set(window, Right::kText, RemoveSelectionFromGroups, ToSpan(groups, count));
}

// Tags are set through the page and not through the editor, so this uses `UpdateView`, and no edit
// right is asked for.
int32_t Document_SetTagRecord(ZWND window, int32_t on) {
  return UpdateView(window, [&](DocumentWindow& document) {
    tagTAVPAGE* const page = GetRequiredPage(document);
    // An empty page has no record to tag. The command then succeeds without doing anything.
    if (document.GetView().Records().IsEmptyPage()) return;
    const Selection& selection = document.GetView().GetSelection();
    const uint32_t first = selection.start.record,
                   last = GetLastSelectedRecord(document.GetView().Records(), selection);
    // `last` is included, hence the + 1: records 4 to 6 give a count of 3. The infobase is changed
    // first, so that if this fails, the loaded records keep their old flags.
    controls::Check(Tav_TagRecord(page, on, first, last - first + 1));
    UpdateTags(document, first, last, on);
  });
}

int32_t Document_ClearAllTagRecords(ZWND window) {
  return UpdateView(window, [](DocumentWindow& document) {
    tagTAVPAGE* const page = GetRequiredPage(document);
    // Kept so that the page can be restored after it has been narrowed to the tagged records
    // below.
    const std::string description = GetPageDescription(page);
    // With only tagged records on the page, the call below can start at record 0 and run to the
    // end without visiting the untagged ones.
    controls::Check(Tav_ChangePageA(page, "[include:[tagged]]"));
    // The record numbers of the page have changed, so records loaded earlier may no longer match
    // it.
    document.GetInfobaseConnection().MarkRecordsOutdated();
    const int32_t untagged = Tav_TagRecord(page, 0, 0, DOCUMENT_END);
    // The count passed above asks for more records than the page has, so running out of data is
    // the expected outcome. Other results are turned into a code here but not raised yet, because
    // the page must be restored first.
    const int32_t code = untagged == TAV_END_OF_DATA ? ZRCTRL_OK : controls::Ctl_SetManagerError(untagged);
    controls::Check(Tav_ChangePageA(page, description.c_str()));
    // Raised only now, when the page shows its former records again. If restoring the page fails,
    // that error is reported instead.
    controls::CheckLibraryCode(code);
    UpdateTags(document, 0, DOCUMENT_END, false);
  });
}

int32_t Document_InsertTable(ZWND window, uint32_t columns, uint32_t rows) {
  // Uses the same command as the formatted variant, with an empty format in place of the caller's.
  return Set(window, Right::kText, InsertTable, columns, rows, EmptyFormat<tagTAVTABLE>());
}

int32_t Document_InsertFormattedTable(ZWND window, uint32_t columns, uint32_t rows,
                                      const tagTAVTABLE* format) {
  return Set(window, Right::kText, InsertTable, columns, rows, *format);
}

int32_t Document_InsertCols(ZWND window, uint32_t count) {
  // Rows and columns share one command, and the axis tells them apart. The same goes for deleting
  // and for header cells.
  return Set(window, Right::kText, InsertRowsOrColumns, TableAxis::kColumns, count);
}

int32_t Document_InsertRows(ZWND window, uint32_t count) {
  return Set(window, Right::kText, InsertRowsOrColumns, TableAxis::kRows, count);
}

int32_t Document_DeleteCols(ZWND window) {
  return Set(window, Right::kText, DeleteRowsOrColumns, TableAxis::kColumns);
}

int32_t Document_DeleteRows(ZWND window) {
  return Set(window, Right::kText, DeleteRowsOrColumns, TableAxis::kRows);
}

int32_t Document_MergeCells(ZWND window) {
  return Set(window, Right::kText, MergeCells);
}

int32_t Document_SplitCells(ZWND window) {
  return Set(window, Right::kText, SplitCell);
}

int32_t Document_SetTableFormat(ZWND window, const tagTAVTABLE* format) {
  return Set(window, Right::kText, SetTableFormat, *format);
}

int32_t Document_SetCellFormat(ZWND window, const tagTAVCELL* format) {
  return Set(window, Right::kText, SetCellFormat, *format);
}

int32_t Document_ChangeCellFormat(ZWND window, void (*change)(void* user, tagTAVCELL* format), void* user) {
  // Adapts the host's callback in the same way as `Document_ChangeParaFormat`.
  return Set(window, Right::kText, ChangeCellFormat, [&](tagTAVCELL& format) { change(user, &format); });
}

int32_t Document_SetHeaderCol(ZWND window, int32_t on) {
  // Any nonzero `on` turns the header on, so 1 and -1 do the same.
  return Set(window, Right::kText, SetHeaderCells, TableAxis::kColumns, on != 0);
}

int32_t Document_SetHeaderRow(ZWND window, int32_t on) {
  return Set(window, Right::kText, SetHeaderCells, TableAxis::kRows, on != 0);
}
