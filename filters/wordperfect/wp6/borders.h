// The packets that define lines, borders and fills. The numbers of their child packets are followed by the
// position of a name. At 6 after these numbers is a signed 16-bit value: 0 or a negative value selects a
// predefined style, and a positive value is the size of the style's own name, which follows.
#pragma once

#include "filters/wordperfect/wp6/parser.h"

namespace wp::v6 {

struct Borders {
  tagTAVBORDER left, top, right, bottom;
};

// For a border that consists of several lines: the line that determines its color.
enum class ColorOf { kFirstLine, kLastLine };

// Returns no line if the packet has another type.
tagTAVBORDER ProcessBorderLineStyle(const Packet& packet, ColorOf color);
// Both functions need the packet of a border style. `GetOwnLine` returns the line that the style has without
// its child packets.
tagTAVBORDER GetOwnLine(const Packet& style);
Borders ProcessBorderStyle(const WP_PARSER& parser, const Packet& style);
// Returns no shading if the packet has another type.
tagTAVSHADE ProcessBorderFillStyle(const Packet& packet);

}  // namespace wp::v6
