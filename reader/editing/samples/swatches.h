// Creates small pictures of colored areas. They are vector graphics, so they are sharp at any size.
#pragma once

#include <string>
#include <string_view>

#include "platform/desk/picture.h"

namespace reader {

std::string SvgRect(const ZRECT& rect, ZCOLOR color);
// Creates a square picture that contains these SVG shapes. `side` is the length of its sides in the units of
// the shapes.
desk::Picture SvgPicture(std::string_view shapes, int32_t side);

}  // namespace reader
