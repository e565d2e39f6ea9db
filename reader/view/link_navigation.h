// Functions for links, popups and Go Back that are used in the rest of the view, in addition to those in
// reader/shell/infobase_view_api.h.
#pragma once

#include <functional>

#include "reader/view/command_handler_declaration_macros.h"
#include "reader/view/infobase_view.h"

struct tagDOCUMENTPLACE;
namespace common {
enum class LinkType;
}

namespace reader {

// --- Links ---

// Follows a link that a document or picture has reported, for example after a click.
bool TavView_FollowLink(ZWND view, const tagDOCUMENTLINKCLICK& click);

// Sets the error that a link cannot be followed, and returns false. `typeName` is the name of the link's
// type, as it is stored in the link.
bool FailToFollowLink(std::string_view typeName);

// A copy of a link, including its data and content.
using LinkCopy = std::shared_ptr<const tagTAVLINKA>;
LinkCopy TavView_CopyLink(const tagTAVLINKA& link);
// Returns a copy of the link at the caret, or null if there is none.
LinkCopy GetLinkAtCaret(ZWND document);
// Selects the whole link at the caret. Returns false if there is none.
bool SelectLinkAtCaret(ZWND document);

// Finds the style that has the same name as this type of link. If the infobase doesn't contain such a style,
// creates one. If another user has already created this style but not saved it yet, the name of the new style
// contains a number, such as "Popup (2)". Returns the manager library's result code.
int32_t TavView_FindLinkStyle(tagTAV* infobase, common::LinkType type, tagTAVID* style);
// Adds the styles for all types of links to a new infobase. Otherwise, two users could later add the same
// style at the same time, and the infobase would then contain two styles for this type.
int32_t TavView_AddLinkStyles(tagTAV* infobase);

// Clears the selection without moving the caret.
void CollapseSelectionToCaret(ZWND document);

// Sets the link on the selected text. If nothing is selected, replaces the link at the caret, but only if
// both links have the same type.
bool TavView_SetLink(ZWND view, ZWND document, const tagTAVLINKA* link, const tagTAVID* style);

// Sets a link to a popup on the selected text, and then clears the selection. If nothing is selected, the
// word at the caret becomes the link. If the caret isn't at a word, or if the word already has a link,
// inserts `title` with the link. Text that the user types next doesn't become part of the link. Returns the
// document window's result code.
int32_t SetPopupLink(ZWND document, const tagTAVLINKA& link, const tagTAVID& style, const std::string& title);

// Hides the selection while the caret is moved. The destructor moves the caret back to its original position,
// with nothing selected, and makes selections visible again.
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

// The position of a link or note in a document. Remains valid when other users change the text; see
// `Document_KeepPlace`.
using TextAnchor = std::shared_ptr<const tagDOCUMENTPLACE>;
TextAnchor CreateTextAnchor(ZWND document, uint32_t kind, const tagTAVLINKA* link);

// Converts the query that is stored in a link to the form that users type. Returns nullopt if the query is
// damaged.
std::optional<std::string> DecodeQuery(tagTAV* infobase, const std::string& storedQuery, bool isOlderFormat);

// --- Popups ---

// Registers the window class for popups.
bool Popup_Register();

// Opens a popup, note, named popup or end note on top of those that are already open. `source` is the
// document with the link. `anchor` is the text in that document that gets the link when the popup is saved,
// or null if saving doesn't change that text. `style` is null for a note, and all zero for a link without a
// style. `rect` is the position of the link, relative to the document window.
bool Popup_ExecuteLink(ZWND view, ZWND source, const TextAnchor& anchor, const tagTAVLINKA& link,
                       const tagTAVID* style, const ZRECT& rect, bool readOnly);

enum PopupKind : int32_t { kNotePopup = 1, kLinkPopup = 2, kNamedPopup = 3, kEndNotePopup = 4 };
int32_t Popup_GetType(ZWND popup);  // 0 if the window isn't a popup
// These functions return false if a popup remains open, for example because the user has canceled.
bool Popup_Close(ZWND popup);
bool Popup_CloseAll();
// Closes the popups of the view from which the user has switched to `activeView`. Otherwise, they would
// appear above the wrong text. If a popup remains open, switches back to its view.
void Popup_CloseInOtherViews(ZWND activeView);
// Makes the text in the view's popups editable or read-only, according to the view's `editing` state.
void Popup_UpdateReadOnlyState(ZWND view);
// Closes all of the view's popups without saving, because its infobase is about to be closed.
void Popup_CloseAllWithoutSaving(ZWND view);
std::string Popup_GetCaption(ZWND popup);
void Popup_SetCaption(ZWND popup, const std::string& caption);
bool Popup_CanSetCaption(ZWND popup);
// Calls `proc` for the document in each popup, starting with the topmost one. Stops and returns false as soon
// as `proc` returns false.
bool Popup_EnumDocumentWindows(const std::function<bool(ZWND document)>& proc);
bool Popup_IsNextHitParent(ZWND popup);
bool Popup_IsPrevHitParent(ZWND popup);

// Handles DOCUMENT_EVENT_HITLINK, which reports that the caret has reached a link or note whose popup
// contains a hit. If the user's preferences allow it, opens the popup.
void TavView_OpenHitPopup(ZWND view, const tagDOCUMENTLINKCLICK& click, bool forward);

// Handles Ctrl+Enter, which follows the link at the caret. The document never processes this key, even if
// there is no link at the caret. Otherwise, the key would split the paragraph if the caret is just next to a
// link.
void TavView_FollowLinkOnCtrlEnter(tagDOCUMENTKEY& key);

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
