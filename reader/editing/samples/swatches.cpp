/*
 * Builds SVG source from filled rectangles and wraps it in a root element, from which the picture
 * is made.
 */
#include "reader/editing/samples/swatches.h"

#include "common/message.h"

namespace reader {

std::string SvgRect(const ZRECT& rect, ZCOLOR color) {
  return common::FormatPrintf("<rect x='%d' y='%d' width='%d' height='%d' fill='rgb(%d,%d,%d)'/>",
                              {rect.left, rect.top, rect.Width(), rect.Height(), int{desk::GetRed(color)},
                               int{desk::GetGreen(color)}, int{desk::GetBlue(color)}});
}

desk::Picture SvgPicture(std::string_view shapes, int32_t side) {
  // A side of 16 gives the view box "0 0 16 16", so shapes beyond 16 fall outside it.
  const std::string head =
      common::FormatPrintf("<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 %d %d'>", {side, side});
  return desk::Picture::FromBytes(head + std::string(shapes) + "</svg>");
}

}  // namespace reader
