// What links, popups and the way back give the rest of the view, beyond reader/shell/tav_view.h.
#pragma once

#include <functional>

#include "reader/view/command_procedure.h"
#include "reader/view/view.h"

namespace reader {

// The window classes of popups.
bool Popup_Register();

enum PopupKind : int32_t { kNotePopup = 1, kLinkPopup = 2, kNamedPopup = 3, kEndNotePopup = 4 };
int32_t Popup_GetType(ZWND popup);  // 0 for any other window
// False when it refuses.
bool Popup_Close(ZWND popup);
bool Popup_CloseAll();
std::string Popup_GetCaption(ZWND popup);
void Popup_SetCaption(ZWND popup, const std::string& caption);
// The newest first, until `proc` answers false; which is then the answer.
bool Popup_EnumDocumentWindows(const std::function<bool(ZWND document)>& proc);
bool Popup_IsNextHitParent(ZWND popup);
bool Popup_IsPrevHitParent(ZWND popup);

// For DOCUMENT_EVENT_HITLINK: opens it when the view opens popups by itself, and it is one.
void TavView_OpenHitPopup(ZWND view, const tagDOCUMENTLINKCLICK& click, bool forward);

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
