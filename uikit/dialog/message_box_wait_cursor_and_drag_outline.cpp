#include "uikit/dialog/message_box_wait_cursor_and_drag_outline.h"

#include "platform/desk/common_dialogs.h"
#include "platform/desk/desktop.h"
#include "platform/desk/loop.h"
#include "platform/desk/window.h"

namespace uikit {

int SMessageBox(ZWND owner, std::string_view format, std::string_view caption, uint32_t style,
                std::initializer_list<common::Insert> inserts) {
  return desk::Dlg_MessageBox(owner, common::FormatPrintf(format, inserts), caption, style);
}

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
