#pragma once

#include <QImage>

#include "handlers/image.h"

namespace handlers::graphics {

// Returns an opaque copy of the picture with at most `maxColors` colors. If the picture has more colors, they
// are replaced with the closest matches.
QImage ReduceColors(const Image& image, size_t maxColors);

}  // namespace handlers::graphics
