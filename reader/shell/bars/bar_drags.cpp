// What the mouse does to toolbars: moving them, sizing a floating one, and moving their buttons.
#include "platform/desk/keys.h"
#include "platform/desk/window.h"
#include "reader/shell/bars/frame_bars.h"
#include "uikit/dialog/window_tools.h"

namespace reader::shell {

using namespace desk;

namespace {

constexpr int32_t kDockedOutline = 1, kFloatingOutline = 3;
// A button that is moved by at most this distance keeps its place, and only a separator before it
// is added or removed.
constexpr int32_t kNudge = 8;  // units

}  // namespace

// Before the mouse has moved.
ZRECT FrameBars::DragOutline(const CToolBar& bar, DockSide side, ZPOINT pressed) const {
  // If a toolbar turns from a row into a column or back, its old place says nothing about the new
  // outline. The outline is then put under the pointer. For example, with one pixel per unit,
  // pressing at (500, 100) gives a row whose corner is at (470, 85).
  constexpr ZPOINT kGraspInRow{30, 15}, kGraspInColumn{18, 26};
  const ZRECT now = OuterRect(bar);
  if (side == kFloating)
    return ZRECT::At(now.TopLeft(), FloatFrameSize(bar.WindowSize(bar.FloatingLayout())));
  if (bar.IsDocked() && IsUpright(bar.side) == IsUpright(side)) return now;
  return ZRECT::At(pressed - host_.units.ToPixels(IsUpright(side) ? kGraspInColumn : kGraspInRow),
                   bar.WindowSize(LayOutToWidth(bar.Items(), IsUpright(side) ? kSingleColumn : kSingleRow)));
}

void FrameBars::Track(CToolBar* bar, ZPOINT pressed) {
  DockSide side = bar->side;
  ZPOINT at = pressed;
  ZRECT outline;
  Overlay overlay(host_.frame);
  const TrackEnd end = Wnd_Track(bar->Window(), [&](const TrackStep& step) {
    at = step.onScreen;
    // Alt lets the toolbar float even over a place where it could dock.
    side = step.modifiers & kWithAlt ? kFloating : SideAt(at);
    if (!bar->EnableDocking(side)) side = kFloating;
    // Computed from the pressed point in each step, not from the previous outline, because the
    // size changes whenever the side does.
    outline = DragOutline(*bar, side, pressed).Moved(at.x - pressed.x, at.y - pressed.y);
    overlay.ShowFrame(outline, side == kFloating ? kFloatingOutline : kDockedOutline);
    return true;
  });
  overlay.Hide();
  // A click without movement, or a drag back to where it began, leaves the toolbar alone.
  if (end == TrackEnd::kCancelled || at == pressed) return;
  if (side == kFloating) return FloatControlBar(bar, outline.TopLeft());

  // The pointer chooses the row, the outline the place in it.
  const ZPOINT pointer = ToStrip(side, at), corner = ToStrip(side, outline.TopLeft()) + kBarMargin;
  dock_.KeepLines(side);
  // `CDockBar::Dock` takes a distance of 0 as the end of the row. The minimum of 1 keeps a toolbar
  // that is dropped at or before the beginning there: -12 becomes 1.
  DockControlBar(
      bar, side,
      IsUpright(side) ? ZPOINT{pointer.x, std::max(corner.y, 1)} : ZPOINT{std::max(corner.x, 1), pointer.y});
}

void FrameBars::TrackEdge(CToolBar* bar, FloatPart edge, ZPOINT pressed) {
  const ZRECT before = OuterRect(*bar);
  const bool nearEdge = edge == FloatPart::kLeftEdge || edge == FloatPart::kTopEdge;
  const bool sideways = edge == FloatPart::kLeftEdge || edge == FloatPart::kRightEdge;
  BarLayout layout = bar->FloatingLayout();
  const ZSIZE former = layout.size;
  ZRECT outline = before;
  Overlay overlay(host_.frame);
  const TrackEnd end = Wnd_Track(bar->Window(), [&](const TrackStep& step) {
    // The growth counts from the size before the drag. For example, if a row is 92 wide and its
    // left edge moves 29 units to the right, 63 remain, enough for two buttons of 23 in each row.
    const ZPOINT grown = host_.units.ToUnits(nearEdge ? pressed - step.onScreen : step.onScreen - pressed);
    layout = sideways ? LayOutToWidth(bar->Items(), std::max(0, former.width + grown.x))
                      : LayOutToHeight(bar->Items(), std::max(0, former.height + grown.y));
    const ZSIZE size = FloatFrameSize(bar->WindowSize(layout));
    // The outline has the size of the resulting layout, so it jumps between arrangements instead
    // of following the pointer. For the left and top edges, the bottom right corner stays fixed.
    outline = ZRECT::At(
        nearEdge ? ZPOINT{before.right - size.width, before.bottom - size.height} : before.TopLeft(), size);
    overlay.ShowFrame(outline, kFloatingOutline);
    return true;
  });
  if (end == TrackEnd::kCancelled) return;
  bar->position = outline.TopLeft();
  LayOutFloating(bar, std::move(layout));
}

void FrameBars::DropCommand(uint32_t command, ZPOINT point) {
  if (CToolBar* bar = BarAt(point)) {
    if (bar->Insert(bar->PointToIndex(point), command)) Refresh(bar);
    return;
  }
  CToolBar* bar = CreateToolBar({.commands = {command}});
  const DockSide side = SideAt(point);
  // If the toolbar doesn't keep the command, it's empty and must not stay. This happens with a
  // separator, since separators at the ends are dropped.
  if (bar->GetCount() == 0) {
    DestroyToolBar(bar);
  } else if (side != kFloating && bar->EnableDocking(side)) {
    dock_.KeepLines(side);
    DockControlBar(bar, side, ToStrip(side, point));
  } else {
    FloatControlBar(bar, point);
  }
}

void FrameBars::TrackButton(CToolBar* bar, ZPOINT pressed) {
  const std::optional<size_t> index = bar->HitTest(pressed);
  ZPOINT dropped = pressed;
  if (!index || !uikit::DragRect(bar->Window(), &dropped, bar->GetItemRect(*index), kFloatingOutline)) return;
  DropButton(bar, *index, pressed, dropped);
  bar->FixupToolBar();
  // `bar` must not be used after this, because a toolbar that lost its last button is destroyed.
  bar->GetCount() == 0 ? DestroyToolBar(bar) : Refresh(bar);
}

void FrameBars::DropButton(CToolBar* bar, size_t index, ZPOINT pressed, ZPOINT dropped) {
  if (CToolBar* target = BarAt(dropped); target != bar) {
    // Read before the deletion, after which `index` would refer to the next item.
    const uint32_t command = bar->IndexToCommand(index);
    bar->Delete(index);
    // Without a toolbar at this point, the button is simply removed. Calling `DropCommand` anyway
    // would create a new toolbar for it.
    if (target) DropCommand(command, dropped);
    return;
  }
  const ZPOINT moved = host_.units.ToUnits(dropped - pressed);
  const int32_t along = IsUpright(bar->side) ? moved.y : moved.x;
  // A floating toolbar can have several rows, so there a vertical movement also counts as a move.
  if (std::abs(along) > kNudge || (bar->IsFloating() && std::abs(moved.y) > kNudge)) {
    bar->Move(index, bar->PointToIndex(dropped));
  } else if (along > 0) {
    bar->Insert(index, 0);
  } else if (index > 0 && bar->IndexToCommand(index - 1) == 0) {
    bar->Delete(index - 1);
  }
}

}  // namespace reader::shell
