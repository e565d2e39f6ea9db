/*
 * Computes where a popup's inside goes: the wanted size is bounded first, then a side of the link
 * is chosen, and last the result is shifted into the work area.
 */
#include "reader/view/popups/placement.h"

#include <algorithm>

namespace reader {

ZRECT CalcPopupRect(ZSIZE preferredSize, const ZRECT& link, const ZRECT& workArea) {
  constexpr ZSIZE kLeast{120, 60};
  const ZRECT room{workArea.left + kPopupMargin, workArea.top + kPopupTitleHeight,
                   workArea.right - kPopupMargin, workArea.bottom};
  // The room is applied last, so a work area narrower than 128 pixels gives less than the least
  // width.
  const ZSIZE size{std::min(std::max(preferredSize.width, kLeast.width), room.Width()),
                   std::min(std::max(preferredSize.height, kLeast.height), room.Height())};
  const bool above = link.Center().y >= workArea.Center().y;
  const int32_t left = link.Center().x - size.width / 2;
  const int32_t top = above ? link.top - size.height : link.bottom + kPopupTitleHeight;
  return ZRECT::FromPositionAndSize({std::clamp(left, room.left, room.right - size.width),
                                     std::clamp(top, room.top, room.bottom - size.height)},
                                    size);
}

}  // namespace reader
