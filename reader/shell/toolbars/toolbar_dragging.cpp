// Mouse operations on toolbars: moving a toolbar, changing the size of a floating one, and moving buttons.
#include "platform/desk/keys.h"
#include "platform/desk/window.h"
#include "reader/shell/toolbars/toolbar_manager.h"
#include "uikit/dialog/wait_cursor_and_drag_outline.h"

namespace reader::shell {

using namespace desk;

namespace {

constexpr int32_t kDockedOutline = 1, kFloatingOutline = 3;
// Dragging a button by no more than this distance, in bar units, doesn't move it. Instead, this adds or
// removes the separator before the button.
constexpr int32_t kNudge = 8;

}  // namespace

// Returns the outline that is displayed while the user drags a toolbar over this side of the frame. The
// outline has the size that the toolbar would have on this side. Its position is correct while the pointer is
// at `startPoint`, so the caller must move the outline together with the pointer.
ZRECT ToolbarManager::GetDragOutline(const CToolBar& bar, DockSide side, ZPOINT startPoint) const {
  constexpr ZPOINT kGraspInRow{30, 15}, kGraspInColumn{18, 26};
  const ZRECT now = GetOuterRect(bar);
  if (side == kFloating)
    return ZRECT::FromPositionAndSize(now.TopLeft(),
                                      GetFloatFrameSize(bar.GetWindowSize(bar.GetFloatingLayout())));
  if (bar.IsDocked() && IsVertical(bar.side) == IsVertical(side)) return now;
  return ZRECT::FromPositionAndSize(
      startPoint - host_.units.ToPixels(IsVertical(side) ? kGraspInColumn : kGraspInRow),
      bar.GetWindowSize(LayOutItemsForWidth(bar.GetItems(), IsVertical(side) ? kSingleColumn : kSingleRow)));
}

void ToolbarManager::Track(CToolBar* bar, ZPOINT startPoint) {
  DockSide side = bar->side;
  ZPOINT at = startPoint;
  ZRECT outline;
  Overlay overlay(host_.frame);
  const TrackEnd end = Wnd_TrackDrag(bar->Window(), [&](const TrackStep& step) {
    at = step.screenPoint;
    side = step.modifiers & kAltModifier ? kFloating : GetDockSideAt(at);
    if (!bar->EnableDocking(side)) side = kFloating;
    outline = GetDragOutline(*bar, side, startPoint).Moved(at.x - startPoint.x, at.y - startPoint.y);
    overlay.ShowFrame(outline, side == kFloating ? kFloatingOutline : kDockedOutline);
    return true;
  });
  overlay.Hide();
  if (end == TrackEnd::kCancelled || at == startPoint) return;
  if (side == kFloating) return FloatControlBar(bar, outline.TopLeft());

  // The position of the pointer determines the row, and the outline determines the position in the row.
  const ZPOINT pointer = ToStripCoordinates(side, at),
               corner = ToStripCoordinates(side, outline.TopLeft()) + kBarMargin;
  dock_.ConvertLinesToRows(side);
  DockControlBar(
      bar, side,
      IsVertical(side) ? ZPOINT{pointer.x, std::max(corner.y, 1)} : ZPOINT{std::max(corner.x, 1), pointer.y});
}

void ToolbarManager::DragFloatingEdge(CToolBar* bar, FloatFramePart edge, ZPOINT startPoint) {
  const ZRECT before = GetOuterRect(*bar);
  const bool nearEdge = edge == FloatFramePart::kLeftEdge || edge == FloatFramePart::kTopEdge;
  const bool sideways = edge == FloatFramePart::kLeftEdge || edge == FloatFramePart::kRightEdge;
  ToolbarLayout layout = bar->GetFloatingLayout();
  const ZSIZE former = layout.size;
  ZRECT outline = before;
  Overlay overlay(host_.frame);
  const TrackEnd end = Wnd_TrackDrag(bar->Window(), [&](const TrackStep& step) {
    const ZPOINT grown =
        host_.units.ToUnits(nearEdge ? startPoint - step.screenPoint : step.screenPoint - startPoint);
    layout = sideways ? LayOutItemsForWidth(bar->GetItems(), std::max(0, former.width + grown.x))
                      : LayOutItemsForHeight(bar->GetItems(), std::max(0, former.height + grown.y));
    const ZSIZE size = GetFloatFrameSize(bar->GetWindowSize(layout));
    outline = ZRECT::FromPositionAndSize(
        nearEdge ? ZPOINT{before.right - size.width, before.bottom - size.height} : before.TopLeft(), size);
    overlay.ShowFrame(outline, kFloatingOutline);
    return true;
  });
  if (end == TrackEnd::kCancelled) return;
  bar->position = outline.TopLeft();
  LayOutFloatingToolBar(bar, std::move(layout));
}

void ToolbarManager::AddCommandAt(uint32_t command, ZPOINT point) {
  if (CToolBar* bar = FindToolBarAt(point)) {
    if (bar->Insert(bar->PointToIndex(point), command)) Refresh(bar);
    return;
  }
  CToolBar* bar = CreateToolBar({.commands = {command}});
  const DockSide side = GetDockSideAt(point);
  if (bar->GetCount() == 0) {
    DestroyToolBar(bar);
  } else if (side != kFloating && bar->EnableDocking(side)) {
    dock_.ConvertLinesToRows(side);
    DockControlBar(bar, side, ToStripCoordinates(side, point));
  } else {
    FloatControlBar(bar, point);
  }
}

void ToolbarManager::DragToolBarButton(CToolBar* bar, ZPOINT startPoint) {
  const std::optional<size_t> index = bar->HitTest(startPoint);
  ZPOINT dropped = startPoint;
  if (!index || !uikit::DragRect(bar->Window(), &dropped, bar->GetItemRect(*index), kFloatingOutline)) return;
  DropButton(bar, *index, startPoint, dropped);
  bar->FixupToolBar();
  if (bar->GetCount() == 0)
    DestroyToolBar(bar);
  else
    Refresh(bar);
}

void ToolbarManager::DropButton(CToolBar* bar, size_t index, ZPOINT startPoint, ZPOINT endPoint) {
  if (CToolBar* target = FindToolBarAt(endPoint); target != bar) {
    const uint32_t command = bar->IndexToCommand(index);
    bar->Delete(index);
    if (target) AddCommandAt(command, endPoint);
    return;
  }
  const ZPOINT moved = host_.units.ToUnits(endPoint - startPoint);
  const int32_t along = IsVertical(bar->side) ? moved.y : moved.x;
  if (std::abs(along) > kNudge || (bar->IsFloating() && std::abs(moved.y) > kNudge)) {
    bar->Move(index, bar->PointToIndex(endPoint));
  } else if (along > 0) {
    bar->Insert(index, 0);
  } else if (index > 0 && bar->IndexToCommand(index - 1) == 0) {
    bar->Delete(index - 1);
  }
}

}  // namespace reader::shell
