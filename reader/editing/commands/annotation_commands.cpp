/*
 * Runs the annotation commands and decides when their menu items are enabled. Each command first
 * asks for the active view with a set of requirements; if no view meets them, it returns success
 * without doing anything. Commands with a dialog then let the user choose, and only afterwards
 * change the document window. Changes to fields go through EditDocument, while bookmarks,
 * highlighters chosen in the dialog and added groups are announced with OnTextAnnotated. Both
 * group commands share ChangeGroups, which also stores the record.
 */
#include "reader/editing/commands/annotation_commands.h"

#include "controls/document_editing_api.h"
#include "platform/desk/desktop.h"
#include "reader/editing/commands/commands.enu.h"
#include "reader/editing/commands/link_editing.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.h"
#include "reader/shell/main_window_api.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

// Neither set names kNeedsWriteable, because a note can also be opened just to read it, and
// highlighters depend on a right of their own. Notes are limited to the main document by
// kNeedsNoPopup, but highlighters also work in an open popup.
constexpr uint32_t kNoteNeeds = kNeedsDocumentFocus | kNeedsNoPopup;
constexpr uint32_t kHighlighterNeeds = kNeedsDocumentFocus | kNeedsHighlighterRight;

// Returns the note at the caret, or a new, empty note if there is none. Returns null if the note can't be
// read.
LinkCopy GetNoteAtCaret(ZWND document) {
  // The size is in bytes, and 0 means that there is no note at the caret.
  const uint32_t size = Document_GetNoteSize(document);
  if (size == 0) return MakePopupLink();
  // The note can be longer than one tagTAVLINKA, so the buffer is a whole number of these
  // structures, which also aligns it correctly. The division rounds down and the added element
  // makes up for it. If the structure had 100 bytes, a note of 250 bytes would get 250 / 100 + 1 =
  // 3 elements, or 300 bytes. The buffer is destroyed on return, so the caller gets the result of
  // TavView_CopyLink and not a pointer into it.
  std::vector<tagTAVLINKA> buffer(size / sizeof(tagTAVLINKA) + 1);
  return ControlSucceeded(Document_GetNote(document, buffer.data(), size)) ? TavView_CopyLink(buffer[0])
                                                                           : nullptr;
}

tagTAVID GetBookmarkAtCaret(ZWND document) {
  // The ID starts as all zeros and the result of the call is ignored. So two calls without a
  // bookmark at the caret can still be compared, as Doc_DoBookmark does.
  tagTAVID bookmark{};
  Document_GetBookmark(document, &bookmark);
  return bookmark;
}

// Takes three steps, each only if the one before succeeded: update the index, display all records,
// and move to the bookmark. The filter has to go before the move, because it could hide the record
// with the bookmark. If any step fails, the current error text becomes part of the message.
bool GoToBookmark(tagTAVVIEW* view, const tagTAVID& bookmark) {
  if (TavView_UpdateIndex(view) == 0 && TavView_ViewRecords(view->window, kViewAllRecords) &&
      ControlSucceeded(Document_FirstBookmark(view->document, &bookmark)))
    return true;
  return uikit::Brevio_Fail(msg::kCannotShowBookmark, {std::string(uikit::Brevio_GetError())});
}

// Shared by the commands that add and remove groups. Both dialogs must have the signature of
// GroupDialog, and both change functions that of Document_AddGroups. Canceling the dialog counts
// as success.
bool ChangeGroups(decltype(&GroupDialog) dialog, decltype(&Document_AddGroups) change) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsEditingRecords);
  if (!view) return true;
  const ZWND document = view->activeDocument;
  const std::optional<GroupChoice> choice =
      dialog(Frame_GetWindow(), view->infobase.get(), GetInfobaseFont(*view), document);
  if (!choice) return true;
  // Created after the dialog has closed, so that the wait cursor doesn't appear while the user is
  // still choosing.
  const desk::WaitCursor waiting;
  // Flushes only if the change succeeded, so the first error is the one that is returned. The
  // flush is part of the callback, so for tagged records it happens while
  // RunWithTaggedRecordsSelected is still running.
  const auto work = [&] {
    const int32_t result = change(document, &choice->group, 1);
    return result != ZRCTRL_OK ? result : Document_Flush(document);
  };
  // The user's choice in the dialog decides the scope: either the current selection as it is, or
  // the tagged records, which are selected for the duration of the work.
  return choice->selectionOnly ? ControlSucceeded(work())
                               : RunWithTaggedRecordsSelected(document, work) == ZRCTRL_OK;
}

// Removes these fields from the text around the caret. Each field is removed from the entire passage that it
// marks.
int32_t RemoveFieldsAtCaret(ZWND document, const std::vector<tagTAVID>& fields) {
  // Keeps the first error. If the fields are A, B and C and removing B fails, A is already
  // removed, C is skipped and the error for B is returned. A field that can't be selected is
  // passed over without an error. The loop has no early return, so the joined commands are also
  // closed after a failure.
  int32_t result = ZRCTRL_OK;
  Document_JoinCommands(document, true);
  for (const tagTAVID& field : fields) {
    // Document_SelectField replaces the caret with a selection. Restoring the caret at the end of
    // each pass lets the next field be looked up from the original position, and not from the
    // passage of the previous field.
    const CaretRestorer caret(document);
    if (result == ZRCTRL_OK && Document_SelectField(document, &field))
      result = Document_RemoveFields(document, &field, 1);
  }
  Document_JoinCommands(document, false);
  return result;
}

}  // namespace

EXECUTE_PROC(Doc_DoNote) {
  const tagTAVVIEW* view = TavView_GetActive(kNoteNeeds);
  if (!view) return 1;
  // Collapse the selection before reading the note, so that the lookup refers to a single position
  // in the text.
  CollapseSelectionToCaret(view->document);
  const LinkCopy note = GetNoteAtCaret(view->document);
  // A null note means that reading failed, so the command fails. A missing note isn't null here:
  // GetNoteAtCaret returns an empty one, which the editor opens as a new note.
  return note && OpenPopupEditor(*view, *note, nullptr);
}

// Users who can't write popups can still open a note that already exists. Without a note, the
// command is enabled only for those who can write one.
UPDATE_PROC(Doc_DoNoteUI) {
  const tagTAVVIEW* view = TavView_GetActive(kNoteNeeds);
  return view && (CanWritePopups(*view) || Document_GetNoteSize(view->document) != 0);
}

EXECUTE_PROC(Doc_DoRemoveNote) {
  // A null note removes the existing one. No dialog is needed, so the call can go straight through
  // RunOnActiveDocument.
  return RunOnActiveDocument(kNoteNeeds | kNeedsNoteRight, Document_SetNote, nullptr);
}

// Unlike in Doc_DoNoteUI, both conditions have to hold: the user can write popups, and there is a
// note to remove.
UPDATE_PROC(Doc_DoRemoveNoteUI) {
  const tagTAVVIEW* view = TavView_GetActive(kNoteNeeds);
  return view && CanWritePopups(*view) && Document_GetNoteSize(view->document) != 0;
}

EXECUTE_PROC(Doc_DoBookmark) {
  // Uses the update procedure as its precondition and passes null for the menu item.
  // Doc_DoBookmarkUI must therefore never access its `ui` parameter.
  if (!Doc_DoBookmarkUI(command, control, nullptr)) return 1;
  TavView_ConfirmEditing(TavView_GetHwnd());
  // The view is fetched here, after editing has been confirmed, and once more after the dialog,
  // instead of keeping a pointer across these calls. Each time it can be null.
  tagTAVVIEW* view = TavView_GetActive();
  if (!view) return 1;
  const tagTAVID before = GetBookmarkAtCaret(view->document);
  const std::optional<tagTAVID> target =
      BookmarkDialog(Frame_GetWindow(), view->infobase.get(), GetInfobaseFont(*view), view->document);
  view = TavView_GetActive();
  if (!view) return 1;
  // The dialog itself can change bookmarks, whether or not the user then goes to one. Comparing
  // the bookmark at the caret before and after shows whether this text was annotated.
  if (GetBookmarkAtCaret(view->document) != before) OnTextAnnotated(view->document);
  return !target || GoToBookmark(view, *target);
}

// While a popup is open, activeDocument is the popup's window and differs from the main document,
// so the command is disabled there.
UPDATE_PROC(Doc_DoBookmarkUI) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsDocumentFocus);
  return view && view->activeDocument == view->document;
}

// The highlighter that is already applied is passed to the dialog along with the variable for the
// choice. It stays all zeros if the document window doesn't fill it in.
std::optional<tagTAVID> AskForHighlighter(const tagTAVVIEW& view) {
  tagTAVID applied{}, chosen{};
  Document_GetHighlighter(view.activeDocument, &applied);
  return HighlighterDialog(Frame_GetWindow(), view.infobase.get(), GetInfobaseFont(view), &chosen, &applied,
                           TavView_GetUnits(view.window))
             ? std::optional(chosen)
             : std::nullopt;
}

EXECUTE_PROC(Doc_DoHighlighter) {
  const tagTAVVIEW* view = TavView_GetActive(kHighlighterNeeds);
  if (!view) return 1;
  const ZWND document = view->activeDocument;
  const std::optional<tagTAVID> chosen = AskForHighlighter(*view);
  if (!chosen) return 1;
  // Called only after the user has confirmed the dialog. EditDocument isn't used here, because its
  // call to OnTextEdited would direct the letters typed next into the text instead of the query
  // box.
  OnTextAnnotated(document);
  const desk::WaitCursor waiting;
  return ControlSucceeded(Document_SetHighlighter(document, &*chosen));
}

UPDATE_PROC(Doc_DoHighlighterUI) {
  const tagTAVVIEW* view = TavView_GetActive(kHighlighterNeeds);
  return view && view->editing != EditingState::kNever;
}

EXECUTE_PROC(Doc_DoRemoveHighlighter) {
  // A null ID removes the highlighter, using the same function that applies one.
  return RunOnActiveDocument(kHighlighterNeeds, Document_SetHighlighter, nullptr);
}

UPDATE_PROC(Doc_DoRemoveHighlighterUI) {
  const tagTAVVIEW* view = TavView_GetActive(kHighlighterNeeds);
  // Only the return value of Document_GetHighlighter matters here. The ID is never read, so it
  // needs no initial value.
  tagTAVID highlighter;
  return view && view->editing != EditingState::kNever && IsSelectionOK(view) &&
         Document_GetHighlighter(view->activeDocument, &highlighter) != 0;
}

EXECUTE_PROC(Doc_DoField) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsEditing);
  if (!view) return 1;
  const ZWND document = view->activeDocument;
  // The first call gives the number of fields and the second fills the array, so nothing may move
  // the caret between them. With no fields, the vector is empty and the size passed is 0.
  std::vector<tagTAVID> applied(Document_GetCaretFieldCount(document));
  Document_GetCaretFields(document, applied.data(), static_cast<uint32_t>(applied.size()));
  tagTAVID chosen{};
  if (!FieldDialog(Frame_GetWindow(), view->infobase.get(), GetInfobaseFont(*view), &chosen, applied,
                   TavView_GetUnits(view->window)))
    return 1;
  const desk::WaitCursor waiting;
  return EditDocument(document, Document_AddFields, &chosen, 1);
}

EXECUTE_PROC(Doc_DoRemoveField) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsEditing);
  if (!view) return 1;
  const ZWND document = view->activeDocument;
  const std::vector<tagTAVID> fields =
      RemoveFieldDialog(Frame_GetWindow(), view->infobase.get(), GetInfobaseFont(*view), document);
  if (fields.empty()) return 1;
  // With a selection, the fields are removed from just the selected text. Without one,
  // RemoveFieldsAtCaret removes each field from its whole passage. EditDocument can run both,
  // because both take the document window first and return a control result.
  return Document_IsSelection(document) ? EditDocument(document, Document_RemoveFields, fields.data(),
                                                       static_cast<uint32_t>(fields.size()))
                                        : EditDocument(document, RemoveFieldsAtCaret, fields);
}

// Mirrors the two cases of Doc_DoRemoveField: a usable selection, or a caret inside at least one
// field.
UPDATE_PROC(Doc_DoRemoveFieldUI) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsEditing);
  return view && (IsSelectionOK(view) || Document_GetCaretFieldCount(view->activeDocument) != 0);
}

EXECUTE_PROC(Doc_DoGroup) {
  // The lambda captures nothing, so it converts to the plain function pointer that ChangeGroups
  // expects. It adds the OnTextAnnotated call, which then happens only after the user has
  // confirmed the dialog.
  return ChangeGroups(GroupDialog, [](ZWND document, const tagTAVID* groups, uint32_t count) {
    OnTextAnnotated(document);
    return Document_AddGroups(document, groups, count);
  });
}

EXECUTE_PROC(Doc_DoRemoveGroup) {
  return ChangeGroups(UngroupDialog, Document_RemoveGroups);
}

// One of three conditions is enough: the level is reported as mixed, there are tagged records that
// the command could act on, or the caret is in a record that belongs to a group.
UPDATE_PROC(Doc_DoRemoveGroupUI) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsEditingRecords);
  return view &&
         (Document_GetLevel(view->document, nullptr) == DOCUMENT_MIXED ||
          GetCount(view->documentPage).tagged != 0 || Document_GetCaretGroupCount(view->document) != 0);
}

}  // namespace reader
