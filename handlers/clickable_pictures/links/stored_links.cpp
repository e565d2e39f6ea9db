// Links are stored as a sequence of records, which ends at the end of the data or at a record with the shape
// 0. The first two columns contain the size of each field in bytes:
//
//   format 1   format 2
//      1          1        shape
//      -          1        unit; format 1 always uses pixels
//      4          4        size of coordinates, type name, data and popup text, plus 6; not used
//      8          8        i16 left, top, right, bottom; in format 2 only for shapes 2 to 4
//      -       2 + 4 n     for other shapes in format 2: number of points, then i16 x, y of each point
//      6          6        lengths of type name, data and popup text; i16 in format 1, u16 in format 2
//      -          2        length of the resource name
//                          type name, data, popup text, resource name; without terminating zeros
#include "handlers/clickable_pictures/links/stored_links.h"

#include <algorithm>
#include <cstring>

#include "platform/little_endian_reader.h"

namespace handlers::hgx {
namespace {

using common::LinkType;
using platform::AppendLittleEndian;
using platform::LittleEndianReader;

constexpr uint8_t kEndOfList = 0;
constexpr size_t kHeaderSize = 6, kLengthSize = 4;

bool IsBox(uint8_t shape) {
  return shape >= HGX_RECTANGLE && shape <= HGX_ELLIPSE;
}

void ReadPoints(LittleEndianReader& in, int32_t count, Link* link) {
  while (count-- > 0 && !in.HasReadPastEnd()) link->points.push_back({in.ReadI16(), in.ReadI16()});
}

// Reads the type name, data, popup text and resource name, which have these lengths. Returns false if the
// record is damaged.
bool ReadTexts(LittleEndianReader& in, std::initializer_list<int32_t> lengths, Link* link) {
  if (std::ranges::min(lengths) < 0) return false;
  std::string* const texts[] = {&link->typeName, &link->data, &link->popupText, &link->resourceName};
  for (size_t i = 0; i < lengths.size(); ++i) *texts[i] = in.ReadBytes(lengths.begin()[i]);
  for (std::string* name : {&link->typeName, &link->resourceName}) {
    if (name->size() > common::kMaxLinkName) return false;
    name->resize(strlen(name->c_str()));
  }
  return !in.HasReadPastEnd();
}

}  // namespace

std::string CurrentVersionProperty() {
  std::string value;
  AppendLittleEndian<uint32_t>(&value, {kCurrentVersion});
  return value;
}

StoredLinks Hg1_ReadLinks(std::string_view records) {
  StoredLinks read;
  for (LittleEndianReader in(records);;) {
    Link link{.shape = in.ReadU8(), .unit = HGX_PIXELS};
    ReadPoints(in.Skip(kLengthSize), 2, &link);
    if (link.shape == kEndOfList || !ReadTexts(in, {in.ReadI16(), in.ReadI16(), in.ReadI16()}, &link))
      return read;
    if (IsBox(link.shape) && link.Type() != LinkType::kEndNote && link.Type() != LinkType::kNamedPopup)
      read.links.push_back(std::move(link));
  }
}

StoredLinks Hg2_ReadLinks(std::string_view records) {
  StoredLinks read;
  for (LittleEndianReader in(records); !in.GetRemainingBytes().empty();) {
    Link link{.shape = in.ReadU8(), .unit = in.ReadU8()};
    if (!in.Skip(kLengthSize).HasReadPastEnd() && link.shape == kEndOfList) break;
    const int32_t count = IsBox(link.shape) ? 2 : in.ReadI16();
    ReadPoints(in, count, &link);
    read.isTruncated =
        count < 0 || !ReadTexts(in, {in.ReadU16(), in.ReadU16(), in.ReadU16(), in.ReadU16()}, &link);
    if (read.isTruncated) break;
    if ((IsBox(link.shape) || link.shape == HGX_POLYGON) && link.Type() != LinkType::kEndNote)
      read.links.push_back(std::move(link));
  }
  return read;
}

std::string Hg2_StoreLinks(const Links& links) {
  const auto fitted = [](int32_t value) { return std::clamp(value, -kMaxCoordinate, kMaxCoordinate); };
  std::string records;
  for (const Link& link : links) {
    std::string coordinates;
    if (!IsBox(link.shape)) AppendLittleEndian<int16_t>(&coordinates, {std::ssize(link.points)});
    for (const ZPOINT point : link.points)
      AppendLittleEndian<int16_t>(&coordinates, {fitted(point.x), fitted(point.y)});
    const std::string texts = link.typeName + link.data + link.popupText;

    AppendLittleEndian<uint8_t>(&records, {link.shape, link.unit});
    AppendLittleEndian<uint32_t>(&records,
                                 {static_cast<int64_t>(coordinates.size() + texts.size() + kHeaderSize)});
    records += coordinates;
    AppendLittleEndian<uint16_t>(&records, {std::ssize(link.typeName), std::ssize(link.data),
                                            std::ssize(link.popupText), std::ssize(link.resourceName)});
    records += texts + link.resourceName;
  }
  return records;
}

}  // namespace handlers::hgx
