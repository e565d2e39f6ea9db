// Saves changes to a popup.
#include <cstring>

#include "controls/document_editing_api.h"
#include "dialogs/links/popup_and_page_header_text.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/window.h"
#include "reader/shell/resources/frame.enu.h"
#include "reader/view/keyboard_input_routing.h"
#include "reader/view/popups/strings.enu.h"
#include "reader/view/popups/text_popup_state.h"
#include "reader/view/resources/view.enu.h"
#include "uikit/base/locale_resources.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;
using uikit::Brevio_Fail;
using uikit::CheckControlResult;
using uikit::CheckManagerResult;

dialogs::PopupSize GetCurrentSize(const tagPOPUP& popup) {
  const ZSIZE size = Wnd_GetClientRect(popup.window).Size();
  return size == popup.openedSize ? popup.storedSize : dialogs::PopupSize::FromPixels(size);
}

std::optional<std::string> ReadTextForSaving(tagPOPUP& popup) {
  popup.isUnsaved = true;
  return GetDocumentTextForStorage(popup.document);
}

// Reports whether the text has changed since the popup was opened. The user may have edited the text but
// undone all changes, so this function compares the texts.
bool IsTextChanged(tagPOPUP& popup) {
  if (!popup.isUnsaved && Document_IsRecordDirty(popup.document) != 1) return false;
  const std::optional<std::string> text = ReadTextForSaving(popup);
  return !text || text != popup.openedText;
}

bool IsSameLink(const tagTAVLINKA& a, const tagTAVLINKA& b) {
  return std::strcmp(a.typeName, b.typeName) == 0 && a.dataLength == b.dataLength &&
         a.contentLength == b.contentLength && std::memcmp(a.data, b.data, a.dataLength) == 0 &&
         std::memcmp(a.content, b.content, a.contentLength) == 0;
}

// Selects the text that the link belongs to. The view may have been switched to show different records since
// the popup was opened. In that case, shows all records.
int32_t SelectLinkText(const tagPOPUP& popup) {
  const int32_t code = Document_SelectPlace(popup.source, popup.anchor.get());
  if (code != ZRCTRL_NO_DATA || !Document_GetBinderPage(popup.source) ||
      Document_GetViewRecords(popup.source) == DOCUMENT_VIEW_ALL)
    return code;
  Document_SetViewRecords(popup.source, DOCUMENT_VIEW_ALL);
  return Document_SelectPlace(popup.source, popup.anchor.get());
}

// Sets the link or note in the source document. Returns an error code from the controls library, which is
// ZRCTRL_NO_DATA if the text with the link no longer exists.
int32_t SetAtSource(const tagPOPUP& popup, const tagTAVLINKA& link) {
  // After saving a note, the caret returns to where it was instead of the start of the paragraph, so that the
  // user can continue reading.
  tagDOCUMENTVIEWPOS place{};
  Document_GetViewPos(popup.source, &place);
  place.anchorRecord = place.caretRecord;
  place.anchorOffset = place.caretOffset;
  int32_t code = SelectLinkText(popup);
  if (code == ZRCTRL_OK && !popup.style) {
    code = Document_SetNote(popup.source, &link);
    if (code == ZRCTRL_OK) Document_SetViewPos(popup.source, &place);
  } else if (code == ZRCTRL_OK) {
    tagTAVID style = *popup.style;
    if (const LinkCopy old = GetLinkAtCaret(popup.source); old && IsSameLink(*old, *popup.link))
      Document_GetLinkStyle(popup.source, &style);
    else
      OnTextEdited(popup.source);  // inserting a new link counts as editing the text
    code = SetPopupLink(popup.source, link, style,
                        popup.caption.empty() ? GetPopupKindName(popup.kind) : popup.caption);
  }
  CheckControlResult(code);
  return code;
}

// Saves the content together with the current size and caption of the window. Returns the same codes as
// SetAtSource.
int32_t ReplaceLink(const tagPOPUP& popup, std::string_view content) {
  common::LinkData data = popup.data;
  const dialogs::PopupSize size = GetCurrentSize(popup);
  data.width = size.width;
  data.height = size.height;
  data.text = popup.caption;
  const std::optional<std::vector<uint8_t>> bytes = common::WriteLinkData(data);
  if (!bytes) return Brevio_Fail(msg::kCannotFollowLink, {GetPopupKindName(popup.kind)}), ZRCTRL_FAILED;
  tagTAVLINKA link = common::MakeLink(data.type, *bytes);
  link.content = content.data();
  link.contentLength = static_cast<uint32_t>(content.size());
  return SetAtSource(popup, link);
}

// Call this if the text to which the popup belongs no longer exists. Asks the user whether to save the
// popup's text as a new record instead. If the user cancels, no error is set.
bool SaveTextAsRecord(const tagPOPUP& popup, const std::string& text) {
  if (!Document_GetBinderPage(popup.source) || !(TavView_GetSecurity(popup.view) & TAV_RIGHT_WRITE))
    return Brevio_Fail(msg::kTextOfPopupIsGone);
  const int answer = Dlg_MessageBox(popup.window, uikit::FastString(msg::kKeepPopupAsRecord),
                                    GetPopupKindName(popup.kind), kBoxYesNoCancel | kIconWarning);
  uikit::Brevio_SetError({});
  if (answer != kIdYes) return answer == kIdNo;
  TextReader reader(text);
  return CheckControlResult(Document_AddRecordBeside(popup.source, popup.anchor.get(), &reader));
}

// Puts the text into the field "Note" or "Popup", so that users can search only in notes or only in popups.
bool PutTextIntoField(const tagPOPUP& popup) {
  constexpr uint32_t kTextField = 1;
  tagTAV* infobase = TavView_GetTav(popup.view);
  const char* name = popup.kind == kNotePopup ? "Note" : "Popup";
  tagTAVID field{};
  tagTAVCHARA format;
  TAV_INIT(format);
  int32_t found = Tav_GetFieldIDA(infobase, name, &field);
  if (found != TAV_OK)
    found = Tav_AddFieldA(infobase, name, kTextField, TAVFIELD_WORDS | TAVFIELD_OUTSIDE, &format, 0, nullptr,
                          &field);
  // Another user may have added the field in the meantime.
  if (found == TAV_EXISTS) found = Tav_GetFieldIDA(infobase, name, &field);
  // Keep the text without the field if another user has added the field but not saved it yet, or if this user
  // may write notes but not change the infobase.
  if (found == TAV_IN_USE || found == TAV_REFUSED) return true;
  if (!CheckManagerResult(found)) return false;
  const CaretRestorer caret(popup.document);
  return CheckControlResult(Document_SetSelection(popup.document, 0, DOCUMENT_END, 0, 0)) &&
         CheckControlResult(Document_AddFields(popup.document, &field, 1));
}

bool SavePopup(tagPOPUP& popup) {
  const std::optional<std::string> text = PutTextIntoField(popup) ? ReadTextForSaving(popup) : std::nullopt;
  if (!text) return false;
  const int32_t code = ReplaceLink(popup, *text);
  return code == ZRCTRL_OK || (code == ZRCTRL_NO_DATA && SaveTextAsRecord(popup, *text));
}

// Saves the text in the named popup's object. If the popup is new, also creates the link to it.
bool SaveNamedPopup(tagPOPUP& popup) {
  const char* kind = GetPopupKindName(popup.kind);
  tagTAV* infobase = TavView_GetTav(popup.view);
  const tagTAVID& object = popup.data.id;
  const std::optional<std::string> text = ReadTextForSaving(popup);
  if (text && dialogs::ReplaceObjectText(popup.window, kind, infobase, object, popup.objectText, *text) &&
      CheckManagerResult(dialogs::WritePopupSize(infobase, object, GetCurrentSize(popup)))) {
    const int32_t code = popup.anchor ? SetAtSource(popup, *popup.link) : ZRCTRL_OK;
    if (code == ZRCTRL_NO_DATA)
      Dlg_MessageBox(popup.window, uikit::FastString(msg::kNamedPopupLostItsLink), kind,
                     kBoxOk | kIconWarning);
    if (code == ZRCTRL_OK || code == ZRCTRL_NO_DATA) return true;
  }
  return *uikit::Brevio_GetError() &&
         Brevio_Fail(msg::kCannotSaveNamedPopup, {std::string(uikit::Brevio_GetError())});
}

// Saves the caption and the size of the window. The changed records are already in the infobase.
bool SaveEndNote(tagPOPUP& popup) {
  const bool isSizeChanged = popup.anchor && Wnd_GetClientRect(popup.window).Size() != popup.openedSize;
  if (!popup.isCaptionChanged && !isSizeChanged) return true;
  const int32_t code = ReplaceLink(popup, {});
  if (code != ZRCTRL_NO_DATA || popup.isCaptionChanged) return code == ZRCTRL_OK;
  // The end note contains the record with its own link, and the user has deleted the link there.
  uikit::Brevio_SetError({});
  return true;
}

bool UndoChangesInEndNote(const tagPOPUP& popup) {
  while (Document_CanUndo(popup.document))
    if (!CheckControlResult(Document_UndoCommand(popup.document))) return false;
  return TavView_StoreTypedText(popup.document);
}

}  // namespace

std::optional<std::string> GetDocumentTextForStorage(ZWND document) {
  struct Writer : tagTAVWRITE {
    std::string text;
  };
  const auto Popup_Write = [](tagTAVWRITE* self, const void* bytes, uint32_t count) {
    static_cast<Writer*>(self)->text.append(static_cast<const char*>(bytes), count);
    return 1;
  };
  Writer writer{{Popup_Write}, {}};
  return CheckControlResult(Document_GetTxr(document, &writer)) ? std::optional(std::move(writer.text))
                                                                : std::nullopt;
}

bool CanClose(tagPOPUP& popup) {
  const char* kind = GetPopupKindName(popup.kind);
  const auto refuse = [&] {
    Dlg_MessageBox(popup.window, uikit::Brevio_GetError(), kind, kIconWarning);
    return false;
  };
  // The records in an end note are edited directly, so changes to them are stored before the user is asked.
  const bool isEndNote = popup.kind == kEndNotePopup;
  if (isEndNote && !TavView_StoreTypedText(popup.document)) return *uikit::Brevio_GetError() && refuse();
  const bool isTextChanged = isEndNote ? Document_CanUndo(popup.document) != 0 : IsTextChanged(popup);
  if (!popup.isCaptionChanged && !isTextChanged) return true;

  const std::string question =
      uikit::FormatResourceString(msg::kSaveChanges, {popup.caption.empty() ? kind : popup.caption});
  const int answer = Dlg_MessageBox(popup.window, question, kind, kBoxYesNoCancel | kIconWarning);
  if (answer == kIdNo) return !isEndNote || UndoChangesInEndNote(popup) || refuse();
  if (answer != kIdYes) return false;
  const auto save = isEndNote ? SaveEndNote : popup.kind == kNamedPopup ? SaveNamedPopup : SavePopup;
  return save(popup) || (*uikit::Brevio_GetError() && refuse());
}

}  // namespace reader
