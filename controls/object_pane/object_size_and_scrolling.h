// Calculates the size at which an object is shown, and which part of it is in view.
#pragma once

#include "platform/desk/types.h"

namespace controls {

// Multiplies both lengths by `factor` / `divisor` and rounds them. The results are between 1 and 2^30, so
// that positions can be added to them without overflow.
ZSIZE ScaleSize(ZSIZE size, int64_t factor, int64_t divisor);
// Returns the largest size with the same proportions that fits into `available`.
ZSIZE FitSize(ZSIZE size, ZSIZE available);

// The size and the scroll position of an object in one direction, in pixels.
struct ScrolledAxis {
  int32_t GetMaxPosition() const;
  // Returns the position of the object's left or top edge in the window. An object that is smaller than the
  // window is centered.
  int32_t GetObjectStart() const;
  // Returns the scroll position that results from a desk::SB_ code, limited to the possible range.
  int32_t GetTargetPosition(uint32_t code, int32_t thumb) const;

  int32_t objectSize = 0;
  int32_t windowSize = 0;
  int32_t position = 0;
};

constexpr int32_t kObjectLineStep = 24;  // pixels per line when scrolling; a quarter of an inch

}  // namespace controls
