// The layout of toolbars is calculated and stored in bar units. One unit is 4/3 pixels, or more if a row
// would otherwise be too low for a combo box.
#pragma once

#include <algorithm>
#include <cmath>

#include "platform/desk/style.h"
#include "reader/shell/toolbars/toolbar_layout.h"

namespace reader::shell {

class ToolbarUnits {
 public:
  ToolbarUnits()
      : pixelsPerUnit_(
            std::max(4.0 / 3, 1.0 * desk::Style_Metric(desk::Metric::kFieldHeight) / kButtonSize.height)) {}

  int32_t ToPixels(int32_t units) const { return static_cast<int32_t>(std::lround(units * pixelsPerUnit_)); }
  ZPOINT ToPixels(ZPOINT point) const { return {ToPixels(point.x), ToPixels(point.y)}; }
  ZSIZE ToPixels(ZSIZE size) const { return {ToPixels(size.width), ToPixels(size.height)}; }
  ZRECT ToPixels(const ZRECT& rect) const {
    return {ToPixels(rect.left), ToPixels(rect.top), ToPixels(rect.right), ToPixels(rect.bottom)};
  }
  int32_t ToUnits(int32_t pixels) const { return static_cast<int32_t>(std::lround(pixels / pixelsPerUnit_)); }
  ZPOINT ToUnits(ZPOINT point) const { return {ToUnits(point.x), ToUnits(point.y)}; }

 private:
  double pixelsPerUnit_;
};

}  // namespace reader::shell
