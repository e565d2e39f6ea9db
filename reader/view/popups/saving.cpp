// Writing back what was changed in a popup.
#include <cstring>

#include "controls/document_editing.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/window.h"
#include "reader/view/popups/popup.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;
using uikit::Brevio_Fail;
using uikit::ControlDid;
using uikit::ManagerDid;

// If the user has not resized the window, the stored size is returned unchanged. Converting the
// pixels instead would shrink the stored size whenever a small screen had forced the popup to open
// smaller.
dialogs::PopupSize PresentSize(const tagPOPUP& popup) {
  const ZSIZE size = Wnd_GetClientRect(popup.window).Size();
  return size == popup.openedSize ? popup.storedSize : dialogs::PopupSize::FromPixels(size);
}

std::optional<std::string> TakeText(tagPOPUP& popup) {
  struct Writer : tagTAVWRITE {
    std::string text;
  };
  // The document hands over its text in pieces, and each call appends one. The downcast is valid
  // because the only object passed with this callback is the `Writer` below.
  const auto Popup_Write = [](tagTAVWRITE* self, const void* bytes, uint32_t count) {
    static_cast<Writer*>(self)->text.append(static_cast<const char*>(bytes), count);
    return 1;
  };
  Writer writer{{Popup_Write}, {}};
  // Set before the read, so that the popup still counts as changed if the read or a later step of
  // saving fails.
  popup.isUnsaved = true;
  return ControlDid(Document_GetTxr(popup.document, &writer)) ? std::optional(std::move(writer.text))
                                                              : std::nullopt;
}

// Both results matter: the call must return 0 and `missing` must also stay 0, otherwise the record
// counts as absent.
bool IsInPage(ZWND document, const tagTAVID& record) {
  uint32_t index = 0;
  int32_t missing = 0;
  return Document_FindRecordByID(document, &record, &index, &missing) == 0 && missing == 0;
}

// Puts the source's selection back where it was when the popup opened.
bool ReturnToSource(const tagPOPUP& popup) {
  const tagDOCUMENTVIEWPOS& position = popup.sourcePosition;
  // Without a binder page the offsets alone restore the selection. With one, both ends must lie in
  // records of the page, so the view is widened to all records if either is absent, and error
  // 10603 is set if that doesn't help.
  if (!Document_GetBinderPage(popup.source))
    return ControlDid(Document_SetSelection(popup.source, 0, position.caretOffset, 0, position.anchorOffset));
  const auto isThere = [&] {
    return IsInPage(popup.source, position.caretRecord) && IsInPage(popup.source, position.anchorRecord);
  };
  if (!isThere()) Document_SetViewRecords(popup.source, DOCUMENT_VIEW_ALL);
  return isThere() ? ControlDid(Document_SetViewPos(popup.source, &position)) : Brevio_Fail(10603);
}

bool IsSameLink(const tagTAVLINKA& a, const tagTAVLINKA& b) {
  // The lengths are compared before the bytes, so `memcmp` doesn't read past the end of the
  // shorter block.
  return std::strcmp(a.typeName, b.typeName) == 0 && a.dataLength == b.dataLength &&
         a.contentLength == b.contentLength && std::memcmp(a.data, b.data, a.dataLength) == 0 &&
         std::memcmp(a.content, b.content, a.contentLength) == 0;
}

// A click on a link's edge may leave the caret touching its neighbour, and a hit may be selected within it.
// False when the link is not there, since it is a new one.
bool PutCaretIntoLink(ZWND document, const tagTAVLINKA& link) {
  const uint32_t record = Document_GetCaretRecord(document), caret = Document_GetCaretPos(document);
  // A caret at 5 tries 5, 4 and 6. At 0 it tries 0, 0 and 1, because subtracting from an unsigned
  // 0 would wrap around. On failure the caret stays at the last offset tried, so the caller has to
  // restore the selection.
  for (const uint32_t offset : {caret, caret - (caret > 0), caret + 1}) {
    Document_SetSelection(document, record, offset, record, offset);
    if (const LinkCopy found = GetLinkAtCaret(document); found && IsSameLink(*found, link)) return true;
  }
  return false;
}

bool SetAtSource(const tagPOPUP& popup, const tagTAVLINKA& link) {
  if (!ReturnToSource(popup)) return false;
  if (!popup.style) {
    CollapseToCaret(popup.source);  // else every selected paragraph would get this note
    return ControlDid(Document_SetNote(popup.source, &link));
  }
  // This style is for a new link. If the link already exists, the style it has in the document now
  // replaces it.
  tagTAVID style = *popup.style;
  if (PutCaretIntoLink(popup.source, *popup.link)) {
    // The search has moved the caret, so the selection that is to become the link must be restored
    // first.
    Document_GetLinkStyle(popup.source, &style);
  } else if (!ReturnToSource(popup)) {
    return false;
  }
  return TavView_SetLink(popup.view, popup.source, &link, &style);
}

// With the window's present size and caption.
bool ReplaceLink(const tagPOPUP& popup, std::string_view content) {
  // Works on a copy, so a failed save leaves the popup's own data as it was.
  common::LinkData data = popup.data;
  const dialogs::PopupSize size = PresentSize(popup);
  data.width = size.width;
  data.height = size.height;
  data.text = popup.caption;
  const std::optional<std::vector<uint8_t>> bytes = common::WriteLinkData(data);
  if (!bytes) return Brevio_Fail(10447, {GetKindText(popup.kind)});
  tagTAVLINKA link = common::MakeLink(data.type, *bytes);
  // Points into the caller's text, which must therefore outlive the call to `SetAtSource`.
  link.content = content.data();
  link.contentLength = static_cast<uint32_t>(content.size());
  return SetAtSource(popup, link);
}

// Queries find the words of notes and popups by these two fields.
bool PutTextIntoField(const tagPOPUP& popup) {
  constexpr uint32_t kTextField = 1;
  tagTAV* infobase = TavView_GetTav(popup.view);
  const char* name = popup.kind == kNotePopup ? "Note" : "Popup";
  tagTAVID field{};
  tagTAVCHARA format;
  TAV_INIT(format);
  // The field is added to the infobase the first time a popup of this kind is saved; later saves
  // find it by name.
  if (Tav_GetFieldIDA(infobase, name, &field) != TAV_OK &&
      !ManagerDid(Tav_AddFieldA(infobase, name, kTextField, TAVFIELD_WORDS, &format, 0, nullptr, &field)))
    return false;
  const KeptCaret caret(popup.document);
  return ControlDid(Document_SetSelection(popup.document, 0, DOCUMENT_END, 0, 0)) &&
         ControlDid(Document_AddFields(popup.document, &field, 1));
}

bool SavePopup(tagPOPUP& popup) {
  // The field is applied first, because the text taken afterwards must already contain it.
  const std::optional<std::string> text = PutTextIntoField(popup) ? TakeText(popup) : std::nullopt;
  return text && ReplaceLink(popup, *text);
}

bool WriteNamedPopup(const tagPOPUP& popup, std::string_view text) {
  tagTAV* infobase = TavView_GetTav(popup.view);
  tagTAVOBJECT* object = nullptr;
  // The object is opened for replacement, and the write is skipped for empty text. The object is
  // closed even if writing failed, but the result of closing is checked only after a successful
  // write, so that the first error is the one reported.
  if (!ManagerDid(Tav_OpenObject(infobase, &popup.data.id, TAVOBJECT_REPLACE, &object))) return false;
  const bool written =
      text.empty() || ManagerDid(Tav_WriteObject(object, text.data(), static_cast<uint32_t>(text.size())));
  const int32_t closed = Tav_CloseObject(object);
  return written && ManagerDid(closed) &&
         ManagerDid(dialogs::WritePopupSize(infobase, popup.data.id, PresentSize(popup)));
}

bool SaveNamedPopup(tagPOPUP& popup) {
  const std::optional<std::string> text = TakeText(popup);
  // The text goes into the object, and the link is then set again with its existing data. An error
  // in any of these steps is wrapped in message 10181.
  if (text && WriteNamedPopup(popup, *text) && SetAtSource(popup, *popup.link)) return true;
  return Brevio_Fail(10181, {std::string(uikit::Brevio_GetError())});
}

bool SaveEndNote(tagPOPUP& popup) {
  return ReplaceLink(popup, {});
}

}  // namespace

bool CanClose(tagPOPUP& popup) {
  const char* kind = GetKindText(popup.kind);
  const auto refuse = [&] {
    Dlg_MessageBox(popup.window, uikit::Brevio_GetError(), kind, kIconWarning);
    return false;
  };
  // The records of an end note are edited where they stand.
  const bool isEndNote = popup.kind == kEndNotePopup;
  // If the flush fails without an error text, the popup stays open and no message box appears.
  if (isEndNote && !TavView_FlushDocument(popup.document)) return *uikit::Brevio_GetError() && refuse();
  const bool isTextChanged = !isEndNote && (popup.isUnsaved || Document_IsRecordDirty(popup.document) == 1);
  if (!isTextChanged && !popup.isCaptionChanged) return true;

  const std::string question = uikit::FormatString(10179, {popup.caption.empty() ? kind : popup.caption});
  const int answer = Dlg_MessageBox(popup.window, question, kind, kBoxYesNoCancel | kIconWarning);
  // No closes the popup without saving, and Cancel keeps it open. Only Yes goes on to save.
  if (answer != kIdYes) return answer == kIdNo;
  const auto save = isEndNote ? SaveEndNote : popup.kind == kNamedPopup ? SaveNamedPopup : SavePopup;
  return save(popup) || refuse();
}

}  // namespace reader
