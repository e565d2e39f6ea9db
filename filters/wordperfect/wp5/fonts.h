// The fonts of a document of version 5. An entry of their table has 86 bytes:
//
//   18 u16 offset in the packet of names    25 u16 size of a fixed pitch    35 u24 type flags    49 style
//   (5.1)
#pragma once

#include <optional>
#include <string>

#include "filters/wordperfect/shared/byte_range.h"
#include "filters/wordperfect/wp5/format.h"

namespace wp::v5 {

struct Font {
  std::string face;  // without the words for pitch, size and style
  Family family;
  int32_t fixedSize;  // in fiftieths of a point
  bool isBold, isItalic;
};

// None when the document has no such font.
std::optional<Font> FindFont(ByteRange table, ByteRange names, uint8_t number);
// The name that a printer's font has on the screen.
std::string_view ExpandFaceName(std::string_view face);

}  // namespace wp::v5
