// The two kinds of coordinates. What is stored is a `UnitRect`, in dialog units from the corner of the
// dialog's client area. What is shown and clicked is a `ZRECT`, in pixels from the corner of the canvas, and
// is always derived from that.
#pragma once

#include "platform/desk/types.h"

namespace stencil {

constexpr int kHandleSize = 6;  // pixels

struct UnitSize {
  int cx = 0, cy = 0;
  bool operator==(const UnitSize&) const = default;
};

struct UnitRect {
  int16_t x = 0, y = 0, cx = 0, cy = 0;

  bool operator==(const UnitRect&) const = default;
  UnitRect Moved(UnitSize offset) const;
};

// The nearest that a file can hold; a length is at least 1.
int16_t ToPosition(int units);
int16_t ToLength(int units);

class Metrics {
 public:
  // The pixels of four units across and eight down, and of the caption bar.
  Metrics(ZSIZE baseUnits, int captionHeight);

  // Where the client area begins.
  ZPOINT GetOrigin() const { return origin_; }

  // Halves are rounded away from zero.
  int PixelsX(int units) const;
  int PixelsY(int units) const;
  int UnitsX(int pixels) const;
  int UnitsY(int pixels) const;

  ZRECT ToPixels(const UnitRect& rect) const;
  // The place that comes nearest to `wanted`. A number whose pixels are as before is not converted back.
  UnitRect ToUnits(const UnitRect& oldRect, const ZRECT& pixels) const;

 private:
  ZSIZE base_;
  ZPOINT origin_;
};

}  // namespace stencil
