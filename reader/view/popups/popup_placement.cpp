/*
 * Turns a preferred size and a link's rectangle into a popup's client rectangle. It limits the
 * size, picks a side of the link, and then shifts the result into the available area, even if it
 * then covers the link.
 */
#include "reader/view/popups/popup_placement.h"

#include <algorithm>

namespace reader {

ZRECT CalcPopupRect(ZSIZE preferredSize, const ZRECT& link, const ZRECT& workArea) {
  constexpr ZSIZE kMinSize{120, 60};
  const ZRECT available{workArea.left + kPopupMargin, workArea.top + kPopupTitleHeight,
                        workArea.right - kPopupMargin, workArea.bottom};
  const ZSIZE size{std::min(std::max(preferredSize.width, kMinSize.width), available.Width()),
                   std::min(std::max(preferredSize.height, kMinSize.height), available.Height())};
  const bool above = link.Center().y >= workArea.Center().y;
  const int32_t left = link.Center().x - size.width / 2;
  const int32_t top = above ? link.top - size.height : link.bottom + kPopupTitleHeight;
  // std::clamp needs ordered bounds. They are, because `size` was limited to the available area
  // above.
  return ZRECT::FromPositionAndSize({std::clamp(left, available.left, available.right - size.width),
                                     std::clamp(top, available.top, available.bottom - size.height)},
                                    size);
}

}  // namespace reader
