// The small window around a floating toolbar. It draws its own title, since a window manager's could not be
// dragged into a dock.
#pragma once

#include <functional>

#include "platform/desk/types.h"

namespace reader::shell {

enum class FloatFramePart { kTitle, kCloseBox, kLeftEdge, kTopEdge, kRightEdge, kBottomEdge };

// Still hidden. `act` hears of a press on the title or an edge, and of a click on the close box.
ZWND CreateFloatFrame(ZWND owner, std::function<void(FloatFramePart part, ZPOINT onScreen)> onAction);
// Where the bar's window lies within it, and its size around such a window.
ZPOINT GetFloatFrameOffset();
ZSIZE GetFloatFrameSize(ZSIZE contentSize);

}  // namespace reader::shell
