// Calculates the position of a popup on the screen.
#pragma once

#include "platform/desk/types.h"

namespace reader {

constexpr int32_t kPopupMargin = 4;
// Estimated height of a popup's title bar. The window manager adds the title bar above the window, and its
// height isn't known before the window is shown.
constexpr int32_t kPopupTitleHeight = 28;

// Returns the client area of a popup. `preferredSize` is in pixels. The popup is centered on the link. It is
// below the link if the link is in the upper half of the work area, otherwise above it. It never extends
// beyond the work area.
ZRECT CalcPopupRect(ZSIZE preferredSize, const ZRECT& link, const ZRECT& workArea);

}  // namespace reader
