// Small functions for the windows of all programs.
#pragma once

#include <string>

#include "platform/desk/types.h"

namespace uikit {

// Formats a number with the digit grouping of the user's locale.
std::string GetIntegerFormat(int64_t value);

// Waits for the specified time and shows the wait cursor. In the meantime, windows repaint but accept no
// input. Pass this function to `BrixaHelpSetPause`.
void PaintWhileWaiting(int32_t milliseconds);

// Lets the user drag the outline of `rect`. The mouse button must already be pressed at `*point`, which then
// receives the position where the button was released. All positions are in screen coordinates. Returns false
// if the point is outside the rectangle or if the drag was canceled.
bool DragRect(ZWND window, ZPOINT* point, const ZRECT& rect, int thickness);

}  // namespace uikit
