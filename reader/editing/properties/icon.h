// An infobase's own icon, as its property "ICO" has it:
//
//   header   of a bitmap without compression, 40 bytes or more; its height counts both of the following
//   table    of colours, for 8 bits a pixel or less
//   colours  rows from the bottom, each filled up to four bytes
//   mask     the same with one bit a pixel, which is set where the icon is transparent
#pragma once

#include "platform/bitmap.h"

namespace reader {

// None when it is cut short or makes no sense.
std::optional<platform::Raster> DecodeIcon(std::string_view bytes);

}  // namespace reader
