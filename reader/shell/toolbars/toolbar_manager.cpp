/*
 * Owns the toolbars and the windows around them: one strip per side of the frame, and a float
 * frame for each floating toolbar. Changes start with `dock_`, which calculates rows and positions
 * in bar units without touching windows. `RecalcLayout` then converts the result to pixels and
 * moves the strips, the docked toolbars and the client window. Floating toolbars bypass `dock_`
 * and are placed by `LayOutFloatingToolBar`. Toolbars can be created before the frame is visible,
 * but nothing is placed on the screen until `OnFrameShown` is called.
 */
#include "reader/shell/toolbars/toolbar_manager.h"

#include "platform/code_page.h"
#include "platform/desk/desktop.h"
#include "platform/desk/main_window.h"
#include "platform/desk/window.h"
#include "reader/shell/resources/commands.enu.h"
#include "uikit/error/current_error.h"

namespace reader::shell {

using namespace desk;

namespace {

constexpr char kStripClass[] = "BrixaDockBar";

// Returns the position and size for a floating toolbar. The size is limited to that of the screen. If the
// title bar would be outside the screen, where the user couldn't reach it with the mouse, the toolbar moves
// to `fallbackPosition`.
ZRECT MoveOntoScreen(ZRECT rect, ZPOINT fallbackPosition) {
  constexpr int32_t kMinVisibleTitle = 16;
  const ZRECT title{rect.left, rect.top, rect.right, rect.top + kMinVisibleTitle};
  // At least 16 pixels of the title bar's width must be visible. If the work area ends at x =
  // 1920, a toolbar at x = 1900 shows 20 pixels and stays, but one at x = 1910 shows only 10 and
  // moves.
  const bool reachable = std::ranges::any_of(Desk_WorkAreas(), [&](const ZRECT& area) {
    return title.Intersected(area).Width() >= kMinVisibleTitle;
  });
  const ZPOINT corner = reachable ? rect.TopLeft() : fallbackPosition;
  const ZRECT screen = Desk_WorkAreaAt(corner);
  return ZRECT::FromPositionAndSize(
      corner, {std::min(rect.Width(), screen.Width()), std::min(rect.Height(), screen.Height())});
}

}  // namespace

ToolbarManager::ToolbarManager(ZWND frame, std::function<std::string(uint32_t)> getToolTip)
    : host_{frame, {}, std::move(getToolTip), [this](CToolBar* bar, ZPOINT at) { Track(bar, at); }} {
  Wnd_RegisterClass({.name = kStripClass, .procedure = Wnd_CallDefault, .background = SystemColor::kFace});
  for (const DockSide side : kDockSides) {
    strips_[side] = Wnd_Create({.className = kStripClass, .style = 0, .parent = frame, .id = side});
  }
}

ToolbarManager::~ToolbarManager() {
  // The toolbars' windows are inside the float frames and strips, so the toolbars go first.
  bars_.clear();
  for (const auto& [bar, frame] : floatFrames_) Wnd_Destroy(frame);
  for (const ZWND strip : strips_) Wnd_Destroy(strip);
}

CToolBar* ToolbarManager::CreateToolBar(ToolBarSettings settings) {
  settings.name =
      settings.name.empty() ? MakeUnusedToolBarName() : MakeUnusedToolBarName(settings.name, nullptr);
  CToolBar* bar = bars_.emplace_back(std::make_unique<CToolBar>(host_, settings)).get();
  if (settings.visible) ShowControlBar(bar, true);
  return bar;
}

// Docks the toolbars row by row, because a stored position only makes sense if the toolbars in the rows
// before it are already there. The settings don't always contain the toolbars in this order, because several
// instances of the reader can change them.
void ToolbarManager::CreateToolBars(std::vector<ToolBarSettings> settings) {
  // Sorts by the position across the rows, then along them. On the top side, (200, 5), (7, 39) and
  // (7, 5) become (7, 5), (200, 5), (7, 39). Floating toolbars have screen positions, which say
  // nothing about rows, so they share one key and keep their stored order.
  std::ranges::stable_sort(settings, {}, [](const ToolBarSettings& bar) {
    const auto [x, y] = bar.side == kFloating ? ZPOINT{} : bar.position;
    return IsVertical(bar.side) ? std::pair(x, y) : std::pair(y, x);
  });
  for (ToolBarSettings& bar : settings) CreateToolBar(std::move(bar));
}

// Takes the lowest free number, so if 1 and 3 are in use, the result ends with 2.
std::string ToolbarManager::MakeUnusedToolBarName() const {
  for (int number = 1;; ++number) {
    const std::string name = uikit::FormatResourceString(msg::kNewToolBarName) + std::to_string(number);
    if (!IsNameTaken(name, nullptr)) return name;
  }
}

std::string ToolbarManager::MakeUnusedToolBarName(std::string_view preferredName,
                                                  const CToolBar* ignoredBar) const {
  std::string name(preferredName);
  for (int number = 2; IsNameTaken(name, ignoredBar); ++number) {
    const std::string ending = ' ' + std::to_string(number);
    // Shortens the preferred name, not the previous attempt, so that the number still fits. A name
    // of the maximum length loses two characters for " 2" and three for " 10".
    name = std::string(preferredName.substr(0, kMaxToolBarNameLength - ending.size())) + ending;
  }
  return name;
}

// Reports whether another toolbar has this name, either on the screen or in the settings. The two can differ,
// because default toolbars are stored under their English names and displayed in the user's language.
bool ToolbarManager::IsNameTaken(std::string_view name, const CToolBar* ignoredBar) const {
  // `ignoredBar` is the toolbar being renamed. Without this exception, changing only the case of
  // its name would add a number.
  return std::ranges::any_of(bars_, [&](const auto& bar) {
    return bar.get() != ignoredBar && (platform::EqualNoCase(bar->GetDisplayName(), name) ||
                                       platform::EqualNoCase(bar->Settings().name, name));
  });
}

void ToolbarManager::DestroyToolBar(CToolBar* bar) {
  // `dock_` and `floatFrames_` hold plain pointers to the toolbar. Hiding it removes it from both,
  // so this must happen before the toolbar is deleted.
  ShowControlBar(bar, false);
  std::erase_if(bars_, [&](const auto& one) { return one.get() == bar; });
}

void ToolbarManager::RenameToolBar(CToolBar* bar, std::string_view name) {
  bar->SetName(MakeUnusedToolBarName(name, bar));
  // The float frame displays the name in its title, and this call updates it.
  if (bar->IsFloating()) LayOutFloatingToolBar(bar, bar->GetFloatingLayout());
}

std::vector<CToolBar*> ToolbarManager::GetToolBars() const {
  std::vector<CToolBar*> bars;
  for (const auto& bar : bars_) bars.push_back(bar.get());
  return bars;
}

std::vector<ToolBarSettings> ToolbarManager::Settings() const {
  std::vector<ToolBarSettings> all;
  for (const auto& bar : bars_) {
    if (!bar->visible) all.push_back(bar->Settings());
  }
  for (const DockSide side : kDockSides) {
    for (const CDockBar::DockedBar& docked : dock_.GetBars(side))
      all.push_back(static_cast<CToolBar*>(docked.bar)->Settings());
  }
  for (const auto& bar : bars_) {
    if (bar->IsFloating()) all.push_back(bar->Settings());
  }
  return all;
}

void ToolbarManager::ShowControlBar(CToolBar* bar, bool show) {
  if (show == bar->visible) return;
  // A hidden toolbar still has its side and position, so it returns to its row. If the first row
  // is 34 units high, a toolbar stored at y = 39 gets into the second one.
  if (show)
    return bar->side == kFloating ? FloatControlBar(bar, bar->position)
                                  : DockControlBar(bar, bar->side, bar->position);
  Wnd_Show(bar->Window(), false);
  DestroyFloatFrame(bar);
  // Also needed for a floating toolbar, which is in no strip, because this call sets `visible` to
  // false.
  dock_.Remove(bar);
  RecalcLayout();
}

void ToolbarManager::DockControlBar(CToolBar* bar, DockSide side, ZPOINT point) {
  if (!bar->EnableDocking(side))
    return FloatControlBar(bar, Wnd_ToScreen(Mdi_ClientWindow(host_.frame), ZPOINT{}));
  // Must come before `Wnd_SetParent`, because it makes the main frame the parent of the toolbar's
  // window and would take it out of the strip again.
  DestroyFloatFrame(bar);
  Wnd_SetParent(bar->Window(), strips_[side]);
  dock_.Dock(bar, side, point);
  RecalcLayout();
  Wnd_Show(bar->Window());
}

void ToolbarManager::FloatControlBar(CToolBar* bar, ZPOINT corner) {
  // `Remove` sets `visible` to false, so the new state must be assigned after it.
  dock_.Remove(bar);
  bar->side = kFloating;
  bar->position = corner;
  bar->visible = true;
  // A toolbar that is already floating keeps its frame and is only moved.
  if (!floatFrames_.contains(bar)) {
    floatFrames_[bar] = CreateFloatFrame(host_.frame, [this, bar](FloatFramePart part, ZPOINT at) {
      if (part == FloatFramePart::kCloseBox) return ShowControlBar(bar, false);
      if (part == FloatFramePart::kTitle)
        Track(bar, at);
      else
        DragFloatingEdge(bar, part, at);
    });
    Wnd_SetParent(bar->Window(), floatFrames_[bar]);
    Wnd_Show(bar->Window());
  }
  LayOutFloatingToolBar(bar, bar->GetFloatingLayout());
  RecalcLayout();
}

void ToolbarManager::LayOutFloatingToolBar(CToolBar* bar, ToolbarLayout layout) {
  // Throws if the toolbar has no float frame, so call this only for floating toolbars.
  const ZWND frame = floatFrames_.at(bar);
  const ZSIZE size = bar->GetWindowSize(layout);
  bar->Commit(std::move(layout));
  Wnd_Move(bar->Window(), ZRECT::FromPositionAndSize(GetFloatFrameOffset(), size));
  Wnd_SetText(frame, bar->GetDisplayName());
  if (!frameIsShown_) return;
  const ZRECT rect = MoveOntoScreen(ZRECT::FromPositionAndSize(bar->position, GetFloatFrameSize(size)),
                                    Wnd_ToScreen(Mdi_ClientWindow(host_.frame), ZPOINT{}));
  // Stores the corrected position, so that the settings contain the place where the toolbar really
  // is.
  bar->position = rect.TopLeft();
  Wnd_Move(frame, rect);
  Wnd_Show(frame);
  Wnd_Invalidate(frame);
}

void ToolbarManager::DestroyFloatFrame(CToolBar* bar) {
  // Yields an empty node if the toolbar isn't floating. Otherwise the entry is gone before its
  // window is destroyed, and the toolbar's own window moves to the main frame because it is still
  // needed.
  const auto floating = floatFrames_.extract(bar);
  if (!floating) return;
  Wnd_Show(bar->Window(), false);
  Wnd_SetParent(bar->Window(), host_.frame);
  Wnd_Destroy(floating.mapped());
}

void ToolbarManager::Refresh(CToolBar* bar) {
  bar->FixupToolBar();
  if (bar->IsFloating()) return LayOutFloatingToolBar(bar, bar->GetFloatingLayout());
  if (!bar->IsDocked()) return;
  // This happens when a control has been added to a vertical toolbar. The corner is read while the
  // toolbar is still docked, and the items are arranged in one row so that the floating toolbar
  // doesn't take over the width of the column.
  if (!bar->EnableDocking(bar->side)) {
    const ZPOINT corner = GetOuterRect(*bar).TopLeft();
    bar->LayOutForSide(kTop);
    return FloatControlBar(bar, corner);
  }
  dock_.RepositionBars(bar->side);
  RecalcLayout();
}

void ToolbarManager::OnFrameShown() {
  // Must be set first, because the calls below do nothing on the screen without it. Docked
  // toolbars come before floating ones, since the client window's final position is the fallback
  // for a floating toolbar outside the screen.
  frameIsShown_ = true;
  RecalcLayout();
  for (const auto& bar : bars_) {
    if (bar->IsFloating()) LayOutFloatingToolBar(bar.get(), bar->GetFloatingLayout());
  }
}

void ToolbarManager::IgnoreInput(bool ignore) {
  for (const auto& [bar, frame] : floatFrames_) Wnd_IgnoreInput(frame, ignore);
}

void ToolbarManager::RecalcLayout() {
  if (!frameIsShown_) return;
  const ZRECT area = Mdi_AvailableArea(host_.frame);
  dock_.SetFrameArea({host_.units.ToUnits(area.Width()), host_.units.ToUnits(area.Height())});
  for (const DockSide side : kDockSides) {
    Wnd_Move(strips_[side], InPixels(dock_.GetStripRect(side)));
    Wnd_Show(strips_[side], !dock_.GetBars(side).empty());
    for (const CDockBar::DockedBar& docked : dock_.GetBars(side)) {
      const ZWND window = static_cast<CToolBar*>(docked.bar)->Window();
      // Uses the position in `docked`, not the one in the toolbar, because only the former takes
      // into account that a long row can continue on another line. It excludes the margin, which
      // is part of the window: (7, 5) puts the window at the strip's corner.
      Wnd_Move(window, ZRECT::FromPositionAndSize(host_.units.ToPixels(docked.position - kBarMargin),
                                                  Wnd_GetRect(window).Size()));
    }
  }
  Wnd_Move(Mdi_ClientWindow(host_.frame), InPixels(dock_.GetClientRect()));
}

// Converts a rectangle from bar units to pixels, relative to the frame. The rectangle must be in the area for
// the strips and the client window. The size of this area is usually not a whole number of units. Therefore,
// positions to the right of the client window or below it are measured from the right or bottom edge of the
// area.
ZRECT ToolbarManager::InPixels(const ZRECT& part) const {
  const ZRECT area = Mdi_AvailableArea(host_.frame), client = dock_.GetClientRect();
  const ToolbarUnits& units = host_.units;
  const auto x = [&](int32_t at) {
    return at < client.right ? area.left + units.ToPixels(at)
                             : area.right - units.ToPixels(units.ToUnits(area.Width()) - at);
  };
  const auto y = [&](int32_t at) {
    return at < client.bottom ? area.top + units.ToPixels(at)
                              : area.bottom - units.ToPixels(units.ToUnits(area.Height()) - at);
  };
  // In a very small frame, opposite strips can overlap. With 100 units and two strips of 60, the
  // client window would extend from 60 to 40. `std::max` makes it empty instead of giving it a
  // negative width.
  return {x(part.left), y(part.top), std::max(x(part.left), x(part.right)),
          std::max(y(part.top), y(part.bottom))};
}

DockSide ToolbarManager::GetDockSideAt(ZPOINT point) const {
  // `HitTest` extends each strip by the size of a button, so an empty top strip still accepts
  // points up to 21 units from the edge.
  return dock_.HitTest(
      host_.units.ToUnits(Wnd_FromScreen(host_.frame, point) - Mdi_AvailableArea(host_.frame).TopLeft()));
}

// The result can be negative, which `CDockBar::Dock` takes as a request for a new first row. Don't
// pass kFloating, because `GetStripRect` would treat it as the right side.
ZPOINT ToolbarManager::ToStripCoordinates(DockSide side, ZPOINT point) const {
  return host_.units.ToUnits(Wnd_FromScreen(host_.frame, point) -
                             InPixels(dock_.GetStripRect(side)).TopLeft());
}

ZRECT ToolbarManager::GetOuterRect(const CToolBar& bar) const {
  return Wnd_GetScreenRect(bar.IsFloating() ? floatFrames_.at(&bar) : bar.Window());
}

CToolBar* ToolbarManager::FindToolBarAt(ZPOINT point) const {
  CToolBar* found = nullptr;
  for (const auto& bar : bars_) {
    // A floating toolbar can cover a docked one, so it replaces an earlier match.
    if (bar->visible && GetOuterRect(*bar).Contains(point) && (!found || bar->IsFloating()))
      found = bar.get();
  }
  return found;
}

}  // namespace reader::shell
