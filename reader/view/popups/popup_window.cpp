// Popup windows. Only the topmost popup accepts input.
#include <algorithm>
#include <ranges>
#include <utility>

#include "platform/desk/common_dialogs.h"
#include "platform/desk/desktop.h"
#include "platform/desk/drawing.h"
#include "platform/desk/keys.h"
#include "platform/desk/main_window.h"
#include "platform/desk/window.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/keyboard_input_routing.h"
#include "reader/view/popups/popup_placement.h"
#include "reader/view/popups/text_popup_state.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;
using Popup = std::shared_ptr<tagPOPUP>;

constexpr char kPopupClass[] = "Brixa Popup";
constexpr int32_t kDocumentId = 229;
constexpr uint32_t kHelpTopic = 10013;
// These messages are posted, so their work starts only after the current call has returned to the
// message loop.
constexpr uint32_t kShowHitMessage = WM_USER + 1, kFollowLinkMessage = WM_USER + 2;

// All open popups. The topmost one is the last.
std::vector<Popup>& Popups() {
  // Allocated once and never deleted, so no destructor runs on the list when the program exits.
  static auto& popups = *new std::vector<Popup>;
  return popups;
}

// Returns a shared pointer, not a reference into the list. The caller's copy keeps the record
// alive even if the popup is destroyed and removed meanwhile. Null if the window isn't an open
// popup.
Popup Find(ZWND window) {
  const auto found = std::ranges::find(Popups(), window, &tagPOPUP::window);
  return found == Popups().end() ? nullptr : *found;
}

void OnKey(const tagPOPUP& popup, tagDOCUMENTKEY& key) {
  // Posted, because closing at once could destroy the document while it is still reporting this
  // key.
  if (key.key == VK_ESCAPE) Wnd_Post(popup.window, WM_CLOSE);
  TavView_FollowLinkOnCtrlEnter(key);
}

// The meaning of `first` and `second` depends on `code`, so `click` may only be used for click and
// hit events. Returns false for events that aren't handled here.
int32_t OnDocumentEvent(void* window, uint32_t code, uintptr_t first, uintptr_t second) {
  const Popup popup = Find(static_cast<ZWND>(window));
  if (!popup) return false;
  const auto* click = reinterpret_cast<const tagDOCUMENTLINKCLICK*>(first);
  // If links open on a single click, this is true for a click and false for a double click.
  // Otherwise it is the other way round.
  const bool isFollowed = TavView_GetSingleClickLinks(popup->view) == (code == DOCUMENT_EVENT_CLICK);
  switch (code) {
    case DOCUMENT_EVENT_CLICK:
    case DOCUMENT_EVENT_DOUBLECLICK:
      click ? OnLinkClicked(popup->document, isFollowed) : OnTextClicked(popup->document);
      if (!click || !isFollowed) break;
      // The link is followed after this event has returned, so the record keeps its own copy. A
      // later click replaces one that is still pending.
      popup->pending = {TavView_CopyLink(*click->link), click->rect, click->kind};
      Wnd_Post(popup->window, kFollowLinkMessage);
      break;
    case DOCUMENT_EVENT_KEYDOWN:
      OnKey(*popup, *reinterpret_cast<tagDOCUMENTKEY*>(first));
      break;
    case DOCUMENT_EVENT_TYPED:
      // Here `first` points to the typed bytes and `second` is their number.
      return HandleTypedText(popup->view, popup->document, {reinterpret_cast<const char*>(first), second});
    case DOCUMENT_EVENT_SELECTED:
      OnTextClicked(popup->document);
      break;
    case DOCUMENT_EVENT_ERROR:
      TavView_ReportDocumentError(popup->document, static_cast<int32_t>(first), second != 0);
      break;
    case DOCUMENT_EVENT_HITLINK:
      if (click) TavView_OpenHitPopup(popup->view, *click, second != 0);
      break;
    default:
      return false;
  }
  return true;
}

// Leaves a margin above the document, because its first line would otherwise touch the title bar.
void LayOut(const tagPOPUP& popup) {
  ZRECT inside = Wnd_GetClientRect(popup.window);
  // The limit keeps the rectangle from turning upside down in a window that is lower than the
  // margin.
  inside.top = std::min(inside.top + kPopupMargin, inside.bottom);
  Wnd_Move(popup.document, inside);
}

void ShowContextMenu(ZWND window, ZPOINT point) {
  // A point of (-1, -1) means that the menu was requested with the keyboard. It then opens at the
  // center of the popup.
  const bool byKeyboard = point == ZPOINT{-1, -1};
  if (const tagPZRMENU* menu = TavView_GetMenu(kPopupMenu))
    Frame_ShowContextMenu(*menu, byKeyboard ? Wnd_GetScreenRect(window).Center() : point);
}

// Called when the popup's child windows, including the document, have already been destroyed.
void OnPopupDestroyed(const Popup& popup) {
  if (popup->binder) Tav_DestroyBinder(popup->binder);
  // `popup` refers to the copy that PopupProc holds, so the record can still be used after this.
  std::erase(Popups(), popup);
  Wnd_IgnoreInput(popup->covered, false);
  // The view's data may already be gone, and then there is no state to reset.
  if (!TavView_GetViewData(popup->view)) return;
  TavView_SetPopupHit(popup->view, kNoPopupHit);
  TavView_SetActiveDocumentCtl(popup->view, popup->source);
}

intptr_t PopupProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  const Popup popup = Find(window);
  // Messages that arrive before CreateWindows has added the record, or after OnPopupDestroyed has
  // removed it, get the default handling.
  if (!popup) return Wnd_CallDefault(window, message, wparam, lparam);
  switch (message) {
    case WM_SIZE:
      LayOut(*popup);
      break;
    case WM_PAINT:
      // Fill the margin above the document in white, which is also the background color of the document.
      Draw_Fill(GetPaintSurface(wparam), GetPaintRect(lparam), kWhite);
      break;
    case WM_SETFOCUS:
      Wnd_SetFocus(popup->document);
      break;
    case WM_CLOSE:
      Popup_Close(window);
      break;
    case WM_NCDESTROY:
      OnPopupDestroyed(popup);
      break;
    case WM_CONTEXTMENU:
      ShowContextMenu(window, GetPointParam(lparam));
      break;
    case WM_HELP:
      uikit::Help(uikit::kHelpForDialog, kHelpTopic);
      break;
    case kShowHitMessage:
      // Any other value, such as kNoPopupHit, leaves the position unchanged.
      if (wparam == kFirstPopupHit) Document_FirstHit(popup->document);
      if (wparam == kLastPopupHit) Document_LastHit(popup->document);
      break;
    case kFollowLinkMessage:
      // Empties `pending` before following the link. If two clicks have posted two messages, the
      // second message finds nothing, and the link stays alive in `click` during the call.
      if (const auto click = std::exchange(popup->pending, std::nullopt))
        TavView_FollowLink(popup->view, {click->link.get(), click->rect, click->kind});
      break;
    default:
      return Wnd_CallDefault(window, message, wparam, lparam);
  }
  return 0;
}

bool CreateWindows(const Popup& popup, ZWND owner, bool readOnly) {
  popup->window =
      Wnd_Create({.className = kPopupClass, .style = 0, .parent = owner, .kind = WindowKind::kTool});
  if (!popup->window) return false;
  // Must come before the document is created and the content is loaded: PopupProc finds the record
  // only through this list, and so does the cleanup if a later step fails.
  Popups().push_back(popup);
  const ZWND document = popup->document = Wnd_Create({.className = kDocumentClass,
                                                      .style = WS_VISIBLE | WS_VSCROLL,
                                                      .parent = popup->window,
                                                      .id = kDocumentId});
  Document_SetZoom(document, 100);
  Document_SetShowHidden(document, TavView_IsHiddenTextVisible(popup->view));
  Document_SetShowCodes(document, TavView_AreCodesVisible(popup->view));
  Document_SetMargin(document, kPopupMargin);
  popup->isReadOnly = readOnly;
  // Works through the list of popups, so the record must be listed and have its document and
  // `isReadOnly` by now.
  Popup_UpdateReadOnlyState(popup->view);
  // If the user doesn't want to keep the changes in an end note, all of them are undone.
  Document_SetUndoLevels(document, popup->kind == kEndNotePopup
                                       ? UINT32_MAX
                                       : static_cast<uint32_t>(TavView_GetUndoLevels(popup->view)));
  return document != nullptr;
}

void Show(tagPOPUP& popup, const ZRECT& linkOnScreen) {
  // Unless a search has opened the popup, the user wants to write in it, so typed letters must go into its
  // text.
  if (TavView_GetPopupHit(popup.view) == kNoPopupHit) OnTextClicked(popup.document);
  // In the order of PopupKind, like the names in GetPopupKindName.
  constexpr const char* kIcons[] = {"note", "edit-comment", "tag", "insert-endnote"};
  Wnd_SetIcon(popup.window, Picture::FromTheme(kIcons[popup.kind - kNotePopup]));
  Wnd_SetText(popup.window, popup.caption);
  Wnd_Move(popup.window,
           CalcPopupRect(popup.storedSize.ToPixels(), linkOnScreen, Desk_WorkAreaAt(linkOnScreen.Center())));
  // Saving compares the window with this size. If the stored width was 800 pixels but the screen
  // only had room for 700, an untouched window still saves the stored size, not 700.
  popup.openedSize = Wnd_GetClientRect(popup.window).Size();
  // Set only after the content has been loaded, so OnDocumentEvent doesn't receive events from
  // loading.
  Document_SetEventHandler(popup.document, OnDocumentEvent, popup.window);
  TavView_SetActiveDocumentCtl(popup.view, popup.document);
  Wnd_Show(popup.window);
  Wnd_RedirectInput(popup.covered, popup.window);
  Wnd_Activate(popup.window);
  Wnd_SetFocus(popup.document);
  Wnd_Post(popup.window, kShowHitMessage, static_cast<uintptr_t>(TavView_GetPopupHit(popup.view)));
}

// Checks the documents that contain the links, from the oldest popup up to and including `window`,
// but not the document inside `window`. For the second of three popups, these are the sources of
// the first and second. False if `window` isn't a popup.
bool HasHitBelow(ZWND window, int32_t (*hasHit)(ZWND document)) {
  const auto found = std::ranges::find(Popups(), window, &tagPOPUP::window);
  return found != Popups().end() && std::any_of(Popups().begin(), found + 1, [&](const Popup& popup) {
           return hasHit(popup->source) != 0;
         });
}

}  // namespace

bool Popup_Register() {
  Wnd_RegisterClass({.name = kPopupClass, .procedure = PopupProc});
  return true;
}

// Creates the record, its windows and its content in this order, and shows the popup only when all
// have succeeded.
bool Popup_ExecuteLink(ZWND view, ZWND source, const TextAnchor& words, const tagTAVLINKA& link,
                       const tagTAVID* style, const ZRECT& place, bool readOnly) {
  using common::LinkType;
  const auto popup = std::make_shared<tagPOPUP>();
  popup->link = TavView_CopyLink(link);
  const std::optional<common::LinkData> data = common::ReadLinkData(*popup->link);
  if (!data) return FailToFollowLink(popup->link->typeName);
  popup->data = *data;
  // Every type other than the two popup types is treated as an end note. Only the pointer `style`
  // is tested, so an all-zero style still makes a link popup and not a note.
  popup->kind = data->type == LinkType::kNamedPopup ? kNamedPopup
                : data->type != LinkType::kPopup    ? kEndNotePopup
                : style                             ? kLinkPopup
                                                    : kNotePopup;
  if (style) popup->style = *style;
  popup->view = view;
  popup->source = source;
  popup->anchor = words;

  // Read before CreateWindows, which makes the new popup the topmost one.
  const ZWND older = Popup_GetHwnd();
  popup->covered = older ? older : Mdi_ClientWindow(Frame_GetWindow());
  if (!CreateWindows(popup, older ? older : Frame_GetWindow(), readOnly) || !LoadPopupContent(*popup)) {
    // Destroying the window also runs OnPopupDestroyed, which removes the record and destroys a
    // binder that was already created.
    Wnd_Destroy(popup->window);
    return false;
  }
  Show(*popup, Wnd_ToScreen(source, place));
  return true;
}

// Closes all newer popups first: with A, B and C open, closing A closes C, then B, then A. If one
// refuses, it and those below it stay open, but those already closed don't come back. A window
// that isn't an open popup counts as closed.
bool Popup_Close(ZWND window) {
  const Popup popup = Find(window);
  if (!popup) return true;
  while (Popup_GetHwnd() != window) {
    if (!Popup_Close(Popup_GetHwnd())) return false;
  }
  // Do nothing if the popup is already asking the user whether to save it.
  if (std::exchange(popup->isClosing, true)) return false;
  const bool mayClose = CanClose(*popup);
  // Reset in any case, so that the user can try again after cancelling.
  popup->isClosing = false;
  if (!mayClose) return false;
  Wnd_Destroy(window);
  // The record has left the list by now. Only the local `popup` keeps it and its `source`
  // available.
  OnTextAnnotated(popup->source);
  Wnd_Activate(popup->source);
  Wnd_SetFocus(popup->source);
  return true;
}

bool Popup_CloseAll() {
  // The first popup is the oldest, so closing it closes all the others too.
  return Popups().empty() || Popup_Close(Popups().front()->window);
}

// Does nothing if the topmost popup belongs to the active view, or if another view has become
// active in the meantime.
void Popup_CloseInOtherViews(ZWND activeView) {
  if (Popups().empty() || Popups().back()->view == activeView || TavView_GetHwnd() != activeView) return;
  const ZWND view = Popups().back()->view;
  Mdi_Activate(view);  // shows the text of the popup if the user is asked whether to save it
  if (Popup_CloseAll()) {
    Mdi_Activate(activeView);
  } else if (Mdi_State(view) == WindowState::kMinimized) {
    // The popup stays open and so does its view, which must not remain minimized.
    Mdi_SetState(view, WindowState::kNormal);
  }
}

// A popup opened as read-only stays so even if its view allows editing. Without view data, nothing
// changes.
void Popup_UpdateReadOnlyState(ZWND view) {
  const tagTAVVIEW* const record = TavView_GetViewData(view);
  for (const Popup& popup : Popups()) {
    if (popup->view == view && record)
      Document_SetReadOnly(popup->document, popup->isReadOnly || record->editing != EditingState::kAllowed);
  }
}

// Destroys popups from the top down until the view has none left, so a popup of another view that
// lies above them is destroyed too.
void Popup_CloseAllWithoutSaving(ZWND view) {
  while (std::ranges::find(Popups(), view, &tagPOPUP::view) != Popups().end()) Wnd_Destroy(Popup_GetHwnd());
}

ZWND Popup_GetHwnd() {
  return Popups().empty() ? nullptr : Popups().back()->window;
}

ZWND Popup_GetDocumentHwnd(ZWND window) {
  const Popup popup = Find(window);
  return popup ? popup->document : nullptr;
}

int32_t Popup_GetType(ZWND window) {
  const Popup popup = Find(window);
  return popup ? popup->kind : 0;
}

std::string Popup_GetCaption(ZWND window) {
  const Popup popup = Find(window);
  return popup ? popup->caption : "";
}

// Changes only the record and the title bar. CanClose later asks whether to save the caption.
// Setting the same caption again doesn't count as a change.
void Popup_SetCaption(ZWND window, const std::string& caption) {
  const Popup popup = Find(window);
  if (!popup || popup->caption == caption) return;
  popup->caption = caption;
  popup->isCaptionChanged = true;
  Wnd_SetText(window, caption);
}

// The caption is saved in the link, so there must be an anchor to find that link again. A named
// popup shows the name of its object instead.
bool Popup_CanSetCaption(ZWND window) {
  const Popup popup = Find(window);
  return popup && popup->anchor && popup->kind != kNamedPopup;
}

bool Popup_EnumDocumentWindows(const std::function<bool(ZWND document)>& proc) {
  // Iterates over a copy, so `proc` may open or close popups without invalidating the loop.
  const std::vector<Popup> popups = Popups();
  return std::ranges::all_of(popups | std::views::reverse, proc, &tagPOPUP::document);
}

bool Popup_IsNextHitParent(ZWND popup) {
  return HasHitBelow(popup, Document_IsNextHit);
}

bool Popup_IsPrevHitParent(ZWND popup) {
  return HasHitBelow(popup, Document_IsPrevHit);
}

}  // namespace reader
