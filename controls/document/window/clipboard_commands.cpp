// Clipboard commands of the document window.
#include "controls/document/editor/strings.enu.h"
#include "platform/desk/clipboard.h"

#include "controls/document/clipboard/copying_and_pasting.h"
#include "controls/document/editor/insertion_point.h"
#include "controls/document/editor/text_insertion_and_deletion.h"
#include "controls/document/window/document_window.h"
#include "controls/document/window/moved_text_recovery.h"
#include "platform/desk/desktop.h"

namespace document {

using namespace desk;
using controls::Fail;

namespace {

uint32_t PrivateFormat() {
  return Clip_RegisterFormat(kDocumentClipboardFormat);
}

// The text that this program last copied or cut, and the handle of its infobase. The ID and path of the
// infobase wouldn't be sufficient, because the file may have been replaced with a copy that has the same ID.
struct LastCopy {
  size_t hash = 0;                        // of the formatted text
  size_t plainHash = 0;                   // of the plain text
  std::weak_ptr<tagTAV* const> infobase;  // see `InfobaseConnection::GetTrackedInfobase`
  std::shared_ptr<CutText> cutText;       // null if the text was copied
  std::shared_ptr<const Cut> origin;      // where the text was cut
  // The undo step of the cut, and the caret's record right after the cut. Only set if the window hides
  // records. In that case, a save removes the step from the list of undo steps.
  std::optional<UndoSteps::Step> cut;
  std::optional<Record> recordAtCut;
  uint64_t searchCount = 0;  // number of searches in the window before the cut
};

LastCopy& GetLastCopy() {
  static auto* const last = new LastCopy;
  return *last;
}

bool WasCopiedFrom(tagTAV* infobase, const std::string& formattedText) {
  const std::shared_ptr<tagTAV* const> source = GetLastCopy().infobase.lock();
  return source && *source == infobase && GetLastCopy().hash == std::hash<std::string>()(formattedText);
}

// Returns the undo step of the last cut if the caret is still where the text was, even after a save.
std::optional<UndoSteps::Step> FindCutAtCaret(Editor& editor, const LastCopy& copy) {
  std::optional<UndoSteps::Step> cut = FindDeletionAtCaret(editor);
  const Selection& selection = editor.GetView().GetSelection();
  if (cut || !copy.cut || !selection.IsEmpty() || editor.GetRecordWriter().ShowsAllRecords() ||
      editor.Records().ExternalChangeCount(LoadedRecords::kSearch) != copy.searchCount)
    return cut;
  const bool isUnchanged = HasSameText(editor.Records().Text(selection.caret.record), *copy.recordAtCut);
  return isUnchanged && selection.caret.offset == copy.cut->replacement->from.offset ? copy.cut
                                                                                     : std::nullopt;
}

// If the window hides records and has cut several of them at the caret, inserts each of them where it was and
// returns true. Only the undo step of the cut knows these positions.
bool PasteBackToHiddenPlaces(Editor& editor, const LastCopy& copy) {
  const std::optional<UndoSteps::Step> cut = FindCutAtCaret(editor, copy);
  if (!cut || cut->cutText != copy.cutText || cut->idsAbove.empty()) return false;
  InsertDeletedTextAgain(editor, *cut, editor.GetView().GetSelection().caret.record);
  return true;
}

// If the text was cut from table cells and the caret is still there, puts it back into these cells and
// returns true. The text on the clipboard doesn't contain the cells.
bool PasteBackToCells(Editor& editor, const std::shared_ptr<CutText>& cutText) {
  const std::optional<UndoSteps::Step> cut = FindEmptiedCellsAtCaret(editor);
  if (!cut || cut->cutText != cutText) return false;
  InsertDeletedTextAgain(editor, *cut, cut->caret.record);
  const Position end{cut->caret.record, editor.Records().Locate(cut->caret).CellEnd() - 1};
  editor.GetView().MoveCaret(end, false);
  return true;
}

}  // namespace

CutRecords DocumentWindow::Copy() {
  ApplyPendingChanges();
  CheckRight(Right::kCopy);
  if (view_.GetSelection().IsEmpty()) return {};
  const WaitCursor wait;
  // The clipboard gets the object's data from the infobase, so unsaved changes must be saved first.
  if (const ObjectPtr object = SelectedObject()) objects_.Save(object->id);
  CopiedText copied;
  editor_.Run([&] { copied = document::Copy(editor_); });
  ClipOffer offer;
  const std::hash<std::string> hash;
  GetLastCopy() = {.hash = hash(copied.formatted),
                   .plainHash = hash(copied.plain),
                   .infobase = binding_.GetTrackedInfobase()};
  if (!copied.formatted.empty()) offer.Add(PrivateFormat(), std::move(copied.formatted));
  const ObjectPtr object = SelectedObject();
  const int32_t code = controls::Guarded([&] {
    if (object && objects_.Get(object)->Handler())
      CallSelectedObject([](controls::CHandlerObject& handler) { return handler.CopyToClipboard(); });
  });
  offer.Add(CF_TEXT, std::move(copied.plain));
  offer.Commit();
  controls::CheckLibraryCode(code);
  return std::move(copied.cutRecords);
}

void DocumentWindow::CutToClipboard() {
  ApplyPendingChanges();
  CheckRight(Right::kText);
  CheckRight(Right::kCopy);
  CheckEditable();
  if (view_.GetSelection().IsEmpty()) return;
  editor_.RunOrReleaseLocks([this] {
    // Lock the records first. Otherwise, another user could change the text after it was copied and before it
    // is deleted.
    Edit(Right::kText, [](Editor& editor) { editor.LockSelectedRecords(); });
    CutRecords whole = Copy();
    if (!Exists()) return;
    Edit(Right::kText, [](Editor& editor) {
      DeleteSelection(editor, DeletionKind::kCut);
      LastCopy& copy = GetLastCopy();
      editor.GetUndoSteps().SetCutText(copy.cutText = std::make_shared<CutText>());
      copy.cut = FindDeletionAtCaret(editor);
      if (copy.cut && copy.cut->idsAbove.empty()) copy.cut.reset();
      if (copy.cut) copy.recordAtCut = editor.Records().Text(copy.cut->replacement->from.record);
      copy.searchCount = editor.Records().ExternalChangeCount(LoadedRecords::kSearch);
    });
    lastCut_ = {GetLastCopy().hash, editor_.EditCount()};
    GetLastCopy().origin =
        DescribeCut(*this, GetLastCopy().cutText, Clip_GetData(PrivateFormat()).value_or(""));
    std::move(whole).SaveAsLastCut(editor_);
  });
}

// Returns the best text format on the clipboard, or 0 if there is none. Formatted text can only be pasted if
// the window has an infobase in which the styles and objects of the text can be stored.
uint32_t DocumentWindow::GetBestPasteFormat() const {
  if (binding_.Infobase() && Clip_HasFormat(PrivateFormat())) return PrivateFormat();
  return Clip_HasFormat(CF_TEXT) ? CF_TEXT : 0;
}

bool DocumentWindow::CanPaste(uint32_t clipboardFormat, bool embed) const {
  if (embed && clipboardFormat == 0) clipboardFormat = GetBestPasteFormat();
  if (embed && clipboardFormat == CF_TEXT) return true;
  if (!binding_.Infobase()) return false;
  return (embed && clipboardFormat == PrivateFormat()) ||
         controls::ObjMgr_IsClipboardFormatSupported(clipboardFormat, embed);
}

void DocumentWindow::PasteFromClipboard(uint32_t clipboardFormat, bool embed) {
  ApplyPendingChanges();
  CheckEditable();
  const WaitCursor wait;
  if (clipboardFormat == 0) clipboardFormat = GetBestPasteFormat();
  const bool isText = clipboardFormat == CF_TEXT || clipboardFormat == PrivateFormat();
  if (!CanPaste(clipboardFormat, embed || isText))
    Fail(ZRCTRL_FAILED,
         clipboardFormat == 0 && Clip_Formats().empty() ? msg::kEmptyClipboard : msg::kCannotPasteHere);
  if (!isText) {
    return InsertNewObject(UndoKind::kPasteObject, nullptr,
                           [&](tagCLIENT* client, tagTAVID* id, auto* object) {
                             return controls::ObjMgr_CreateFromClipboard(
                                 client, binding_.Infobase(), id, clipboardFormat, embed, nullptr, object);
                           });
  }
  // While this waits for data from another program, messages are processed, and the window may be destroyed.
  const std::optional<std::string> data = Clip_GetData(clipboardFormat);
  if (!Exists()) return;
  if (!data) Fail(ZRCTRL_FAILED, Clip_Formats().empty() ? msg::kEmptyClipboard : msg::kCannotPasteHere);
  const size_t hash = std::hash<std::string>()(*data);
  LastCopy copy = GetLastCopy();
  if (hash != lastCut_.hash) copy.cut.reset();  // another window has cut the text
  const bool isMoved =
      copy.cutText && copy.cutText->isOnlyOnClipboard && (hash == copy.hash || hash == copy.plainHash);
  Edit(Right::kText, [&](Editor& editor) {
    if (clipboardFormat == CF_TEXT) {
      PastePlainText(editor, *data);
    } else {
      if (!editor.Infobase()) Fail(ZRCTRL_FAILED, msg::kCannotPasteHere);
      const bool isLastCut = lastCut_.edit == editor.EditCount() && lastCut_.hash == hash;
      const bool isBack =
          isMoved && (PasteBackToHiddenPlaces(editor, copy) || PasteBackToCells(editor, copy.cutText));
      if (!isBack)
        PasteFormattedText(editor, *data, WasCopiedFrom(editor.Infobase(), *data),
                           isLastCut ? FragmentSource::kLastCut
                           : isMoved ? FragmentSource::kCut
                                     : FragmentSource::kCopied);
    }
    if (isMoved) editor.GetUndoSteps().SetCutText(copy.cutText);
  });
  if (isMoved) RememberPasteOfCutText(*this, copy.origin);
}

}  // namespace document
