// Calculates where the area of a link is in the displayed picture.
#pragma once

#include "handlers/clickable_pictures/links/link.h"
#include "handlers/decoded_image.h"

namespace handlers::hgx {

constexpr int32_t kCornerRadius = 8;  // corner radius of rounded rectangles, in pixels at any zoom

ZSIZE SizeToPixels(TwipSize size);
// Converts the link's points to the unit HGX_RELATIVE. `naturalSize` is the size of the image.
void MakeLinkRelative(TwipSize naturalSize, Link* link);
// Converts the position of a pixel to the unit HGX_RELATIVE. `pictureSize` is the displayed size of the
// picture in pixels.
ZPOINT ToRelativePoint(ZPOINT pixel, ZSIZE pictureSize);

// An area in pixels, relative to the picture's top left corner. The right and bottom edges are not part of
// the area.
class LinkRegion {
 public:
  // The points of `link` must be in the unit HGX_RELATIVE.
  LinkRegion(const Link& link, ZSIZE picture);

  const std::vector<ZPOINT>& Points() const { return points_; }
  const ZRECT& Bounds() const { return bounds_; }
  bool Contains(ZPOINT point) const;

 private:
  uint8_t shape_;
  std::vector<ZPOINT> points_;
  ZRECT bounds_;
};

}  // namespace handlers::hgx
