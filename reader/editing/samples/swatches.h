// Small pictures of coloured areas, sharp at every scale.
#pragma once

#include <string>
#include <string_view>

#include "platform/desk/picture.h"

namespace reader {

std::string SvgRect(const ZRECT& rect, ZCOLOR color);
// A square picture of these shapes, `side` of their units wide.
desk::Picture SvgPicture(std::string_view shapes, int32_t side);

}  // namespace reader
