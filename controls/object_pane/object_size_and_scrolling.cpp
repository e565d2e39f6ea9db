/*
 * Calculates sizes and scroll positions in whole numbers, with 64-bit products for scaling.
 * FitSize builds on ScaleSize, and GetTargetPosition keeps its result within GetMaxPosition.
 */
#include "controls/object_pane/object_size_and_scrolling.h"

#include <algorithm>

#include "platform/desk/messages.h"

namespace controls {

ZSIZE ScaleSize(ZSIZE size, int64_t factor, int64_t divisor) {
  constexpr int64_t kMaxLength = 1 << 30;
  const auto scaled = [&](int64_t length) {
    return static_cast<int32_t>(
        std::clamp<int64_t>((length * factor + divisor / 2) / divisor, 1, kMaxLength));
  };
  return {scaled(size.width), scaled(size.height)};
}

ZSIZE FitSize(ZSIZE size, ZSIZE available) {
  // Neither length of `size` may be 0, because each can become the divisor.
  const ZSIZE asWide = ScaleSize(size, available.width, size.width);
  return asWide.height <= available.height ? asWide : ScaleSize(size, available.height, size.height);
}

int32_t ScrolledAxis::GetMaxPosition() const {
  return std::max(objectSize - windowSize, 0);
}

int32_t ScrolledAxis::GetObjectStart() const {
  // An object of 100 pixels in a window of 300 starts at 100. One of 500 pixels at position 50
  // starts at -50.
  return std::max((windowSize - objectSize) / 2, 0) - position;
}

int32_t ScrolledAxis::GetTargetPosition(uint32_t code, int32_t thumb) const {
  // A page leaves one line step in view: 176 pixels for a window of 200.
  const int32_t page = std::max(windowSize - kObjectLineStep, 1);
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
  return std::clamp(wanted, 0, GetMaxPosition());
}

}  // namespace controls
