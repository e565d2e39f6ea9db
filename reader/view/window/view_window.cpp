// The window procedure of views. Also keeps track of the active view.
#include "reader/view/window/view_window.h"

#include <algorithm>
#include <utility>

#include "controls/contents.h"
#include "controls/hit_list.h"
#include "controls/picture_and_object_pane.h"
#include "controls/reference.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/desktop.h"
#include "platform/desk/resources.h"
#include "platform/desk/window.h"
#include "reader/shell/extension_notifications.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/link_navigation.h"
#include "reader/view/resources/view.enu.h"
#include "reader/view/toolbar/query_boxes.h"
#include "reader/view/window/infobase_error_messages.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/base/locale_resources.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;

// Handles the life of a view window and the messages it receives, and decides whether a command
// may act on the active view. Creation stores the view in the window data, builds the controls,
// applies the defaults and sets isBuilt last. Until then, and again once destruction has begun,
// messages other than creation and destruction go to the default procedure. Activation messages
// maintain the pointer to the active view, from which TavView_GetActive starts when a command asks
// for a view that meets certain conditions.
constexpr uint32_t kViewIcon = 2;
constexpr int32_t kReferenceMargin = 10;
// Messages that a view posts to itself in OnActivate, to finish work after the activation. They
// arrive in OnMessage.
constexpr uint32_t kCheckQueryMessage = WM_USER + 1, kClosePopupsMessage = WM_USER + 2;

// Set and cleared only in OnActivate. OnDestroy sends the view a deactivation, so that the pointer
// doesn't outlive the view.
tagTAVVIEW* g_pActiveTavView = nullptr;
// The view that last received the focus, which is reported to extensions as the previous one when
// the focus moves on.
ZWND focusedView = nullptr;

// Stops at the first control that can't be created and records the error for it. The controls
// created so far are left to OnDestroy.
bool CreateControls(tagTAVVIEW* view) {
  const struct {
    ZWND* window;
    const char* windowClass;
    uint32_t error;
  } controls[] = {
      {&view->document, kDocumentClass, msg::kCannotCreateTextPane},
      {&view->contents, kContentsClass, msg::kCannotCreateContentsPane},
      {&view->hitList, kHitListClass, msg::kCannotCreateHitList},
      {&view->reference, kReferenceClass, msg::kCannotCreateReferenceStrip},
      {&view->object, kObjectClass, msg::kCannotCreateObjectPane},
  };
  for (const auto& [window, windowClass, error] : controls) {
    *window = Wnd_Create({.className = windowClass, .style = 0, .parent = view->window});
    if (!*window) return uikit::Brevio_Fail(error);
  }
  // Commands and selection checks use activeDocument rather than document, so it must be valid
  // from the start.
  view->activeDocument = view->document;
  Document_SetPaintObjectsInIdle(view->document, true);
  Document_SetMostTextWidth(view->document, kMaxTextWidth);
  Reference_SetMargin(view->reference, kReferenceMargin);
  return true;
}

// Returns false if creation fails, which makes the window procedure answer -1 and the window is
// destroyed. Without an infobase, no view has been allocated yet, so there is nothing to free.
bool OnCreate(ZWND window, const std::shared_ptr<tagTAV>* infobase) {
  if (!infobase) return false;
  // The window owns the view from Wnd_SetData on, and OnDestroy deletes it. That also covers the
  // failures below, which just return.
  auto* view = new tagTAVVIEW{.window = window,
                              .preferences = GetViewDefaults().preferences,
                              .infobase = *infobase,
                              .advancedHistory = QueryHistory(QueryHistory_Create()),
                              .naturalHistory = QueryHistory(QueryHistory_Create()),
                              .advancedComponent = Frame_GetAdvancedQueryComponent(),
                              .naturalComponent = Frame_GetNaturalLanguageQueryComponent()};
  Wnd_SetData(window, view);
  Wnd_SetIcon(window, Res_Picture(uikit::g_hinstResource->GetHandle(), kViewIcon));
  if (!CreateControls(view) || !TavView_CreateTabs(view)) return false;
  // The preferences, print options and margins are written into the controls, and they look up the
  // view through the window. So this must come after Wnd_SetData and CreateControls.
  TavView_ApplyPreferences(view);
  TavView_SetPrintOptions(window, GetViewDefaults().printOptions);
  TavView_SetPageMargins(window, GetViewDefaults().margins);
  if (!TavView_Init(view)) return false;

  const tagTABCTL tabs = GetViewDefaults().tabs;
  view->activeTab = 0;  // used if an extension prevents the default tab from being activated
  TavView_SetActiveView(window, tabs.defaultTab);
  TavView_ShowTabCtl(window, tabs.shown, tabs.style);
  TavView_InstallEventProcs(view);
  // Set last, because from here on messages reach OnMessage, which relies on the controls and the
  // active tab, and changed preferences become defaults.
  view->isBuilt = true;
  return true;
}

// Called when a view is destroyed, and also if creating it has failed.
void OnDestroy(tagTAVVIEW* view) {
  const ZWND window = view->window;
  // Determined before isBuilt is cleared below. Extensions hear nothing about a view that was
  // never completed, and OnClose sends its own notifications, so they aren't told twice.
  const bool tells = view->isBuilt && !view->wasCloseNotified;
  if (tells) ExtMgr_FirePreClose(window, false);
  const WaitCursor wait;
  TavView_RemoveTitlePage(view);
  // A view that wasn't completed must not change the defaults.
  if (view->isBuilt) TavView_StoreDefaultActivePanes(view);
  // Must be sent while isBuilt is still true, because otherwise the message would go to the
  // default procedure and the active view would remain set.
  if (g_pActiveTavView == view) Wnd_Send(window, FM_ACTIVATEDOC, false);
  if (focusedView == window) QueryTool_SetFont(std::nullopt);
  // From here on, messages caused by closing popups and destroying panes no longer reach
  // OnMessage, which would work with a view that is partly taken apart.
  view->isBuilt = false;
  Popup_CloseAllWithoutSaving(window);
  view->trail.reset();
  // Destroy all panes, including those that belong to extensions, because no window may access the infobase
  // after it has been closed.
  for (const ZWND child : Wnd_Children(window)) Wnd_Destroy(child);
  TavView_DestroyBinder(view);
  view->infobase.reset();
  if (tells) ExtMgr_FirePostClose(window, false);
  // Cleared before the view is deleted, so that messages that still arrive find no view instead of
  // a dangling pointer.
  Wnd_SetData(window, nullptr);
  delete view;
}

// Takes the window instead of the view, because the view is deleted when the window is destroyed,
// and the notifications after that still need the handle.
void OnClose(ZWND window) {
  ExtMgr_FirePreClose(window, false);
  // Set before the window can be destroyed, so that OnDestroy doesn't repeat the notifications.
  SetExtCloseNotificationFlag(window, true);
  if (TavView_CanClose(window, false)) {
    ViewSite_DestroyMDIChild(window);
    ExtMgr_FirePostClose(window, false);
  } else {
    // The view stays open, so the flag is withdrawn. If the view is destroyed in another way
    // later, OnDestroy must notify the extensions itself.
    SetExtCloseNotificationFlag(window, false);
  }
  // Sent whether the view was closed or not.
  ExtMgr_FireClose(window);
}

ZWND ActiveControl(const tagTAVVIEW* view) {
  return view->tabs[view->activeTab].activeControl;
}

void OnSetFocus(tagTAVVIEW* view) {
  // std::exchange hands over the previous view and records the new one in a single step. The
  // previous one is null the first time.
  ExtMgr_FireSetFocusTavWndChange(std::exchange(focusedView, view->window), view->window);
  if (ActiveControl(view)) Wnd_SetFocus(ActiveControl(view));
  QueryTool_SetFont(view->infobaseFont);
}

void ShowSelections(const tagTAVVIEW* view, bool show) {
  Document_SetShowSelection(view->document, show);
  Contents_SetShowSelection(view->contents, show);
  HitList_SetShowSelection(view->hitList, show);
}

// Handles both directions of FM_ACTIVATEDOC. Work that could show a message or close windows is
// posted, not done here.
void OnActivate(tagTAVVIEW* view, bool active) {
  if (active) {
    g_pActiveTavView = view;
    ViewSite_SetActiveView(view->window);
    ShowSelections(view, true);
    QueryTool_SetFont(view->infobaseFont);
    Frame_ResetToolBarControls(view->infobase.get());
    // Check the query later, because this may cause an error message, which must not appear before the view
    // is completely activated.
    if (view->lastQuery && view->lastQuery->isUnchecked) Wnd_Post(view->window, kCheckQueryMessage);
    if (Popup_GetHwnd()) Wnd_Post(view->window, kClosePopupsMessage);
  } else if (g_pActiveTavView == view) {
    g_pActiveTavView = nullptr;
    Frame_ResetToolBarControls(nullptr);
  }
}

// Passes the movement of a scroll bar on to the control it belongs to.
void OnScroll(tagTAVVIEW* view, ZWND barWindow, uint32_t code, int32_t position) {
  const auto bar = std::ranges::find(view->scrollBars, barWindow, &tagTAVVIEW::ScrollBar::window);
  // Bars that don't exist may have a null window, so a null handle could match one of them. It is
  // therefore rejected as well.
  if (!barWindow || bar == view->scrollBars.end() || code == SB_ENDSCROLL) return;
  // The two arrays run in parallel: the bar at index 2 belongs to the kind at index 2. Their order
  // must stay the same.
  const ScrollBarKind& kind = kScrollBarKinds[bar - view->scrollBars.begin()];
  const ZWND control = view->*kind.control;
  // SB_TOP and SB_BOTTOM carry no position, so the ends of the range are used. As both codes are
  // greater than SB_THUMBPOSITION, the std::min below turns them into a jump to that position.
  if (code == SB_TOP) position = bar->first;
  if (code == SB_BOTTOM) position = bar->last;
  if (Wnd_GetFocus() != control) Wnd_SetFocus(control);
  // Treat SB_THUMBTRACK like SB_THUMBPOSITION, so that the text scrolls while the user is dragging the scroll
  // box.
  kind.scroll(control, std::min(code, SB_THUMBPOSITION), position);
}

void OnButtonDown(tagTAVVIEW* view, ZPOINT point) {
  const ZWND window = view->window;
  // Tracking lasts until the user has finished dragging, and the view can be destroyed in the
  // meantime. So the handle is copied first and checked before the view is used again.
  if (PaneMgr_Track(view->tabs[view->activeTab].panes.get(), window, point) && Wnd_Exists(window)) {
    TavView_ReSizeControls(view);
    TavView_StoreDefaultPaneSizes(view);
  }
}

// Turning the wheel while holding down Shift goes back or forward.
void OnShiftWheel(tagTAVVIEW* view, int32_t delta) {
  // Fine wheels send fractions of a notch, which are added up. With a notch of 120, three messages
  // of -40 give -120 and go back once.
  view->wheelRemainder += delta;
  if (std::abs(view->wheelRemainder) < kWheelNotch) return;
  // The sum starts again at 0, so one message moves at most one step, however large its delta is.
  const bool back = std::exchange(view->wheelRemainder, 0) < 0;
  (back ? TavView_DoGoBack : TavView_DoGoForward)(nullptr, nullptr, 0);
}

void OnHelp(const tagTAVVIEW* view) {
  constexpr uint32_t kFirstTopic = 10422;  // the string ID of the first help topic; the topics are in the
                                           // order of the KX_CONTROL_ values
  const int32_t control = TavView_GetActiveCtlID(view->window, view->activeTab);
  // A control with the ID 2 opens topic 10424. A negative ID means that there is no topic to show.
  if (control >= 0) uikit::Help(uikit::kHelpForText, kFirstTopic + control);
}

// Returns null if the point is outside all panes of the active tab, for example on the border
// between two of them.
ZWND ControlAt(const tagTAVVIEW* view, ZPOINT onScreen) {
  const tagTAVVIEW::Tab& tab = view->tabs[view->activeTab];
  const ZPOINT point = Wnd_FromScreen(view->window, onScreen);
  for (int32_t pane = 0; pane < PaneMgr_GetCount(tab.panes.get()); ++pane) {
    if (PaneMgr_GetRect(tab.panes.get(), pane).Contains(point)) return GetPaneControl(tab, pane);
  }
  return nullptr;
}

const tagPZRMENU* GetContextMenu(const tagTAVVIEW* view, ZWND control) {
  if (control == view->contents) return TavView_GetMenu(kContentsContextMenu);
  if (control == view->hitList) return TavView_GetMenu(kHitListContextMenu);
  if (control != view->document) return nullptr;
  // An object is checked before a table, so a selected object inside a table gets the object menu.
  return TavView_GetMenu(Document_IsSelObject(control)        ? kDocumentObjectContextMenu
                         : Document_IsSelWithinTable(control) ? kDocumentTableContextMenu
                                                              : kDocumentContextMenu);
}

void OnContextMenu(const tagTAVVIEW* view, ZPOINT point) {
  // The keyboard sends -1 for both coordinates. The menu then belongs to the active control and
  // opens near its center, as there is no mouse position.
  const bool byKey = point == ZPOINT{-1, -1};
  const ZWND control = byKey ? ActiveControl(view) : ControlAt(view, point);
  if (!control || control == view->reference) return;
  if (byKey) point = Wnd_GetScreenRect(control).Center() - ZPOINT{20, 40};
  // The focus moves before the menu is chosen and shown, so that its commands act on the control
  // that was clicked.
  if (Wnd_GetFocus() != control) Wnd_SetFocus(control);
  if (const tagPZRMENU* menu = GetContextMenu(view, control)) Frame_ShowContextMenu(*menu, point);
}

// Returns nullopt for messages that the default window procedure must handle.
std::optional<intptr_t> OnMessage(tagTAVVIEW* view, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  const uikit::CPaneMgr* panes = view->tabs[view->activeTab].panes.get();
  switch (message) {
    case WM_SIZE:
      TavView_ReSizeControls(view);
      break;
    case WM_SETFOCUS:
      OnSetFocus(view);
      break;
    case WM_PAINT:
      PaneMgr_Draw(panes, GetPaintSurface(wparam));
      break;
    case WM_MOUSEMOVE:
      PaneMgr_SetCursor(panes, view->window, GetPointParam(lparam));
      break;
    case WM_MOUSELEAVE:
      Wnd_SetCursor(view->window, Cursor::kArrow);
      break;
    case WM_LBUTTONDOWN:
      OnButtonDown(view, GetPointParam(lparam));
      break;
    case WM_MOUSEWHEEL:
      // Without Shift, or while TavView_GetActive refuses because a popup is open, the wheel is
      // left to the default procedure.
      if (!(wparam & MK_SHIFT) || !TavView_GetActive(kNeedsNoPopup)) return std::nullopt;
      OnShiftWheel(view, GetWheelDelta(wparam));
      break;
    case WM_HSCROLL:
    case WM_VSCROLL:
      OnScroll(view, reinterpret_cast<ZWND>(lparam), LowWord(wparam), GetScrollPosition(wparam));
      break;
    case WM_CONTEXTMENU:
      OnContextMenu(view, GetPointParam(lparam));
      break;
    case WM_HELP:
      // The result 1 says that the help request has been handled.
      return OnHelp(view), 1;
    case WM_TIMER:
      TavView_RemoveTitlePage(view);
      break;
    case WM_CLOSE:
      OnClose(view->window);
      break;
    case kCheckQueryMessage:
      if (!TavView_CheckLastQuery(view)) uikit::Brevio_ErrorMessageBox(view->window);
      break;
    case kClosePopupsMessage:
      Popup_CloseInOtherViews(view->window);
      break;
    case FM_QUERYENDSESSION:
      return TavView_CanClose(view->window, true);
    case FM_ACTIVATEDOC:
      OnActivate(view, wparam);
      break;
    case FM_ACTIVATEAPP:
      ShowSelections(view, wparam);
      break;
    case FM_IDLE:
      // Without an infobase there is nothing to update, and false is returned, as for an update
      // that reports no more work.
      if (!view->infobase) return false;
      return view->window == ViewSite_GetActiveView() ? TavView_UpdateWhenIdle(view)
                                                      : TavView_UpdateInactiveWhenIdle(view);
    case FM_GETMENU:
      return reinterpret_cast<intptr_t>(TavView_GetMenu(view->window, ActiveControl(view)));
    default:
      return std::nullopt;
  }
  // An answer of 0 means handled, unlike nullopt, which passes the message on.
  return 0;
}

// Returns the window on which commands act: a pane of the view, or the text of the topmost popup. If the
// focus is outside the view, for example in the search box, returns the window that has the focus. While the
// frame determines which commands to offer, however, returns the pane that would receive the focus.
ZWND GetCommandTarget(const tagTAVVIEW& view) {
  const ZWND focus = Wnd_GetFocus();
  const bool isInView = Wnd_IsWithin(focus, view.window);
  if (Popup_GetHwnd()) {
    // A click on a menu moves the focus to the frame or the view, which can't use it while a popup is open.
    const bool isInPopup = isInView || focus == Frame_GetWindow() || Frame_IsOfferingCommands();
    // With a popup open, commands go to activeDocument instead of the pane that has the focus.
    return isInPopup ? view.activeDocument : focus;
  }
  // Opening a menu can take the focus out of the view. The commands are then judged by the pane
  // that gets the focus back.
  return Frame_IsOfferingCommands() && !isInView ? ActiveControl(&view) : focus;
}

// Checks whether the view meets the conditions in `needs`. If it doesn't, returns the string ID of the
// reason, or 0 if no message should be shown. Returns nullopt if all conditions are met.
std::optional<uint32_t> FindUnmetNeed(const tagTAVVIEW& view, uint32_t needs) {
  const ZWND popup = Popup_GetHwnd(), target = GetCommandTarget(view);
  // Writing in a note requires the right to notes, and writing elsewhere the right to change
  // records. In the two rows for this, the one that doesn't apply counts as met.
  const bool editsNote = Popup_GetType(popup) == kNotePopup;
  const struct {
    uint32_t need;
    bool isMet;
    uint32_t text;
  } conditions[] = {
      {kNeedsOlderFormat, view.version < kCurrentFormat, msg::kOnlyOlderFormat},
      {kNeedsCurrentFormat, view.version >= kCurrentFormat, msg::kOnlyCurrentFormat},
      {kNeedsNoPopup, !popup, msg::kClosePopupFirst},
      {kNeedsWriteable, view.editing != EditingState::kNever, msg::kInfobaseIsReadOnly},
      {kNeedsWriteable, !editsNote || (view.security & TAV_RIGHT_NOTES), msg::kRequiresNoteRight},
      {kNeedsWriteable, editsNote || (view.security & TAV_RIGHT_WRITE), msg::kRequiresRecordRight},
      {kNeedsHighlighterRight, (view.security & TAV_RIGHT_HIGHLIGHTERS) != 0, msg::kRequiresHighlighterRight},
      {kNeedsBookmarkRight, (view.security & TAV_RIGHT_BOOKMARKS) != 0, msg::kRequiresBookmarkRight},
      {kNeedsNoteRight, (view.security & TAV_RIGHT_NOTES) != 0, msg::kRequiresNoteRight},
      {kNeedsDocumentFocus, target == view.activeDocument, 0},
      {kNeedsContentsFocus, target == view.contents, 0},
      {kNeedsHitListFocus, target == view.hitList, 0},
      {kNeedsObjectFocus, target && target == view.object, 0},
  };
  // The first unmet row decides the message. If a command needs both no popup and a writeable
  // infobase, an open popup is reported first.
  for (const auto& [need, isMet, text] : conditions) {
    if ((needs & need) && !isMet) return text;
  }
  return std::nullopt;
}

}  // namespace

// Lets OnMessage answer only while isBuilt is set. Before creation and after OnDestroy the window
// has no data, so the default procedure handles everything.
intptr_t TavView_WindowProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  if (message == WM_CREATE) {
    const void* infobase = reinterpret_cast<const WindowSpec*>(lparam)->param;
    return OnCreate(window, static_cast<const std::shared_ptr<tagTAV>*>(infobase)) ? 0 : -1;
  }
  tagTAVVIEW* view = Wnd_GetDataAs<tagTAVVIEW>(window);
  if (view && message == WM_DESTROY) return OnDestroy(view), 0;
  if (view && view->isBuilt) {
    if (const std::optional<intptr_t> answer = OnMessage(view, message, wparam, lparam)) return *answer;
  }
  return ViewSite_DefMDIChildProc(window, message, wparam, lparam);
}

tagTAVVIEW* TavView_GetViewData(ZWND view) {
  // The class is checked first, because the data of another kind of window would be misread as a
  // view. Callers may therefore pass other windows and get null.
  return Wnd_IsClass(view, kViewClass) ? Wnd_GetDataAs<tagTAVVIEW>(view) : nullptr;
}

tagTAVVIEW* TavView_GetActive(uint32_t needs, bool showMessage) {
  tagTAVVIEW* view = g_pActiveTavView;
  if (!view || !view->infobase) return nullptr;
  // kAnyView skips the conditions, but the infobase must be open even then.
  const std::optional<uint32_t> refusal = needs == kAnyView ? std::nullopt : FindUnmetNeed(*view, needs);
  if (!refusal) return view;
  // A reason of 0 stays silent even if messages are wanted, as with a command that needs the focus
  // in another pane.
  if (showMessage && *refusal != 0) {
    std::string text = uikit::FormatResourceString(*refusal, {GetUnambiguousTitle(view->infobase.get())});
    if (*refusal == msg::kInfobaseIsReadOnly) {
      if (const std::string reason = FindLaterVersionMessage(view); !reason.empty()) text = reason;
    }
    constexpr uint32_t kFirstMissingRight = msg::kInfobaseIsReadOnly;
    // Relies on the order of the string IDs: the IDs from kInfobaseIsReadOnly upward must be those
    // about missing rights. A new message placed among them would get the advice as well.
    if (view->editing == EditingState::kNever && *refusal >= kFirstMissingRight)
      text += GetShadowAdvice(view);
    Dlg_MessageBox(nullptr, text, uikit::Brevio_GetTitle(), kIconWarning);
  }
  return nullptr;
}

bool IsSelectionOK(const tagTAVVIEW* view) {
  // While the pen is on, a selection doesn't count. Otherwise the active document is asked, which
  // may be the text of a popup.
  return !(view->penFlags & kPenOn) && Document_IsSelection(view->activeDocument);
}

ZWND TavView_GetHwnd() {
  return g_pActiveTavView ? g_pActiveTavView->window : nullptr;
}

void TavView_SetExtStatusText(ZWND window, const char* text) {
  // Null removes the text, while an empty string is kept as a text of its own.
  if (tagTAVVIEW* view = TavView_GetViewData(window))
    view->extStatusText = text ? std::optional<std::string>(text) : std::nullopt;
}

void SetExtCloseNotificationFlag(ZWND window, bool told) {
  // Does nothing if the view has already been destroyed, because the window then has no view data.
  if (tagTAVVIEW* view = TavView_GetViewData(window)) view->wasCloseNotified = told;
}

}  // namespace reader
