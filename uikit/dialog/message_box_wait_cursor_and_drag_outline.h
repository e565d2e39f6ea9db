// Small functions for the windows of all programs.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "common/message.h"
#include "platform/desk/types.h"

namespace uikit {

// Shows a message box (platform/desk/common_dialogs.h). `format` may contain "%s" and "%d", and must be a
// literal or a text from the resources. Pass names, paths and error messages as `inserts`, because they could
// contain a "%" themselves.
int SMessageBox(ZWND owner, std::string_view format, std::string_view caption, uint32_t style,
                std::initializer_list<common::Insert> inserts = {});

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
