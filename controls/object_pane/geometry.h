// How large an object is shown, and which part of it is in view.
#pragma once

#include "platform/desk/types.h"

namespace controls {

// Both lengths times `factor` over `divisor`, rounded. None is below 1, or too large to add up.
ZSIZE ScaleSize(ZSIZE size, int64_t factor, int64_t divisor);
// The largest size of the same proportions within the room.
ZSIZE FitSize(ZSIZE size, ZSIZE available);

// One direction of the object pane, in pixels.
struct ScrolledAxis {
  int32_t Last() const;
  // Where the object begins: one that is smaller than the window stands in its middle.
  int32_t Origin() const;
  // The position that a desk::SB_ code asks for, as far as it can be reached.
  int32_t GetTargetPosition(uint32_t code, int32_t thumb) const;

  int32_t objectSize = 0;  // of the object
  int32_t windowSize = 0;
  int32_t position = 0;
};

constexpr int32_t kObjectLineStep = 24;  // a quarter of an inch

}  // namespace controls
