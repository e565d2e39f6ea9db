// Links are stored as a sequence of records, which ends at the end of the data or at a record with the shape
// 0. The first two columns contain the size of each field in bytes:
//
//   older   current
//      1          1        shape
//      -          1        unit; the older format always uses pixels
//      4          4        size of coordinates, type name, data and popup text, plus 6; not used
//      8          8        i16 left, top, right, bottom; in the current format only for shapes 2 to 4
//      -       2 + 4 n     for other shapes: number of points, then i16 x, y of each point
//      6          6        lengths of type name, data and popup text; i16 in the older format, otherwise u16
//      -          2        length of the resource name
//                          type name, data, popup text, resource name; without terminating zeros
#include "common/clickable_area_links.h"

#include <algorithm>

namespace common {
namespace {

constexpr uint8_t kEndOfList = 0;

std::string ReadString(ByteReader& in, size_t length) {
  const Bytes bytes = in.ReadBytes(length);
  return {bytes.begin(), bytes.end()};
}

// Reads a name. Ignores everything after a zero byte.
std::string ReadName(ByteReader& in, size_t length) {
  std::string name = ReadString(in, length);
  if (name.size() > kMaxLinkName) throw DamagedBytes();
  return name.c_str();
}

}  // namespace

std::optional<AreaLink> ReadAreaLink(ByteReader& in, bool isOlderFormat) {
  if (in.AtEnd()) return std::nullopt;
  AreaLink link{.shape = in.ReadU8()};
  if (!isOlderFormat) link.unit = in.ReadU8();
  in.Skip(sizeof(uint32_t));
  if (link.shape == kEndOfList) return std::nullopt;
  const int pointCount = isOlderFormat || IsBoxShape(link.shape) ? 2 : static_cast<int16_t>(in.ReadU16());
  if (pointCount < 0) throw DamagedBytes();
  for (int i = 0; i < 2 * pointCount; ++i) link.coordinates.push_back(static_cast<int16_t>(in.ReadU16()));
  const uint16_t typeLength = in.ReadU16(), dataLength = in.ReadU16(), popupLength = in.ReadU16(),
                 nameLength = isOlderFormat ? 0 : in.ReadU16();
  if (isOlderFormat && std::max({typeLength, dataLength, popupLength}) > INT16_MAX) throw DamagedBytes();
  link.typeName = ReadName(in, typeLength);
  link.data = ReadString(in, dataLength);
  link.popupText = ReadString(in, popupLength);
  link.resourceName = ReadName(in, nameLength);
  return link;
}

std::optional<LinkData> ReadAreaLinkTarget(LinkType type, std::string_view data) {
  std::vector<uint8_t> bytes(data.begin(), data.end());
  // The last byte contains `fitsWindow`. It may be missing.
  if (type == LinkType::kObject && !bytes.empty()) bytes.push_back(0);
  return ReadLinkData(type, bytes);
}

}  // namespace common
