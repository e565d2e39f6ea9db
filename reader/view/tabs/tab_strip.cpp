/*
 * Draws a row of tabs, follows the mouse over them and tells a handler which one is current. The
 * state of a strip hangs on its window from WM_CREATE to WM_NCDESTROY, and the public functions
 * look it up there. Clicks, insertion of the first tab and calls from outside all change the
 * current tab through TabMgr_SetCurTab, so the repaint, the accessibility notice and the handler
 * can't be forgotten. Positions are not stored but computed from the tabs and the window size
 * whenever they are needed.
 */
#include "reader/view/tabs/tab_strip.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "platform/desk/accessibility.h"
#include "platform/desk/drawing.h"
#include "platform/desk/window.h"

namespace reader {
namespace {

using namespace desk;

constexpr int32_t kPictureSize = 16, kPadding = 10, kPictureGap = 6, kMargin = 2, kAir = 12;

struct tagTAB {
  std::string text;
  Picture picture;
};

struct tagTABMGR {
  ZWND window;
  std::vector<tagTAB> tabs;
  int32_t current = -1, hovered = -1;
  std::function<void(int32_t)> handler;

  // Text widths are rounded up so that the label isn't cut. A text of 40.2 with a picture needs 2
  // * 10 + 41 + 16 + 6 = 83.
  static int32_t FullWidth(const tagTAB& tab) {
    const auto text = static_cast<int32_t>(std::ceil(Font().Width(tab.text)));
    return 2 * kPadding + text + (tab.picture ? kPictureSize + kPictureGap : 0);
  }

  // Adds up the full widths even while the tabs are drawn narrow, so the answer doesn't depend on
  // the present layout and can't flip back and forth.
  bool AreTextsTooWide() const {
    int32_t width = kMargin;
    for (const tagTAB& tab : tabs) width += FullWidth(tab);
    return width > Wnd_GetClientRect(window).Width();
  }

  bool IsAtTop() const { return Wnd_GetStyle(window) & TMS_TOP; }

  // Painting, hit testing, tips and accessibility all take their rectangles from here and
  // therefore agree. In a narrow strip, a tab without a picture keeps its text, because nothing
  // else would identify it.
  std::vector<ZRECT> Places() const {
    const bool narrow = AreTextsTooWide();
    const int32_t top = IsAtTop() ? kMargin : 0;
    std::vector<ZRECT> places;
    for (const tagTAB& tab : tabs) {
      const int32_t width = narrow && tab.picture ? 2 * kPadding + kPictureSize : FullWidth(tab);
      places.push_back(ZRECT::FromPositionAndSize({places.empty() ? kMargin : places.back().right, top},
                                                  {width, TabMgr_GetHeight() - kMargin}));
    }
    return places;
  }

  int32_t HitTest(ZPOINT point) const {
    const std::vector<ZRECT> places = Places();
    const auto hit = std::ranges::find_if(places, [&](const ZRECT& place) { return place.Contains(point); });
    return hit == places.end() ? -1 : static_cast<int32_t>(hit - places.begin());
  }

  void PaintTab(ZDC surface, int32_t index, const ZRECT& place) const {
    const tagTAB& tab = tabs[index];
    const uint32_t state = (index == current ? kStateSelected : 0) | (index == hovered ? kStateHovered : 0);
    Style_DrawTab(surface, place, IsAtTop() ? Direction::kUp : Direction::kDown, state);
    ZRECT inside = place.Inflated(-kPadding, 0);
    if (tab.picture) {
      const ZPOINT corner{inside.left, place.Center().y - kPictureSize / 2};
      Draw_Picture(surface, tab.picture, ZRECT::FromPositionAndSize(corner, {kPictureSize, kPictureSize}));
      inside.left += kPictureSize + kPictureGap;
    }
    // A narrow tab is 36 wide, which leaves 16 inside the padding. The picture and its gap take
    // 22, so the rest is empty and no text is drawn.
    if (!inside.IsEmpty()) Draw_Label(surface, Font(), inside, tab.text, Style_Color(SystemColor::kFaceText));
  }

  void Paint(ZDC surface) const {
    const std::vector<ZRECT> places = Places();
    for (int32_t i = 0; i < std::ssize(tabs); ++i) {
      if (i != current) PaintTab(surface, i, places[i]);
    }
    // The current tab comes last, so that its neighbours can't paint over its edges.
    if (current >= 0) PaintTab(surface, current, places[current]);
  }

  void Hover(int32_t index) {
    // Mouse moves arrive in large numbers; repaint only if another tab is hovered.
    if (std::exchange(hovered, index) != index) Wnd_Invalidate(window);
  }

  std::optional<Tip> TipAt(ZPOINT point) const {
    const int32_t index = HitTest(point);
    if (index < 0 || !AreTextsTooWide()) return std::nullopt;
    return Tip{tabs[index].text, Places()[index]};
  }

  AccessInfo Describe() const {
    AccessInfo info{.role = AccessRole::kTabs, .current = current};
    // The number of items so far is the index of the tab that belongs to this place.
    for (const ZRECT& place : Places()) info.items.push_back({tabs[info.items.size()].text, place});
    return info;
  }
};

// The class is checked first, because the data of another kind of window must not be read as a
// strip. Callers get null then.
tagTABMGR* GetStrip(ZWND window) {
  return Wnd_IsClass(window, kTabMgrClass) ? Wnd_GetDataAs<tagTABMGR>(window) : nullptr;
}

intptr_t TabMgr_WindowProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  auto* strip = Wnd_GetDataAs<tagTABMGR>(window);
  switch (message) {
    case WM_CREATE:
      Wnd_SetData(window, strip = new tagTABMGR{window});
      Wnd_SetTipProvider(window, [strip](ZPOINT point) { return strip->TipAt(point); });
      Access_SetDescriber(window, [strip] { return strip->Describe(); });
      break;
    case WM_NCDESTROY:
      delete strip;
      break;
    case WM_SIZE:
      Wnd_Invalidate(window);
      break;
    case WM_PAINT:
      strip->Paint(GetPaintSurface(wparam));
      break;
    case WM_MOUSEMOVE:
      strip->Hover(strip->HitTest(GetPointParam(lparam)));
      break;
    case WM_MOUSELEAVE:
      strip->Hover(-1);
      break;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      // A click beside the tabs gives -1, which is ignored there. Double clicks count as clicks,
      // so a quick second click on another tab isn't lost.
      TabMgr_SetCurTab(window, strip->HitTest(GetPointParam(lparam)));
      break;
    default:
      return Wnd_CallDefault(window, message, wparam, lparam);
  }
  return 0;
}

}  // namespace

void TabMgr_Register() {
  Wnd_RegisterClass({kTabMgrClass, TabMgr_WindowProc, SystemColor::kFace});
}

int32_t TabMgr_GetHeight() {
  return std::max(kPictureSize, static_cast<int32_t>(std::ceil(Font().Height()))) + kAir + kMargin;
}

int32_t TabMgr_Insert(ZWND window, int32_t index, std::string text, Picture picture) {
  tagTABMGR* strip = GetStrip(window);
  if (!strip) return -1;
  if (index < 0 || index > TabMgr_GetCount(window)) index = TabMgr_GetCount(window);
  strip->tabs.insert(strip->tabs.begin() + index, {std::move(text), std::move(picture)});
  // A tab inserted at or before the current one moves it to the right. The same tab stays current,
  // so the handler isn't called.
  if (index <= strip->current) ++strip->current;
  Wnd_Invalidate(window);
  if (strip->current < 0) TabMgr_SetCurTab(window, 0);
  return index;
}

int32_t TabMgr_GetCount(ZWND window) {
  const tagTABMGR* strip = GetStrip(window);
  return strip ? static_cast<int32_t>(strip->tabs.size()) : 0;
}

int32_t TabMgr_GetCurTab(ZWND window) {
  const tagTABMGR* strip = GetStrip(window);
  return strip ? strip->current : -1;
}

void TabMgr_SetCurTab(ZWND window, int32_t index) {
  // For a window that isn't a strip the count is 0, so every index is rejected here and GetStrip()
  // can't return null below.
  if (index < 0 || index >= TabMgr_GetCount(window) || index == TabMgr_GetCurTab(window)) return;
  GetStrip(window)->current = index;
  Wnd_Invalidate(window);
  Access_NotifyInfoChanged(window);
  // Call a copy, because the handler may destroy this strip.
  if (const auto handler = GetStrip(window)->handler) handler(index);
}

void TabMgr_SetEventHandler(ZWND window, std::function<void(int32_t index)> handler) {
  tagTABMGR* strip = GetStrip(window);
  if (!strip) return;
  strip->handler = handler;
  if (handler && strip->current >= 0) handler(strip->current);
}

}  // namespace reader
