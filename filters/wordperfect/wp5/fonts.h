// The fonts of a WordPerfect 5 document. Each entry in the font table has 86 bytes, which include these
// fields. The first column is their offset:
//
//   18   u16 offset of the name in the packet of font names
//   25   u16 size, for a font with a fixed pitch
//   35   u24 type flags
//   49   style (version 5.1)
#pragma once

#include <optional>
#include <string>

#include "filters/wordperfect/shared/byte_range.h"
#include "filters/wordperfect/wp5/file_format.h"

namespace wp::v5 {

struct Font {
  std::string face;  // name without pitch, size and style
  Family family;
  int32_t fixedSize;  // size of a font with a fixed pitch, in fiftieths of a point
  bool isBold, isItalic;
};

// Returns std::nullopt if the document has no such font.
std::optional<Font> FindFont(ByteRange table, ByteRange names, uint8_t number);
// Returns the name of the screen font that corresponds to a printer font.
std::string_view ExpandFaceName(std::string_view face);

}  // namespace wp::v5
