/*
 * Does the whole-number arithmetic for showing an object: it scales a size, fits it into a room
 * and turns scroll codes into positions. Positions between 0 and Last keep the object in view, and
 * Target returns no others.
 */
#include "controls/object_pane/geometry.h"

#include <algorithm>

#include "platform/desk/messages.h"

namespace controls {

ZSIZE Scaled(ZSIZE size, int64_t factor, int64_t divisor) {
  constexpr int64_t kLongest = 1 << 30;
  const auto scaled = [&](int64_t length) {
    return static_cast<int32_t>(std::clamp<int64_t>((length * factor + divisor / 2) / divisor, 1, kLongest));
  };
  return {scaled(size.width), scaled(size.height)};
}

ZSIZE FittedInto(ZSIZE size, ZSIZE room) {
  // The width is tried first. A size of 200 by 100 in a room of 100 by 20 becomes 100 by 50, which
  // is too high, and then 40 by 20.
  const ZSIZE asWide = Scaled(size, room.width, size.width);
  return asWide.height <= room.height ? asWide : Scaled(size, room.height, size.height);
}

int32_t ScrolledAxis::Last() const {
  return std::max(extent - window, 0);
}

int32_t ScrolledAxis::Origin() const {
  return std::max((window - extent) / 2, 0) - position;
}

int32_t ScrolledAxis::Target(uint32_t code, int32_t thumb) const {
  const int32_t page = std::max(window - kObjectLineStep, 1);
  int32_t wanted = position;
  switch (code) {
    case desk::SB_LINEUP:
      wanted -= kObjectLineStep;
      break;
    case desk::SB_LINEDOWN:
      wanted += kObjectLineStep;
      break;
    case desk::SB_PAGEUP:
      wanted -= page;
      break;
    case desk::SB_PAGEDOWN:
      wanted += page;
      break;
    case desk::SB_THUMBPOSITION:
    case desk::SB_THUMBTRACK:
      wanted = thumb;
      break;
    default:
      break;
  }
  return std::clamp(wanted, 0, Last());
}

}  // namespace controls
