// Creates small pictures of colored areas. They are vector graphics, so they are sharp at any size.
#pragma once

#include <string>
#include <string_view>

#include "platform/desk/picture.h"

namespace reader {

std::string MakeSvgRect(const ZRECT& rect, ZCOLOR color);
// Creates a square picture that contains these SVG shapes. `sideLength` is the length of its sides in the
// units of the shapes.
desk::Picture MakeSvgPicture(std::string_view shapes, int32_t sideLength);

}  // namespace reader
