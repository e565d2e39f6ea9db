// Clipboard commands of the document window.
#include "controls/document/editor/strings.enu.h"
#include "platform/desk/clipboard.h"

#include <ranges>

#include "controls/document/clipboard/copying_and_pasting.h"
#include "controls/document/editor/text_insertion_and_deletion.h"
#include "controls/document/window/document_window.h"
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
  std::shared_ptr<const Cut> cut;         // null if the text was copied
};

LastCopy& GetLastCopy() {
  static auto* const last = new LastCopy;
  return *last;
}

bool WasCopiedFrom(tagTAV* infobase, const std::string& formattedText) {
  const std::shared_ptr<tagTAV* const> source = GetLastCopy().infobase.lock();
  return source && *source == infobase && GetLastCopy().hash == std::hash<std::string>()(formattedText);
}

}  // namespace

void DocumentWindow::Copy() {
  ApplyPendingChanges();
  CheckRight(Right::kCopy);
  if (view_.GetSelection().IsEmpty()) return;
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
    Copy();
    if (!Exists()) return;
    Edit(Right::kText, [this](Editor& editor) {
      DeleteSelection(editor, DeletionKind::kCut);
      editor.GetUndoSteps().SetCutText(std::make_shared<CutText>());
      GetLastCopy().cut =
          std::make_shared<Cut>(Cut{.deletion = editor.GetUndoSteps().GetNewestStep(),
                                    .record = editor.Records().Text(view_.GetSelection().caret.record),
                                    .window = Window(),
                                    .infobase = binding_.GetTrackedInfobase(),
                                    .infobasePath = GetPathForMovedRecords(editor),
                                    .formattedText = Clip_GetData(PrivateFormat()).value_or("")});
    });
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
  const LastCopy& copy = GetLastCopy();
  const bool isLastCopy = hash == copy.hash || hash == copy.plainHash;
  const std::shared_ptr<const Cut> cut = isLastCopy ? copy.cut : nullptr;
  const bool isMoved = cut && cut->IsMissing();
  // In all other windows, the paste can't be undone without the cut.
  const bool canUndoPaste = editor_.GetUndoSteps().MaxCommandCount() == UndoSteps::kKeepAllSteps;
  Edit(Right::kText, [&](Editor& editor) {
    if (clipboardFormat == CF_TEXT) {
      PastePlainText(editor, *data);
    } else {
      if (!editor.Infobase()) Fail(ZRCTRL_FAILED, msg::kCannotPasteHere);
      const bool isFromOpenInfobase = WasCopiedFrom(editor.Infobase(), *data);
      const Selection& selection = view_.GetSelection();
      const bool isAtCut = isMoved && isFromOpenInfobase && cut->window == Window() && selection.IsEmpty() &&
                           selection.caret.offset == cut->deletion.caret.offset;
      if (!isAtCut || !PutBack(editor, *cut, selection.caret.record))
        PasteFormattedText(editor, *data, isFromOpenInfobase, cut.get());
    }
    if (!isMoved) return;
    const std::shared_ptr<CutText>& text = cut->deletion.cutText;
    const std::shared_ptr<tagTAV* const> source = cut->infobase.lock();
    const bool isElsewhere = !binding_.Page() || (source && *source != binding_.Infobase());
    // After a paste into a popup or another infobase, the cut can still be undone. But the first such paste
    // can't, because the text would be lost if the source is saved without it.
    if (!isElsewhere || canUndoPaste || cut->window == Window())
      editor.GetUndoSteps().SetCutText(text);
    else if (!std::exchange(text->isAlsoElsewhere, true))
      editor.GetUndoSteps().SetCutText(std::make_shared<CutText>());
  });
  if (isMoved && cut->window != Window() && canUndoPaste) movedTexts_.push_back(cut);
}

void DocumentWindow::ReturnMovedTexts() {
  // Return the text that was cut last first, so that each text finds its surroundings as they were.
  for (const std::shared_ptr<const Cut>& cut : std::views::reverse(std::exchange(movedTexts_, {}))) {
    if (cut->IsMissing())
      controls::CallControl<DocumentWindow>(cut->window,
                                            [&](DocumentWindow& w) { w.InsertWhereItWasCut(*cut); });
  }
}

void DocumentWindow::InsertWhereItWasCut(const Cut& cut) {
  ApplyPendingChanges();
  const std::shared_ptr<tagTAV* const> infobase = cut.infobase.lock();
  if (!infobase || *infobase != binding_.Infobase()) return;
  // After the cut, the user may have switched to a view that hides the record, for example to find the end
  // note.
  LockingRecordWriter& store = editor_.GetRecordWriter();
  if (!store.FindIndex(cut.record.id)) UpdateView([&] { binding_.SetViewMode(DOCUMENT_VIEW_ALL); });
  Edit(Right::kText, [&](Editor& editor) {
    const std::optional<uint32_t> index = store.FindIndex(cut.record.id);
    if (!index || !PutBack(editor, cut, *index)) {
      Position place = view_.GetSelection().caret;  // only used if the record was deleted
      if (index)
        place = {*index, std::min(cut.deletion.caret.offset, view_.Records().Text(*index).Length() - 1)};
      view_.Select(place, place);
      PasteFormattedText(editor, cut.formattedText, true, &cut);
    }
    editor.GetUndoSteps().SetCutText(cut.deletion.cutText);
  });
}

}  // namespace document
