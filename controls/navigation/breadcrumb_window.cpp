/*
 * Shows the headings above a record, one per line, each indented further than the one before. A
 * new record or an event from a watched page merely marks the headings as stale; Idle looks them
 * up again and repaints if they differ. Painting, clicks and the accessibility description all
 * take their lines from GetLineRect, so they agree on the layout.
 */
#include "controls/navigation/breadcrumb_window.h"

#include <cmath>
#include <utility>

#include "controls/navigation/strings.enu.h"
#include "platform/desk/drawing.h"

namespace controls {

using namespace desk;

namespace {

constexpr int32_t kTopSpace = 4;  // pixels above the first line if there is enough space

}  // namespace

BreadcrumbWindow::BreadcrumbWindow(ZWND window) : NavigationWindowBase(window) {
  Access_SetDescriber(window, [this] { return Describe(); });
}

intptr_t BreadcrumbWindow::HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) {
  switch (message) {
    case WM_DESTROY:
      // The describer captures `this`, so it must not outlive the control.
      Access_SetDescriber(Window(), nullptr);
      SetBinderPage(nullptr);
      return 0;
    case WM_SIZE:
      // Repaints everything, because a change in height can move all lines, not just uncover new
      // ones.
      Wnd_Invalidate(Window());
      return 0;
    case WM_PAINT:
      Paint(GetPaintSurface(wparam), GetPaintRect(lparam));
      return 0;
    case WM_LBUTTONUP:
    case WM_LBUTTONDBLCLK:
      OnClick(message == WM_LBUTTONUP ? REFERENCE_EVENT_CLICK : REFERENCE_EVENT_DOUBLECLICK,
              GetPointParam(lparam), wparam);
      return 0;
    case WM_MOUSEWHEEL:
      // Without Ctrl or Shift the wheel does nothing, as the strip doesn't scroll. Otherwise the
      // base class handles the message.
      if (!(wparam & (MK_CONTROL | MK_SHIFT))) return 0;
  }
  return NavigationWindowBase::HandleMessage(message, wparam, lparam);
}

// Both watches stop before anything else changes. Clearing the record also makes the next
// SetRecordID count as a change, even if the ID is the same as before. An error from watching is
// held back until the wallpaper is loaded.
void BreadcrumbWindow::SetBinderPage(tagTAVPAGE* page) {
  watch_.Stop();
  allRecordsWatch_.Stop();
  record_ = {};  // the next infobase may contain another record with the same ID
  headings_.clear();
  const int32_t code = Guarded([&] {
    if (!page) return;
    watch_.WatchPage(page);
    allRecordsWatch_.WatchNewPage(Tav_GetPageBinder(page), "[include:[universe]]");
  });
  LoadWallpaper(kReferenceWallpaper);
  CheckLibraryCode(code);
}

void BreadcrumbWindow::OnPageEvent(uint32_t event, uint32_t) {
  isStale_ = true;  // a heading may have changed
  if (event == TAV_PAGE_DESTROYED) SetBinderPage(nullptr);
}

// Only sets the flag, so several changes in a row cost a single lookup.
void BreadcrumbWindow::SetRecordID(const tagTAVID& record) {
  if (std::exchange(record_, record) != record) isStale_ = true;
}

void BreadcrumbWindow::Idle() {
  // The flag is tested last, so it is cleared only if there are a page and a record. Until then a
  // pending change is kept.
  if (!watch_.Page() || IsNone(record_) || !std::exchange(isStale_, false)) return;
  std::vector<Heading> headings;
  // If the lookup fails, the new list stays empty and the old headings disappear. The next attempt
  // waits for another change.
  Guarded([&] { headings = GetHeadingsAbove(watch_.Page(), record_); });
  if (headings == headings_) return;
  headings_ = std::move(headings);
  Wnd_Invalidate(Window());
  Access_NotifyInfoChanged(Window());
}

void BreadcrumbWindow::SetMargin(int32_t margin) {
  if (std::exchange(margin_, margin) != margin) Wnd_Invalidate(Window());
}

ZRECT BreadcrumbWindow::GetLineRect(size_t line) const {
  const ZRECT client = Wnd_GetClientRect(Window());
  const auto height = static_cast<int32_t>(std::ceil(GetFont(Zoom()).Height()));
  // With three lines of 20 pixels, a client height of 100 gives min(40, 4) = 4. A height of 50
  // gives -10, so the first line is cut off and the last one ends exactly at the bottom.
  const int32_t top = std::min(client.bottom - static_cast<int32_t>(headings_.size()) * height, kTopSpace);
  return ZRECT::FromPositionAndSize({0, top + static_cast<int32_t>(line) * height}, {client.Width(), height});
}

void BreadcrumbWindow::Paint(ZDC surface, const ZRECT& area) const {
  Wallpaper_Paint(GetWallpaper(), surface, area, 0, 0);
  const Font font = GetFont(Zoom());
  for (size_t line = 0; line < headings_.size(); ++line) {
    RectF box = GetLineRect(line);
    // Each level adds one average character width: with a margin of 10 and a width of 7, the third
    // line starts at 24. Clicks ignore the indent and count across the whole line.
    box.left = margin_ + static_cast<double>(line) * font.AverageWidth();
    Draw_Label(surface, font, box, headings_[line].text, GetTextColor(surface, SystemColor::kWindowText),
               kEllipsis);
  }
}

void BreadcrumbWindow::OnClick(uint32_t event, ZPOINT point, uintptr_t keys) {
  for (size_t line = 0; line < headings_.size(); ++line) {
    if (!GetLineRect(line).Contains(point)) continue;
    // A copy, so that it stays intact if the handler causes the headings to be replaced. Its
    // address is valid only during the notification.
    const tagTAVID record = headings_[line].record;
    Notify(event, reinterpret_cast<uintptr_t>(&record), keys);
    return;
  }
}

AccessInfo BreadcrumbWindow::Describe() const {
  AccessInfo info = {.role = AccessRole::kList, .name = Ctl_Text(msg::kHeadingsAboveName)};
  for (size_t line = 0; line < headings_.size(); ++line)
    info.items.push_back({headings_[line].text, GetLineRect(line)});
  return info;
}

}  // namespace controls
