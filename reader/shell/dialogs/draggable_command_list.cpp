/*
 * Implements a window that shows commands as a grid of buttons and lets the user drag them out.
 * Each window owns a Panel with its commands and callbacks, from WM_CREATE to WM_NCDESTROY.
 * Painting and mouse handling both get their positions from CellRect, so what is drawn and what is
 * hit agree. The callbacks report hovering, right clicks and drops to the owner of the control.
 */
#include "reader/shell/dialogs/draggable_command_list.h"

#include <utility>

#include "platform/desk/drawing.h"
#include "platform/desk/window.h"
#include "reader/shell/toolbars/command_icons.h"
#include "reader/shell/toolbars/toolbar_units.h"
#include "uikit/dialog/wait_cursor_and_drag_outline.h"

namespace reader::shell {
namespace {

using namespace desk;

struct Panel {
  DraggableCommandList cells;
  uint32_t pointedAt = 0;
};

ZRECT CellRect(ZWND window, size_t index) {
  constexpr int32_t kMargin = 10;
  constexpr ZSIZE kPitch{28, 26};
  const ToolbarUnits units;
  // The first button and the margin are subtracted here, and the `+ 1` below counts that button
  // again. A room of 100 units gives 100 / 28 + 1 = 4 columns, so index 5 is in column 1 of row 1,
  // at (38, 36). Even a very narrow window keeps one column, which also prevents a division by
  // zero.
  const int32_t room = units.ToUnits(Wnd_GetClientRect(window).Width()) - kMargin - kButtonSize.width;
  const int32_t columns = std::max(room, 0) / kPitch.width + 1, at = static_cast<int32_t>(index);
  return units.ToPixels(ZRECT::FromPositionAndSize(
      {kMargin + at % columns * kPitch.width, kMargin + at / columns * kPitch.height}, kButtonSize));
}

void Paint(ZWND window, const Panel& panel, ZDC surface) {
  constexpr int32_t kPictureSize = 22;
  for (size_t i = 0; i < panel.cells.commands.size(); ++i) {
    const ZRECT cell = CellRect(window, i);
    Style_DrawToolButton(surface, cell,
                         panel.cells.commands[i] == panel.pointedAt ? kStatePressed : kStateHovered);
    Draw_Picture(surface, GetButtonPicture(panel.cells.commands[i]),
                 ZRECT::FromPositionAndSize(cell.Center() - ZPOINT{kPictureSize / 2, kPictureSize / 2},
                                            {kPictureSize, kPictureSize}));
  }
}

void OnMouse(ZWND window, Panel& panel, uint32_t message, ZPOINT point) {
  size_t index = 0;
  while (index < panel.cells.commands.size() && !CellRect(window, index).Contains(point)) ++index;
  const uint32_t command = index < panel.cells.commands.size() ? panel.cells.commands[index] : 0;
  // Repaints and reports only when the command changes. Until cells are set, the command stays 0,
  // so the empty callbacks are not called.
  if (std::exchange(panel.pointedAt, command) != command) {
    Wnd_SetCursor(window, command ? Cursor::kOpenHand : Cursor::kArrow);
    Wnd_Invalidate(window);
    panel.cells.onHover(command);
  }
  if (command && message == WM_RBUTTONUP) panel.cells.onRightClick(command);
  if (!command || message != WM_LBUTTONDOWN) return;
  constexpr int kOutline = 3;
  // In screen coordinates: DragRect gets the start point here, and afterwards `at` is passed on as
  // the point of the drop.
  ZPOINT at = Wnd_ToScreen(window, point);
  Wnd_SetCursor(window, Cursor::kClosedHand);
  const bool isDropped =
      uikit::DragRect(window, &at, Wnd_ToScreen(window, CellRect(window, index)), kOutline);
  // The window may be destroyed during the drag, and its Panel with it, so nothing of either may
  // be used before this check.
  if (!Wnd_Exists(window)) return;
  Wnd_SetCursor(window, Cursor::kArrow);
  if (isDropped) panel.cells.onDrop(command, at);
}

intptr_t CommandCells_WindowProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  Panel* panel = Wnd_GetDataAs<Panel>(window);
  switch (message) {
    case WM_CREATE:
      Wnd_SetData(window, new Panel);
      return 0;
    case WM_NCDESTROY:
      delete panel;
      return 0;
    case WM_PAINT:
      Paint(window, *panel, GetPaintSurface(wparam));
      return 0;
    case WM_MOUSELEAVE:
      // The empty point (0, 0) lies in the margin, outside all cells, so this clears the
      // highlighted command.
      OnMouse(window, *panel, message, {});
      return 0;
    case WM_MOUSEMOVE:
    case WM_LBUTTONDOWN:
    case WM_RBUTTONUP:
      OnMouse(window, *panel, message, GetPointParam(lparam));
      return 0;
    default:
      return Wnd_CallDefault(window, message, wparam, lparam);
  }
}

}  // namespace

void CommandCells_Register() {
  Wnd_RegisterClass(
      {.name = "BrixaCommandCells", .procedure = CommandCells_WindowProc, .background = SystemColor::kFace});
}

void CommandCells_SetCells(ZWND window, DraggableCommandList cells) {
  // Also resets `pointedAt` to 0, since the old command may no longer be in the list.
  if (Panel* panel = Wnd_GetDataAs<Panel>(window)) *panel = {std::move(cells)};
  Wnd_Invalidate(window);
}

}  // namespace reader::shell
