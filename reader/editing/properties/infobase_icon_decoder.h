// Decodes the icon that an infobase can contain in its property "ICO":
//
//   header  the header of an uncompressed bitmap; at least 40 bytes. Its height is twice that of the icon
//   table   the color table, if a pixel has 8 bits or less
//   colors  the rows of pixels, starting at the bottom. Each row is padded to a multiple of four bytes
//   mask    the same with one bit for each pixel, which is set if the pixel is transparent
#pragma once

#include "platform/bitmap.h"

namespace reader {

// Returns nullopt if the icon is incomplete or invalid.
std::optional<platform::Raster> DecodeIcon(std::string_view bytes);

}  // namespace reader
