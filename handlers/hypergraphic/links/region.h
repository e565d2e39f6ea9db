// Where an area lies on the picture as it is shown.
#pragma once

#include "handlers/hypergraphic/links/link.h"
#include "handlers/image.h"

namespace handlers::hgx {

constexpr int32_t kCornerRadius = 8;  // of a rounded rectangle, in pixels at any zoom

ZSIZE SizeToPixels(TwipSize size);
// Gives a link the unit HGX_RELATIVE, on an image of this natural size.
void MakeRelative(TwipSize naturalSize, Link* link);
// The relative point that is shown at this pixel of a picture of that size.
ZPOINT ToRelative(ZPOINT pixel, ZSIZE picture);

// In pixels from the picture's corner. The right and bottom edges lie outside.
class Region {
 public:
  // Of a link in relative units.
  Region(const Link& link, ZSIZE picture);

  const std::vector<ZPOINT>& Points() const { return points_; }
  const ZRECT& Bounds() const { return bounds_; }
  bool Contains(ZPOINT point) const;

 private:
  uint8_t shape_;
  std::vector<ZPOINT> points_;
  ZRECT bounds_;
};

}  // namespace handlers::hgx
