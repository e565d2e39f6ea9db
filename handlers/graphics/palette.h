#pragma once

#include <QImage>

#include "handlers/image.h"

namespace handlers::graphics {

// An opaque picture with at most so many colours: its own, or where it has more, those that fit it best.
QImage ReduceColors(const Image& image, size_t maxColors);

}  // namespace handlers::graphics
