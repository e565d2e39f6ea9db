/*
 * Assembles SVG text: MakeSvgRect produces single elements, and MakeSvgPicture wraps a string of
 * elements in a root element and turns it into a picture.
 */
#include "reader/editing/format_preview/color_swatches.h"

#include "common/message.h"

namespace reader {

std::string MakeSvgRect(const ZRECT& rect, ZCOLOR color) {
  return common::FormatPrintf("<rect x='%d' y='%d' width='%d' height='%d' fill='rgb(%d,%d,%d)'/>",
                              {rect.left, rect.top, rect.Width(), rect.Height(), int{desk::GetRed(color)},
                               int{desk::GetGreen(color)}, int{desk::GetBlue(color)}});
}

desk::Picture MakeSvgPicture(std::string_view shapes, int32_t sideLength) {
  const std::string head = common::FormatPrintf(
      "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 %d %d'>", {sideLength, sideLength});
  // The shapes are inserted without escaping, so they must already be well-formed SVG elements.
  return desk::Picture::FromBytes(head + std::string(shapes) + "</svg>");
}

}  // namespace reader
