// Reads the packets that define lines, borders and fills. Each begins with the numbers of its child packets,
// which are followed by 6 other bytes and a signed 16-bit selector. If the selector is 0 or negative, it
// selects a predefined style. If it is positive, it is the size of the style's own name, which follows.
#pragma once

#include "filters/wordperfect/wp6/packet_parser.h"

namespace wp::v6 {

struct BorderReader {
  tagTAVBORDER left, top, right, bottom;
};

// For a border that consists of several lines: the line that determines its color.
enum class ColorOf { kFirstLine, kLastLine };

// Returns the line that the packet defines, or no line if the packet isn't a line style.
tagTAVBORDER ProcessBorderLineStyle(const Packet& packet, ColorOf color);
// Both functions need the packet of a border style. `GetOwnLine` returns the line that the style has without
// its child packets.
tagTAVBORDER GetOwnLine(const Packet& style);
BorderReader ProcessBorderStyle(const WP_PARSER& parser, const Packet& style);
// Returns the shading that the packet defines, or no shading if the packet isn't a fill style.
tagTAVSHADE ProcessBorderFillStyle(const Packet& packet);

}  // namespace wp::v6
