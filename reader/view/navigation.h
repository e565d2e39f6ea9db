// What links, popups and the way back give the rest of the view, beyond reader/shell/tav_view.h.
#pragma once

#include <functional>

#include "reader/view/command_procedure.h"
#include "reader/view/view.h"

struct tagDOCUMENTPLACE;
namespace common {
enum class LinkType;
}

namespace reader {

// --- Links ---

// Follows a link that a document has reported.
bool TavView_FollowLink(ZWND view, const tagDOCUMENTLINKCLICK& click);

// A link record that owns its data and its content.
using LinkCopy = std::shared_ptr<const tagTAVLINKA>;
LinkCopy TavView_CopyLink(const tagTAVLINKA& link);
// The link that the caret touches; null when there is none.
LinkCopy GetLinkAtCaret(ZWND document);
// From its start to its end; false when the caret touches none.
bool SelectLinkAtCaret(ZWND document);

// The style that has the name of a type; it is added when the infobase lacks it. The result is the manager's.
int32_t TavView_FindLinkStyle(tagTAV* infobase, common::LinkType type, tagTAVID* style);
// For a new infobase, in which two users would else add the same one.
int32_t TavView_AddLinkStyles(tagTAV* infobase);

// Leaves nothing selected.
void CollapseToCaret(ZWND document);

// On the selection; without one, in place of the whole link of that type that the caret touches.
bool TavView_SetLink(ZWND view, ZWND document, const tagTAVLINKA* link, const tagTAVID* style);

// Hides the selection while it lives, and then puts the caret back where it was, with nothing selected.
class CaretRestorer {
 public:
  explicit CaretRestorer(ZWND document);
  ~CaretRestorer();
  CaretRestorer(const CaretRestorer&) = delete;
  CaretRestorer& operator=(const CaretRestorer&) = delete;

 private:
  ZWND document_;
  uint32_t record_, offset_;
};

// The place of a link or note in a document, which outlasts what others do to the text; see
// `Document_KeepPlace`.
using TextAnchor = std::shared_ptr<const tagDOCUMENTPLACE>;
TextAnchor CreateTextAnchor(ZWND document, uint32_t kind, const tagTAVLINKA* link);

// The typed text of a query that a link stores, of any length. None when it is damaged.
std::optional<std::string> DecodeQuery(tagTAV* infobase, const std::string& stored, bool isOlderFormat);

// --- Popups ---

// The window classes of popups.
bool Popup_Register();

// Opens a popup, a note, a named popup or an end note on top of those that are open. `words` are those in the
// document `source` that get the link when the popup is saved; none when that changes no text. `style` is
// null for a note, and all zero for a link without style. `place` lies in the document's window.
bool Popup_ExecuteLink(ZWND view, ZWND source, const TextAnchor& anchor, const tagTAVLINKA& link,
                       const tagTAVID* style, const ZRECT& rect, bool readOnly);

enum PopupKind : int32_t { kNotePopup = 1, kLinkPopup = 2, kNamedPopup = 3, kEndNotePopup = 4 };
int32_t Popup_GetType(ZWND popup);  // 0 for any other window
// False when it refuses.
bool Popup_Close(ZWND popup);
bool Popup_CloseAll();
// Lets their texts take changes or not, as the view's `editing` says.
void Popup_UpdateEditing(ZWND view);
// Without a question, since the view's infobase is about to go.
void Popup_DestroyAll(ZWND view);
std::string Popup_GetCaption(ZWND popup);
void Popup_SetCaption(ZWND popup, const std::string& caption);
bool Popup_CanSetCaption(ZWND popup);
// The newest first, until `proc` answers false; which is then the answer.
bool Popup_EnumDocumentWindows(const std::function<bool(ZWND document)>& proc);
bool Popup_IsNextHitParent(ZWND popup);
bool Popup_IsPrevHitParent(ZWND popup);

// For DOCUMENT_EVENT_HITLINK: opens it when the view opens popups by itself, and it is one.
void TavView_OpenHitPopup(ZWND view, const tagDOCUMENTLINKCLICK& click, bool forward);

// Ctrl+Enter follows the link at the caret, and is never the text's: beside a link it would break it in two.
void TavView_HandleLinkKey(tagDOCUMENTKEY& key);

// --- Commands ---

EXECUTE_PROC(TavView_DoFollowLink);
UPDATE_PROC(TavView_DoFollowLinkUI);
EXECUTE_PROC(TavView_DoGoBack);
UPDATE_PROC(TavView_DoGoBackUI);
EXECUTE_PROC(TavView_DoGoForward);
UPDATE_PROC(TavView_DoGoForwardUI);
EXECUTE_PROC(TavView_DoShowTrail);
UPDATE_PROC(TavView_DoShowTrailUI);
EXECUTE_PROC(TavView_DoGoTo);
UPDATE_PROC(TavView_DoGoToUI);
EXECUTE_PROC(TavView_DoNextLink);
EXECUTE_PROC(TavView_DoPrevLink);

}  // namespace reader
