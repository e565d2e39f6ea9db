// The small window around a floating toolbar. It draws its own title bar, because the user couldn't dock the
// toolbar by dragging the window manager's title bar.
#pragma once

#include <functional>

#include "platform/desk/types.h"

namespace reader::shell {

enum class FloatFramePart { kTitle, kCloseBox, kLeftEdge, kTopEdge, kRightEdge, kBottomEdge };

// Creates the window for a floating toolbar, which is hidden at first. `onAction` is called when the user
// presses the mouse button on the title bar or an edge, or clicks the close button.
ZWND CreateFloatFrame(ZWND owner, std::function<void(FloatFramePart part, ZPOINT onScreen)> onAction);
// Returns the position of the toolbar inside this window.
ZPOINT GetFloatFrameOffset();
// Returns the size of this window for a toolbar of the given size.
ZSIZE GetFloatFrameSize(ZSIZE contentSize);

}  // namespace reader::shell
