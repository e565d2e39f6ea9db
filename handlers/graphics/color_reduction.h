#pragma once

#include <QImage>

#include "handlers/decoded_image.h"

namespace handlers::graphics {

// Returns a copy of an opaque picture with at most `maxColors` colors. If the picture has more colors, they
// are replaced with the colors that represent it best.
QImage ReduceColors(const Image& image, size_t maxColors);

}  // namespace handlers::graphics
