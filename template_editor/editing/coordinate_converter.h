// Conversion between two kinds of coordinates. Files contain a `UnitRect`, in dialog units from the corner of
// the dialog's client area. The canvas and the mouse use a `ZRECT`, in pixels from the corner of the canvas.
// Pixels are always calculated from dialog units.
#pragma once

#include "platform/desk/types.h"

namespace template_editor {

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

// These functions limit a value to what a file can store. A length is at least 1.
int16_t ClampPosition(int units);
int16_t ClampLength(int units);

class CoordinateConverter {
 public:
  // `baseUnits` is the size in pixels of 4 horizontal and 8 vertical dialog units. `captionHeight` is in
  // pixels.
  CoordinateConverter(ZSIZE baseUnits, int captionHeight);

  // Returns the position of the client area on the canvas.
  ZPOINT GetOrigin() const { return origin_; }

  // These functions convert a length or an offset. Halves are rounded away from zero.
  int ToPixelsX(int units) const;
  int ToPixelsY(int units) const;
  int ToUnitsX(int pixels) const;
  int ToUnitsY(int pixels) const;

  ZRECT ToPixels(const UnitRect& rect) const;
  // Converts a rectangle to dialog units. Coordinates that are the same in pixels as those of `oldRect` keep
  // their exact value.
  UnitRect ToUnits(const UnitRect& oldRect, const ZRECT& pixels) const;

 private:
  ZSIZE base_;
  ZPOINT origin_;
};

}  // namespace template_editor
