// The tabs of a view, the controls in their panes, and the scroll bars and ruler next to these controls.
#include <algorithm>
#include <utility>

#include "controls/contents.h"
#include "controls/hit_list.h"
#include "controls/picture_and_object_pane.h"
#include "controls/ruler.h"
#include "platform/desk/window.h"
#include "reader/shell/extension_notifications.h"
#include "reader/shell/main_window_api.h"
#include "reader/shell/resources/frame.enu.h"
#include "reader/view/tabs/tab_strip.h"
#include "reader/view/window/view_window.h"
#include "uikit/base/locale_resources.h"
#include "uikit/error/current_error.h"

namespace reader {

using namespace desk;
using namespace uikit;

// The position of a row is also the position of its bar in `tagTAVVIEW::scrollBars`, so both must
// keep the same order. The hit list has no horizontal row, so a request for such a bar finds
// nothing.
const std::array<ScrollBarKind, kScrollBarCount> kScrollBarKinds = {{
    {&tagTAVVIEW::document, true, &tagINFOBASEPREF::documentVScroll, Document_VScroll},
    {&tagTAVVIEW::document, false, &tagINFOBASEPREF::documentHScroll, Document_HScroll},
    {&tagTAVVIEW::contents, true, &tagINFOBASEPREF::contentsVScroll, Contents_VScroll},
    {&tagTAVVIEW::contents, false, &tagINFOBASEPREF::contentsHScroll, Contents_HScroll},
    {&tagTAVVIEW::hitList, true, &tagINFOBASEPREF::hitListVScroll, HitList_VScroll},
    {&tagTAVVIEW::object, true, &tagINFOBASEPREF::objectVScroll, Object_VScroll},
    {&tagTAVVIEW::object, false, &tagINFOBASEPREF::objectHScroll, Object_HScroll},
}};

namespace {

// Indexed by KX_CONTROL_ values.
constexpr ZWND tagTAVVIEW::*kControls[] = {&tagTAVVIEW::document, &tagTAVVIEW::contents,
                                           &tagTAVVIEW::reference, &tagTAVVIEW::hitList, &tagTAVVIEW::object};

// Returns null for a window without view data and for any index outside the tabs, including -1.
// `TavView_ActivateTextInsteadOfEmptyLists` relies on this to end its loop.
tagTAVVIEW::Tab* FindTab(ZWND window, int32_t tab) {
  tagTAVVIEW* view = TavView_GetViewData(window);
  return view && tab >= 0 && tab < std::ssize(view->tabs) ? &view->tabs[tab] : nullptr;
}

// Finds the row in `kScrollBarKinds`, whether or not the bar exists at the moment. A null control
// is refused first, because it would otherwise match a member of the view that is still null.
int32_t FindScrollBar(const tagTAVVIEW* view, ZWND control, bool vertical) {
  for (int32_t i = 0; view && control && i < kScrollBarCount; ++i) {
    if (view->*kScrollBarKinds[i].control == control && kScrollBarKinds[i].vertical == vertical) return i;
  }
  return -1;
}

// Returns null if the scroll bar isn't visible.
ZWND GetScrollBar(const tagTAVVIEW* view, ZWND control, bool vertical) {
  const int32_t index = FindScrollBar(view, control, vertical);
  return index < 0 ? nullptr : view->scrollBars[index].window;
}

// Reserves a strip next to the control in every tab, for a scroll bar or the ruler. If `thickness` is 0,
// removes the strip.
void SetStrip(tagTAVVIEW* view, ZWND control, PaneSide side, int32_t thickness) {
  // Each tab has its own pane manager, but they share the controls, so the strip must change in
  // all of them. The old strip goes first, so that a new thickness replaces it.
  for (const tagTAVVIEW::Tab& tab : view->tabs) {
    PaneMgr_DelAttachment(tab.panes.get(), FindPane(tab, control), side);
    if (thickness > 0) PaneMgr_AddAttachment(tab.panes.get(), FindPane(tab, control), side, thickness);
  }
  TavView_ReSizeControls(view);
}

// Moves before it shows, so that a hidden window doesn't appear for a moment in its old place.
// `PlacePane` also passes null here if there is no vertical bar.
void Place(ZWND window, const ZRECT& place) {
  Wnd_Move(window, place);
  Wnd_Show(window);
}

// Lays out one pane of the active tab from the rectangles that its pane manager has computed.
// `PaneMgr_SetPos` must therefore have run for the current size, as in `TavView_ReSizeControls`.
void PlacePane(const tagTAVVIEW* view, const tagTAVVIEW::Tab& tab, int32_t pane) {
  const ZWND control = GetPaneControl(tab, pane);
  const auto strip = [&](PaneSide side) { return PaneMgr_GetAttachmentRect(tab.panes.get(), pane, side); };
  Place(control, PaneMgr_GetRect(tab.panes.get(), pane));
  if (control == view->document) Place(view->ruler, strip(kPaneTop));
  ZRECT verticalRect = strip(kPaneRight);
  if (const ZWND horizontalBar = GetScrollBar(view, control, false)) {
    Place(horizontalBar, strip(kPaneBottom));
    // Leaves the corner free where both bars would meet. If the right strip runs from 0 to 300 and
    // the bottom strip is 17 high, the vertical bar ends at 283. In a pane lower than that strip,
    // its height becomes 0 and not negative.
    verticalRect.bottom = std::max(verticalRect.top, verticalRect.bottom - strip(kPaneBottom).Height());
  }
  Place(GetScrollBar(view, control, true), verticalRect);
}

// The scroll bars are children of the view and not of the control, so hiding the control alone
// would leave them on the screen.
void HidePane(const tagTAVVIEW* view, ZWND control) {
  for (const ZWND window : {control, GetScrollBar(view, control, true), GetScrollBar(view, control, false)})
    Wnd_Show(window, false);
  if (control == view->document) Wnd_Show(view->ruler, false);
}

// Places the strip of tabs, and returns the area that remains for the panes.
ZRECT PlaceTabs(const tagTAVVIEW* view) {
  // With a client height of 600 and tabs 25 high, tabs at the top take 0 to 25 and leave 25 to
  // 600. At the bottom they take 575 to 600. The limits keep both areas inside a window that is
  // lower than the tabs.
  ZRECT panes = Wnd_GetClientRect(view->window), tabs = panes;
  if (!view->tabCtl) return panes;
  if (view->tabSettings.style & TMS_TOP) {
    panes.top = tabs.bottom = std::min(panes.bottom, TabMgr_GetHeight());
  } else {
    panes.bottom = tabs.top = std::max(0, panes.bottom - TabMgr_GetHeight());
  }
  Wnd_Move(view->tabCtl, tabs);
  return panes;
}

// Cuts an icon out of an extension's picture "TABS". Light gray pixels become transparent.
Picture CreateBitmapEx(void* module, int32_t index) {
  constexpr ZSIZE kCell{16, 15};
  constexpr uint32_t kLightGrey = 0xFFC0C0C0;
  if (!module) return {};
  const Picture strip = Picture::FromBytes(ResourceModule(module, nullptr).Table("TABS"));
  const ZSIZE size = strip.Size();
  // The division ignores an incomplete icon at the end: a strip 40 wide has the indexes 0 and 1
  // only. A picture of size 0 has no valid index, so nothing is read from it.
  if (index < 0 || index >= size.width / kCell.width || size.height < kCell.height) return {};
  const std::vector<uint32_t> all = strip.Pixels();
  std::vector<uint32_t> cell;
  for (int32_t y = 0; y < kCell.height; ++y) {
    // The pixels are stored row by row across the whole strip. In a strip 48 wide, row 1 of icon 2
    // begins at 1 * 48 + 2 * 16 = 80.
    const auto row = all.begin() + y * size.width + index * kCell.width;
    std::replace_copy(row, row + kCell.width, std::back_inserter(cell), kLightGrey, 0u);
  }
  return Picture::FromPixels(kCell, cell);
}

// For the reader's own tabs, `imageIndex` is a position in `kOwn`, so the order of these names
// matters. For other modules it selects an icon in their strip. An index out of range gives an
// empty picture, and the tab is still inserted.
Picture TabPicture(const tagINFOBASEVIEW& tab) {
  constexpr const char* kOwn[] = {"view-pim-news",  "view-split-top-bottom", "view-split-left-right",
                                  "view-list-text", "view-list-tree",        "view-list-details",
                                  "viewimage"};
  if (tab.moduleName != kReaderModule)
    return CreateBitmapEx(ExtMgr_FindModule(tab.moduleName), tab.imageIndex);
  return tab.imageIndex >= 0 && tab.imageIndex < std::ssize(kOwn) ? Picture::FromTheme(kOwn[tab.imageIndex])
                                                                  : Picture();
}

// Inserts the tabs in the order of the view definitions, as `TavView_CreateTabs` does, so that an
// index means the same tab in both. The handler is set last, when the current tab has already been
// chosen. It keeps the window and not the view data, which is looked up again at each event.
ZWND CreateTabCtl(const tagTAVVIEW* view, int32_t style) {
  const ZWND tabs = Wnd_Create(
      {.className = kTabMgrClass, .style = WS_VISIBLE | (style & TMS_TOP), .parent = view->window});
  for (const tagINFOBASEVIEW& tab : GetViewDefaults().views)
    TabMgr_Insert(tabs, -1, tab.viewName, TabPicture(tab));
  TabMgr_SetCurTab(tabs, view->activeTab);
  TabMgr_SetEventHandler(tabs, [window = view->window](int32_t tab) {
    if (tab != TavView_GetActiveView(window)) TavView_SetActiveView(window, tab);
  });
  return tabs;
}

// A kind from 0 to 4 selects one of the view's own controls. Any other kind is left to the
// extension that defines the tab, and the result is null if its module isn't found.
ZWND ControlForPane(const tagTAVVIEW* view, const tagINFOBASEVIEW& tab, int32_t pane) {
  const int32_t kind = tab.panes[pane];
  if (kind >= 0 && kind < std::ssize(kControls)) return view->*kControls[kind];
  void* module = ExtMgr_FindModule(tab.moduleName);
  return module ? ExtMgr_FireGetPaneControl(view->window, module, tab.viewId, pane) : nullptr;
}

// A pane counts as closed if its width or height is below 20. `TavView_StoreDefaultPaneSizes` then
// keeps the earlier sizes, so that new views don't open with a pane that can hardly be seen.
bool HasClosedPane(const CPaneMgr* panes) {
  constexpr int32_t kNarrowest = 20;
  for (int32_t pane = 0; pane < PaneMgr_GetCount(panes); ++pane) {
    const ZSIZE size = PaneMgr_GetTrueRect(panes, pane).Size();
    if (std::min(size.width, size.height) < kNarrowest) return true;
  }
  return false;
}

// Returns whether this view has the keyboard focus. If another program is active, no window has the focus. In
// this case, returns whether the view will get the focus when the user returns.
bool HasKeyboard(ZWND window) {
  const ZWND focus = Wnd_GetFocus();
  return focus ? Wnd_IsWithin(focus, window) : !Popup_GetHwnd() && TavView_GetHwnd() == window;
}

}  // namespace

// The pane manager knows nothing of windows: `TavView_CreateTabs` stores each handle as the plain
// number that belongs to the pane.
ZWND GetPaneControl(const tagTAVVIEW::Tab& tab, int32_t pane) {
  return reinterpret_cast<ZWND>(PaneMgr_GetData(tab.panes.get(), pane));
}

// The reverse of `GetPaneControl`. Null must not reach the search, because a pane without a
// control stores 0 and would match.
int32_t FindPane(const tagTAVVIEW::Tab& tab, ZWND control) {
  return control ? PaneMgr_GetPane(tab.panes.get(), reinterpret_cast<uintptr_t>(control)) : -1;
}

bool TavView_CreateTabs(tagTAVVIEW* view) {
  for (const tagINFOBASEVIEW& definition : GetViewDefaults().views) {
    CPaneMgr* panes = PaneMgr_Create();
    // The tab owns the manager from here on, so it is destroyed with the view even if the next
    // step fails.
    view->tabs.push_back({{panes, PaneMgr_Destroy}});
    if (!PaneMgr_SetSplitInfo(panes, definition.splits)) return Brevio_Fail(msg::kOutOfMemory);
    for (int32_t pane = 0; pane < std::ssize(definition.panes); ++pane) {
      PaneMgr_SetData(panes, pane, reinterpret_cast<uintptr_t>(ControlForPane(view, definition, pane)));
    }
    // This must follow the loop, because a control is accepted only if a pane of the tab already
    // holds it. Until `isBuilt` is set, the call records the control without moving the focus.
    TavView_SetActiveCtl(view->window, static_cast<int32_t>(view->tabs.size()) - 1,
                         GetPaneControl(view->tabs.back(), definition.defaultPane));
  }
  return true;
}

// The view must have an active tab, because its index is used at once.
void TavView_StoreDefaultPaneSizes(const tagTAVVIEW* view) {
  const CPaneMgr* panes = view->tabs[view->activeTab].panes.get();
  std::vector<tagINFOBASEVIEW>& definitions = GetViewDefaults().views;
  if (view->activeTab < std::ssize(definitions) && !HasClosedPane(panes))
    definitions[view->activeTab].splits = PaneMgr_GetSplitInfo(panes);
}

// Stores the position of the pane rather than the control, because each view has its own windows.
// A tab whose active control is in none of its panes keeps its earlier default.
void TavView_StoreDefaultActivePanes(const tagTAVVIEW* view) {
  for (size_t i = 0; i < std::min(view->tabs.size(), GetViewDefaults().views.size()); ++i) {
    const tagTAVVIEW::Tab& tab = view->tabs[i];
    if (const int32_t pane = FindPane(tab, tab.activeControl); pane >= 0)
      GetViewDefaults().views[i].defaultPane = pane;
  }
  GetViewDefaults().tabs.defaultTab = view->tabSettings.defaultTab;
}

// The order matters: the tabs determine the area for the panes, and the pane manager needs this
// area before it can return any rectangles. Without an active tab there is nothing to lay out yet.
void TavView_ReSizeControls(tagTAVVIEW* view) {
  if (view->activeTab < 0) return;
  const tagTAVVIEW::Tab& active = view->tabs[view->activeTab];
  view->paneArea = PlaceTabs(view);
  PaneMgr_SetPos(active.panes.get(), view->paneArea);
  for (int32_t pane = 0; pane < PaneMgr_GetCount(active.panes.get()); ++pane) PlacePane(view, active, pane);
  for (const tagTAVVIEW::Tab& tab : view->tabs) {
    for (int32_t pane = 0; pane < PaneMgr_GetCount(tab.panes.get()); ++pane) {
      // Tabs can share a control, such as the text. It is hidden only if the active tab has no
      // pane for it, or it would vanish right after it was placed.
      if (FindPane(active, GetPaneControl(tab, pane)) < 0) HidePane(view, GetPaneControl(tab, pane));
    }
  }
  Wnd_Invalidate(view->window);
}

// --- Tabs and controls ---

ZWND TavView_GetHwnd(ZWND window, int32_t control) {
  const tagTAVVIEW* view = TavView_GetViewData(window);
  return view && control >= 0 && control < std::ssize(kControls) ? view->*kControls[control] : nullptr;
}

int32_t TavView_GetActiveView(ZWND window) {
  const tagTAVVIEW* view = TavView_GetViewData(window);
  return view ? view->activeTab : -1;
}

void TavView_SetActiveView(ZWND window, int32_t tab) {
  static bool isSwitching = false;
  tagTAVVIEW* view = TavView_GetViewData(window);
  // Extensions, the focus and the strip of tabs can call back into this function during a switch,
  // and such calls are ignored. The view is checked first, so that a call without one doesn't
  // leave the flag set.
  if (!view || std::exchange(isSwitching, true)) return;
  if (ExtMgr_FirePreActiveViewChange(window, tab)) {
    if (!FindTab(window, tab)) tab = 0;
    view->activeTab = view->tabSettings.defaultTab = tab;
    // Remember the active control. If the focused control gets hidden, another control receives the focus and
    // becomes the active one.
    const ZWND control = view->tabs[tab].activeControl;
    TavView_ReSizeControls(view);
    TavView_SetActiveCtl(window, tab, control);
    ExtMgr_FirePostActiveViewChange(window, tab);
  }
  // This also runs after an extension has refused the change. A strip that already shows the
  // clicked tab then returns to the one that is still active.
  TabMgr_SetCurTab(view->tabCtl, view->activeTab);
  isSwitching = false;
}

// The window isn't needed, because all views build their tabs from the same definitions. The
// result is therefore also an index into `tagTAVVIEW::tabs`.
int32_t TavView_FindView(ZWND, int32_t viewId) {
  const std::vector<tagINFOBASEVIEW>& views = GetViewDefaults().views;
  const auto found = std::ranges::find(views, viewId, &tagINFOBASEVIEW::viewId);
  return found == views.end() ? -1 : static_cast<int32_t>(found - views.begin());
}

ZWND TavView_GetActiveCtl(ZWND window, int32_t tab) {
  const tagTAVVIEW::Tab* found = FindTab(window, tab);
  return found ? found->activeControl : nullptr;
}

bool TavView_SetActiveCtl(ZWND window, int32_t tab, ZWND control) {
  const tagTAVVIEW* view = TavView_GetViewData(window);
  if (!view) return false;
  ExtMgr_FirePreActiveControlChange(window, control);
  // The reference pane can be visible but never becomes the active control. Extensions have heard
  // of the attempt by now, but they get the second notification only if it succeeds.
  if (!TavView_IsCtlVisible(window, tab, control) || control == view->reference) return false;
  FindTab(window, tab)->activeControl = control;
  // In a tab that isn't shown, the control is only remembered, and `TavView_SetActiveView`
  // activates it later. If the focus is already in a child of the control, it stays there.
  if (view->isBuilt && tab == view->activeTab) {
    if (TavView_GetHwnd() == window) ViewSite_SetActiveView(window);
    if (!Wnd_IsWithin(Wnd_GetFocus(), control)) Wnd_SetFocus(control);
  }
  ExtMgr_FirePostActiveControlChange(window, control);
  return true;
}

void TavView_ActivateTextInsteadOfEmptyLists(ZWND window) {
  for (int32_t tab = 0; tagTAVVIEW::Tab* found = FindTab(window, tab); ++tab) {
    const tagTAVVIEW* view = TavView_GetViewData(window);
    const ZWND active = found->activeControl;
    const bool isEmpty = (active == view->contents && GetCount(view->contentsPage).view == 0) ||
                         (active == view->hitList && GetCount(view->hitListPage).view == 0);
    if (!isEmpty || FindPane(*found, view->document) < 0) continue;
    // Only a view that has the keyboard moves the focus. Elsewhere the new control is just
    // recorded, so that filling a list in the background doesn't take the focus from another
    // window.
    if (tab == view->activeTab && HasKeyboard(window)) {
      TavView_SetActiveCtl(window, tab, view->document);
    } else {
      found->activeControl = view->document;
    }
  }
}

// Prefers the tab that is shown. If the hit list has no pane there, for example, this switches to
// the tab with `kHitListView`. Controls that aren't in `kAlone`, such as the reference pane, have
// no tab to fall back on.
bool TavView_ActivateCtl(ZWND window, ZWND control) {
  const tagTAVVIEW* view = TavView_GetViewData(window);
  if (!view || !control) return false;
  if (TavView_SetActiveCtl(window, view->activeTab, control)) return true;
  const std::pair<ZWND, ViewId> kAlone[] = {{view->document, kDocumentView},
                                            {view->contents, kContentsView},
                                            {view->hitList, kHitListView},
                                            {view->object, kObjectView}};
  for (const auto& [shown, viewId] : kAlone) {
    const int32_t tab = TavView_FindView(window, viewId);
    if (shown != control || tab < 0) continue;
    TavView_SetActiveView(window, tab);
    return TavView_SetActiveCtl(window, tab, control);
  }
  return false;
}

bool TavView_IsCtlVisible(ZWND window, int32_t tab, ZWND control) {
  const tagTAVVIEW::Tab* found = FindTab(window, tab);
  return found && FindPane(*found, control) >= 0;
}

// Returns -1 if the active control belongs to an extension or if there is none. Without the check
// for null, a missing control would match the first member that is null.
int32_t TavView_GetActiveCtlID(ZWND window, int32_t tab) {
  const ZWND active = TavView_GetActiveCtl(window, tab);
  for (int32_t control = 0; active && control < std::ssize(kControls); ++control) {
    if (TavView_GetHwnd(window, control) == active) return control;
  }
  return -1;
}

// Here -1 means the text, so a result of `TavView_GetActiveCtlID` can be passed back even if it
// was -1.
bool TavView_SetActiveCtlID(ZWND window, int32_t tab, int32_t control) {
  return TavView_SetActiveCtl(window, tab,
                              TavView_GetHwnd(window, control == -1 ? KX_CONTROL_DOCUMENT : control));
}

ZWND TavView_GetActiveDocumentCtl(ZWND window) {
  const tagTAVVIEW* view = TavView_GetViewData(window);
  return view ? view->activeDocument : nullptr;
}

void TavView_SetActiveDocumentCtl(ZWND window, ZWND document) {
  if (tagTAVVIEW* view = TavView_GetViewData(window)) view->activeDocument = document;
}

// --- Tabs, scroll bars and ruler ---

bool TavView_IsTabCtlVisible(ZWND window, int32_t* style) {
  const tagTAVVIEW* view = TavView_GetViewData(window);
  if (view && style) *style = view->tabSettings.style;
  return view && view->tabCtl;
}

void TavView_ShowTabCtl(ZWND window, bool show, int32_t style) {
  tagTAVVIEW* view = TavView_GetViewData(window);
  if (!view) return;
  // The style takes effect only when the control is created, so a move from top to bottom needs a
  // new one. The comparison must come before the new style is stored.
  if (!show || style != view->tabSettings.style) Wnd_Destroy(std::exchange(view->tabCtl, nullptr));
  if (show && !view->tabCtl) view->tabCtl = CreateTabCtl(view, style);
  view->tabSettings.style = style;
  view->tabSettings.shown = show;
  // While a view is being built, its settings are applied without becoming the defaults for other
  // views.
  if (view->isBuilt) {
    GetViewDefaults().tabs.style = style;
    GetViewDefaults().tabs.shown = show;
  }
  TavView_ReSizeControls(view);
}

// The controls report where the last page ends. The range of a scroll bar must end where the last page
// begins, because this is the last position to which the user can scroll.
void UpdateScrollBar(const tagTAVVIEW::ScrollBar& bar) {
  // With positions 0 to 99 and a page of 10, the range ends at 90, where the last page shows 90 to
  // 99. If everything fits, as with 0 to 4 and the same page, the range ends at `first`. A page of
  // 0 counts like a page of 1.
  Wnd_SetScrollRange(bar.window, Bar::kVertical,
                     {bar.first, std::max(bar.first, bar.last - std::max(bar.page - 1, 0)), bar.page});
  Wnd_SetScrollPosition(bar.window, Bar::kVertical, bar.position);
}

bool TavView_IsScrollBarVisible(ZWND window, ZWND control, bool vertical) {
  return GetScrollBar(TavView_GetViewData(window), control, vertical) != nullptr;
}

void TavView_ShowScrollBar(ZWND window, ZWND control, bool vertical, bool show) {
  tagTAVVIEW* view = TavView_GetViewData(window);
  const int32_t index = FindScrollBar(view, control, vertical);
  if (index < 0) return;
  tagTAVVIEW::ScrollBar& bar = view->scrollBars[index];
  if (!show) Wnd_Destroy(std::exchange(bar.window, nullptr));
  if (show && !bar.window) {
    bar.window =
        Wnd_Create({.className = kScrollBarClass, .style = vertical ? SBS_VERT : 0, .parent = window});
    // The new window knows nothing yet, so it gets the range and position that are kept in `bar`
    // while no window exists.
    UpdateScrollBar(bar);
  }
  view->preferences.*kScrollBarKinds[index].shown = show;
  // This also lays out the view again, which gives a new bar its place. It must follow the
  // creation, because only existing bars are placed.
  SetStrip(view, control, vertical ? kPaneRight : kPaneBottom,
           show ? Style_Metric(Metric::kScrollBarWidth) : 0);
  TavView_SetDefaultPreference(view, kScrollBarKinds[index].shown);
}

bool TavView_IsRulerVisible(ZWND window) {
  const tagTAVVIEW* view = TavView_GetViewData(window);
  return view && view->ruler;
}

void TavView_ShowRuler(ZWND window, bool show) {
  tagTAVVIEW* view = TavView_GetViewData(window);
  if (!view) return;
  if (!show) Wnd_Destroy(std::exchange(view->ruler, nullptr));
  if (show && !view->ruler) view->ruler = TavView_CreateRuler(view);
  // Follows the window and not `show`, so the preference stays off if no ruler could be created.
  // The strip below gets the height 0 in this case and is removed.
  view->preferences.ruler = view->ruler != nullptr;
  SetStrip(view, view->document, kPaneTop, view->ruler ? Ruler_GetHeight(view->ruler) : 0);
  TavView_SetDefaultPreference(view, &tagINFOBASEPREF::ruler);
}

}  // namespace reader
