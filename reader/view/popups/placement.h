// Where a popup stands.
#pragma once

#include "platform/desk/types.h"

namespace reader {

constexpr int32_t kPopupMargin = 4;
// The desktop puts it above the popup's inside, and tells nobody beforehand how high it is.
constexpr int32_t kPopupTitleHeight = 28;

// Its inside, for a wanted size in pixels: centred on the link, below it in the upper half of the work area
// and else above it, and always within that area.
ZRECT CalcPopupRect(ZSIZE preferredSize, const ZRECT& link, const ZRECT& workArea);

}  // namespace reader
