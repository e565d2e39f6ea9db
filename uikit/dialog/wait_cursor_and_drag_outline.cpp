#include "uikit/dialog/wait_cursor_and_drag_outline.h"

#include "platform/desk/desktop.h"
#include "platform/desk/loop.h"
#include "platform/desk/window.h"

namespace uikit {

std::string GetIntegerFormat(int64_t value) {
  return desk::Desk_FormatGroupedNumber(value);
}

void PaintWhileWaiting(int32_t milliseconds) {
  const desk::WaitCursor waiting;
  desk::Loop_ProcessWindowEvents(nullptr, milliseconds);
}

bool DragRect(ZWND window, ZPOINT* point, const ZRECT& rect, int thickness) {
  if (desk::Wnd_GetCapture() || !rect.Contains(*point)) return false;
  const ZPOINT start = *point;
  desk::Overlay outline(window);
  outline.ShowFrame(rect, thickness);
  return desk::Wnd_TrackDrag(window, [&](const desk::TrackStep& step) {
           *point = step.screenPoint;
           outline.ShowFrame(rect.Moved(point->x - start.x, point->y - start.y), thickness);
           return true;
         }) == desk::TrackEnd::kReleased;
}

}  // namespace uikit
