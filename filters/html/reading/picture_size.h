// Determines at which size a browser displays a picture.
#pragma once

#include <cstdint>
#include <string_view>

#include "filters/html/syntax/tokenizer.h"
#include "filters/html/text/buffered_text_writer.h"

namespace html {

struct PixelSize {
  int64_t width = 0, height = 0;
};
// Returns an empty size if this isn't a PNG, GIF or JPEG picture. If a photo was taken with a rotated camera,
// returns the size of the upright photo. The size of a JPEG picture can be anywhere in the file. For the
// other types, the first 24 bytes are enough.
PixelSize MeasurePicture(std::string_view bytes);

// Converts a size in pixels. Very large pictures are scaled down, because measures are limited.
PictureSize ToPictureSize(PixelSize size);

// Returns the size that the page specifies for a picture. If it specifies only the width or the height, the
// picture keeps its proportions. Returns an empty size if the page specifies none, or if it can't be stored.
PictureSize ReadPictureSize(const Token& tag, PictureSize own);

// Reduces a photo that is shown in its own size, so that it fits in the window. Many pages do the same in a
// separate style sheet, which isn't imported.
PictureSize LimitPhotoSize(PictureSize requested, PictureSize own);

}  // namespace html
