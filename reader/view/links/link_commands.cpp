// Commands for following links, for going back and forward, and for the history.
#include "platform/desk/common_dialogs.h"
#include "platform/desk/desktop.h"
#include "platform/desk/keys.h"
#include "platform/desk/window.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/commands/commands.enu.h"
#include "reader/view/keyboard_input_routing.h"
#include "reader/view/link_navigation.h"
#include "reader/view/links/back_and_forward_entries.h"
#include "reader/view/links/history_dialog.h"
#include "reader/view/links/strings.enu.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;

ZWND FocusedDocument() {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsDocumentFocus);
  return view ? view->activeDocument : nullptr;
}

// Returns an empty rectangle if the start or end of the link can't be found.
ZRECT PlaceOfLinkAtCaret(ZWND document) {
  // Selecting the link moves the caret. The destructor puts it back, and the selection stays
  // hidden in the meantime.
  const CaretRestorer caret(document);
  ZRECT place;
  if (SelectLinkAtCaret(document)) {
    // The anchor is now at the start of the link and the caret at its end, so the two positions
    // span the whole link.
    Document_GetRect(document, Document_GetAnchorRecord(document), Document_GetAnchorPos(document),
                     Document_GetCaretRecord(document), Document_GetCaretPos(document), &place);
  }
  return place;
}

// Goes back or forward. Returns false only if there is an error message. The result of `go` isn't sufficient:
// after a step that leads to another window, it is never kMoved, because the position in this view's list
// doesn't change.
bool Walk(int32_t (BackForwardList::*go)()) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup);
  if (!view) return true;
  // This shared pointer keeps the history alive during the step, even if the view is closed by it.
  const std::shared_ptr<NavigationHistory> trail = GetNavigationHistory(view->window);
  // An error left over from an earlier command would otherwise look like a failure of this step.
  uikit::Brevio_SetError({});
  return (trail->backTrack.*go)() == BackForwardList::kMoved || !*uikit::Brevio_GetError();
}

// The view owns the result, so use it at once and don't keep it. It is null if there is no
// suitable view or the view has no history.
const NavigationHistory* ActiveTrail(uint32_t needs) {
  const tagTAVVIEW* view = TavView_GetActive(needs);
  return view ? view->trail.get() : nullptr;
}

// Without a document, nothing happens. ZRCTRL_FAILED gives a beep instead of a message and counts
// as handled, while other results go through CheckControlResult.
bool GoToLink(int32_t (*go)(ZWND document)) {
  const ZWND document = FocusedDocument();
  const int32_t result = document ? go(document) : ZRCTRL_OK;
  if (result != ZRCTRL_FAILED) return uikit::CheckControlResult(result);
  Desk_Beep();
  return true;
}

}  // namespace

void TavView_FollowLinkOnCtrlEnter(tagDOCUMENTKEY& key) {
  // Both modifiers are masked but only Ctrl may be set, so Ctrl+Shift+Enter is left alone.
  if (key.key != VK_RETURN || (Key_Modifiers() & (kCtrlModifier | kShiftModifier)) != kCtrlModifier) return;
  key.key = 0;
  // The command is posted, not run here, because following a link can close the document that is
  // still handling this key.
  Wnd_Post(Frame_GetWindow(), WM_COMMAND, CombineWords(msg::kCmdFollowLink, kFromAccelerator));
}

EXECUTE_PROC(TavView_DoFollowLink) {
  const ZWND document = FocusedDocument();
  const LinkCopy link = GetLinkAtCaret(document);
  if (!link) return true;
  OnLinkClicked(document, true);
  // The result isn't needed, because TavView_FollowLink shows its own error message.
  TavView_ExecuteLink(TavView_GetHwnd(), link.get(), PlaceOfLinkAtCaret(document), false);
  return true;
}

// Tests the size as GetLinkAtCaret does, where 0 means no link, but avoids copying the link for
// each update.
UPDATE_PROC(TavView_DoFollowLinkUI) {
  const ZWND document = FocusedDocument();
  return document && Document_GetLinkSize(document) != 0;
}

EXECUTE_PROC(TavView_DoGoBack) {
  return Walk(&BackForwardList::GoBack);
}

// Asks for the same kind of view as Walk, so that the command is available just when Walk would
// find a view to act on.
UPDATE_PROC(TavView_DoGoBackUI) {
  const NavigationHistory* trail = ActiveTrail(kNeedsNoPopup);
  return trail && trail->backTrack.CanGoBack();
}

EXECUTE_PROC(TavView_DoGoForward) {
  return Walk(&BackForwardList::GoForward);
}

UPDATE_PROC(TavView_DoGoForwardUI) {
  const NavigationHistory* trail = ActiveTrail(kNeedsNoPopup);
  return trail && trail->backTrack.CanGoForward();
}

EXECUTE_PROC(TavView_DoShowTrail) {
  const tagTAVVIEW* view = TavView_GetActive();
  if (!view) return true;
  // Held across the modal dialog, during which the view could be closed. For the same reason, the
  // view isn't used after the dialog returns.
  const std::shared_ptr<NavigationHistory> trail = GetNavigationHistory(view->window);
  const History::Entry entry =
      ShowTrailDialog(Frame_GetWindow(), view->infobaseFont ? &*view->infobaseFont : nullptr, trail->history);
  // The message below quotes the current error, which must therefore come from GoToEntry and not
  // from something earlier.
  uikit::Brevio_SetError({});
  // A null entry means that the user canceled, and -1 that the place couldn't be shown.
  if (!entry || trail->history.GoToEntry(entry) != -1) return true;
  return uikit::Brevio_Fail(msg::kCannotShowPlaceAgain, {std::string(uikit::Brevio_GetError())});
}

UPDATE_PROC(TavView_DoShowTrailUI) {
  const NavigationHistory* trail = ActiveTrail(kAnyView);
  return trail && !trail->history.GetEntries().empty();
}

EXECUTE_PROC(TavView_DoNextLink) {
  return GoToLink(Document_NextLink);
}

EXECUTE_PROC(TavView_DoPrevLink) {
  return GoToLink(Document_PrevLink);
}

}  // namespace reader
