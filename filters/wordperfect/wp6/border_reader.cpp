#include "filters/wordperfect/wp6/border_reader.h"

namespace wp::v6 {
namespace {

constexpr int32_t kSingle = 20, kDouble = 40, kThick = 60, kExtraThick = 120, kButton = 50, kDashed = 40,
                  kDotted = 40;
// The line widths for the predefined styles, in the order of their selectors 0, -1, -2 and so on (see
// border_reader.h).
constexpr int32_t kLineWidths[] = {kSingle, kDouble, kDashed, kDotted, kThick, kExtraThick,
                                   kDouble, kDouble, kButton, kButton, kSingle};
constexpr int32_t kBorderWidths[] = {0,           kSingle, kDouble, kDashed, kDotted, kThick,
                                     kExtraThick, kDouble, kDouble, kThick,  kButton};
constexpr uint8_t kOtherGray = 175;
constexpr uint8_t kGrays[] = {225, 200, 175, 150, 125, 100, 75, 50, 25, 0, kOtherGray, 242};

constexpr size_t kSelectorAt = 6;

int32_t GetSelector(const Packet& packet) {
  return packet.AfterChildren().I16(kSelectorAt);
}

// Returns the data from the selector on, without the name that follows the selector in some packets. So
// everything after the name has the same offsets in all packets.
ByteRange FromSelector(const Packet& packet) {
  return packet.AfterChildren().SliceFrom(kSelectorAt + std::max(GetSelector(packet), 0));
}

template <typename T, size_t kCount>
T Select(const T (&table)[kCount], int32_t selector, T defaultValue) {
  return selector <= 0 && static_cast<size_t>(-selector) < kCount ? table[-selector] : defaultValue;
}

}  // namespace

// In the data that `FromSelector` returns, the number of lines is at offset 7. Each line has its size (16
// bits) at offset 0, its width at 3, and its color at 7. For a style with its own name, the widths of all
// lines are added. The widths of the predefined styles are already such sums.
tagTAVBORDER ProcessBorderLineStyle(const Packet& packet, ColorOf color) {
  if (packet.type != kLineStylePacket) return {};
  tagTAVBORDER border{.space = 2, .width = Select(kLineWidths, GetSelector(packet), 0)};
  const bool isNamed = GetSelector(packet) > 0;
  ByteRange lines = FromSelector(packet).SliceFrom(8);
  const int count = FromSelector(packet).U8(7);
  for (int number = 0; number < count; ++number) {
    if (number == 0 || color == ColorOf::kLastLine) border.color = lines.Color(7);
    if (isNamed) border.width += ToTwips(lines.U16(3));
    if (color == ColorOf::kFirstLine && !isNamed) break;
    lines = lines.SliceFrom(2 + lines.U16(0));
  }
  return border;
}

tagTAVBORDER GetOwnLine(const Packet& style) {
  return {.width = GetSelector(style) > 0 ? 0 : Select(kBorderWidths, GetSelector(style), kSingle)};
}

// In the data that `FromSelector` returns, offset 4 contains a bit for each side (left, right, top, bottom).
// It specifies whether the child packet for this side applies.
BorderReader ProcessBorderStyle(const WP_PARSER& parser, const Packet& style) {
  const auto side = [&](size_t index) {
    if (!(FromSelector(style).U8(4) >> index & 1)) return GetOwnLine(style);
    return ProcessBorderLineStyle(parser.GetPacket(style.GetChild(index)),
                                  index % 2 ? ColorOf::kLastLine : ColorOf::kFirstLine);
  };
  return {.left = side(0), .top = side(2), .right = side(1), .bottom = side(3)};
}

// Supports only the predefined shades of gray.
tagTAVSHADE ProcessBorderFillStyle(const Packet& packet) {
  if (packet.type != kFillStylePacket) return {};
  const ByteRange fill = packet.AfterChildren();
  if (GetSelector(packet) > 0 || fill.U8(19) != 0 || fill.U8(23) != 0) return {};
  return {.pattern = 1, .color = Select(kGrays, GetSelector(packet), kOtherGray) * 0x010101u};
}

}  // namespace wp::v6
