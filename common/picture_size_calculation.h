// Calculates the size of a picture in text. The screen, print and exports all use these functions, so that a
// picture has the same size everywhere. All measurements are in twips (1/1440 inch).
#pragma once

#include "common/txr.h"

namespace common {

struct PictureSize {
  int32_t width = 0;
  int32_t height = 0;

  bool operator==(const PictureSize&) const = default;
};

// Width and height of a picture whose size is unknown.
constexpr int32_t kPlaceholderSize = 360;

// Limits a stored measurement of a picture or its borders to the valid range.
int32_t ClampPictureMeasure(int64_t twips);
// Returns the size at which a picture is displayed if there is enough space for it. `requested` is the size
// that the text specifies. If its width or height is 0, this side is calculated from the proportions of
// `natural`. If both are 0, the result is the natural size.
PictureSize GetPictureSize(PictureSize requested, PictureSize natural);
// Returns the total width and height of the borders around a picture, including the space inside them.
PictureSize GetPictureFrame(const tagTAVXPICTURE& format);
// Returns the maximum width of a picture in a paragraph with this format. `width` is the width of the page or
// cell that contains the paragraph. A picture of this width fits into every line.
int32_t GetMaxPictureWidth(const tagTAVPARA& format, int32_t width);
// Makes a picture smaller, but keeps its proportions, so that it fits into `space`. If the width or height of
// `space` isn't positive, this side isn't limited.
PictureSize FitPicture(PictureSize size, PictureSize space);

}  // namespace common
