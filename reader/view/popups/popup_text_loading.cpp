// Loads the text of a popup when it is opened.
#include <algorithm>

#include "dialogs/links/popup_and_page_header_text.h"
#include "platform/code_page.h"
#include "reader/shell/resources/frame.enu.h"
#include "reader/view/cancelable_query.h"
#include "reader/view/links/strings.enu.h"
#include "reader/view/popups/strings.enu.h"
#include "reader/view/popups/text_popup_state.h"
#include "uikit/base/locale_resources.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using uikit::Brevio_Fail;
using uikit::CheckControlResult;

// Attaches the infobase first and doesn't read the text if that fails. Empty text counts as
// success without being read.
bool ShowText(ZWND document, tagTAV* infobase, std::string_view text) {
  TextReader reader(text);
  return CheckControlResult(Document_SetInfobase(document, infobase)) &&
         (text.empty() || CheckControlResult(Document_SetTxr(document, &reader)));
}

// Loads notes and link popups, whose text, caption and size are all in the link itself.
bool LoadPopup(tagPOPUP& popup, tagTAV* infobase) {
  const tagTAVLINKA& link = *popup.link;
  // A link with less data than a PopupSize keeps the default `storedSize`.
  if (link.dataLength >= sizeof(dialogs::PopupSize)) popup.storedSize = {popup.data.width, popup.data.height};
  popup.caption = popup.data.text;
  return ShowText(popup.document, infobase, {static_cast<const char*>(link.content), link.contentLength});
}

// Loads the text, name and size from the object. The link supplies only the object's ID.
bool LoadNamedPopup(tagPOPUP& popup, tagTAV* infobase) {
  char name[TAV_NAME_SIZE] = "", className[TAV_NAME_SIZE] = "";
  // Make sure that the link refers to a popup and not to another kind of object. Otherwise, saving the popup
  // could overwrite a picture or file.
  const int32_t result = Tav_GetObjectClassA(infobase, &popup.data.id, className);
  if (result == TAV_NOT_FOUND) return Brevio_Fail(msg::kDestinationIsGone);
  const bool isPopup = result == TAV_OK && platform::EqualNoCase(className, dialogs::kNamedPopupClass);
  const std::optional<std::string> text =
      isPopup ? dialogs::ReadObjectText(infobase, popup.data.id) : std::nullopt;
  if (!text || Tav_GetObjectNameA(infobase, &popup.data.id, name) != TAV_OK)
    return Brevio_Fail(msg::kCannotFollowLink, {GetPopupKindName(kNamedPopup)});
  popup.storedSize = dialogs::ReadPopupSize(infobase, popup.data.id);
  popup.caption = name;
  // Saving passes this to dialogs::ReplaceObjectText together with the new text.
  popup.objectText = *text;
  return ShowText(popup.document, infobase, *text);
}

// Shows the records that a query finds instead of stored text. `popup` owns the new binder at
// once, so OnPopupDestroyed also destroys it if a later step fails.
bool LoadEndNote(tagPOPUP& popup, tagTAV* infobase) {
  popup.storedSize = {popup.data.width, popup.data.height};
  popup.caption = popup.data.text;
  const uint32_t version = Tav_GetInfobaseVersion(infobase);
  const std::optional<std::string> typed =
      DecodeQuery(infobase, popup.data.query, version < kCurrentQuerySyntax);
  std::optional<std::string> query = typed;
  // Only infobases with the current syntax need this translation. `typed` stays untranslated for
  // the message about missing hits.
  if (query && version >= kCurrentQuerySyntax) query = TranslateQuery({*query}, version, false);
  if (!query) return Brevio_Fail(msg::kCannotReadEndNoteQuery);

  // The first call only gets the size of the description, the second one fills the buffer.
  std::string description(Document_GetBinderPageDescriptionA(popup.document, 0, nullptr), '\0');
  Document_GetBinderPageDescriptionA(popup.document, static_cast<uint32_t>(description.size()),
                                     description.data());
  const char* const descriptions[] = {description.c_str()};
  tagTAVPAGE* page = nullptr;
  const bool hasBinder =
      Tav_CreateBinderA(infobase, nullptr, 1, descriptions, &page, &popup.binder) == TAV_OK;
  const QueryOutcome answer =
      hasBinder ? ChangeQuery(popup.binder, *query, popup.view) : QueryOutcome::kFailed;
  if (answer == QueryOutcome::kFailed)
    return Brevio_Fail(msg::kCannotFollowLink, {GetPopupKindName(kEndNotePopup)});
  // Cancelling clears the error, but the false result still makes Popup_ExecuteLink destroy the
  // window.
  if (answer == QueryOutcome::kCancelled) return uikit::Brevio_SetError({}), false;
  if (GetCount(page).partitionHits == 0) return FailAsNothingFound(*typed, false);
  return CheckControlResult(Document_SetBinderPage(popup.document, page)) &&
         CheckControlResult(Document_SetViewRecords(popup.document, DOCUMENT_VIEW_HITS));
}

}  // namespace

const char* GetPopupKindName(PopupKind kind) {
  // The order must match PopupKind, which starts at 1: kNamedPopup is 3 and selects index 2.
  constexpr uint32_t kTexts[] = {msg::kNote, msg::kPopup, msg::kNamedPopup, msg::kEndNote};
  return uikit::FastString(kTexts[kind - kNotePopup]);
}

bool LoadPopupContent(tagPOPUP& popup) {
  const auto load = popup.kind == kNamedPopup     ? LoadNamedPopup
                    : popup.kind == kEndNotePopup ? LoadEndNote
                                                  : LoadPopup;
  if (!load(popup, TavView_GetTav(popup.view))) return false;
  // Reads the text back from the document because IsTextChanged compares it with text that is
  // written the same way. End notes are checked through their undo history instead.
  if (popup.kind != kEndNotePopup) popup.openedText = GetDocumentTextForStorage(popup.document);
  // Cuts the caption at its first null character, so that a caption starting with one is also
  // replaced by the kind's name.
  popup.caption = popup.caption.c_str();
  if (popup.caption.empty()) popup.caption = GetPopupKindName(popup.kind);
  return true;
}

}  // namespace reader
