// The packets of lines, borders and fills. After their children each has a name's place, and at 6 a word that
// selects a predefined style or, when positive, counts the bytes of one that follows.
#pragma once

#include "filters/wordperfect/wp6/parser.h"

namespace wp::v6 {

struct Borders {
  tagTAVBORDER left, top, right, bottom;
};

// A border of several lines takes its colour from one of them.
enum class ColorOf { kFirstLine, kLastLine };

// No line for a packet of another type.
tagTAVBORDER ProcessBorderLineStyle(const Packet& packet, ColorOf color);
// The packet must be a border style. The first is what it has without its children.
tagTAVBORDER GetOwnLine(const Packet& style);
Borders ProcessBorderStyle(const WP_PARSER& parser, const Packet& style);
// No shading for a packet of another type.
tagTAVSHADE ProcessBorderFillStyle(const Packet& packet);

}  // namespace wp::v6
