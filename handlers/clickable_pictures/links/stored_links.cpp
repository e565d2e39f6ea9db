/*
 * Converts links between `Link` objects and the byte records in which they are stored. Both
 * readers share one loop, in which a flag selects the format and the links to leave out. The
 * writer produces only the current format, so older links are converted by reading them with
 * `Hg1_ReadLinks` and storing the result.
 */
#include "handlers/clickable_pictures/links/stored_links.h"

#include <algorithm>

#include "platform/little_endian_reader.h"

namespace handlers::hgx {
namespace {

using common::IsBoxShape;
using common::LinkType;
using platform::AppendLittleEndian;

// One byte each for the shape and the unit, and four for the size that follows them.
constexpr size_t kHeaderSize = 6;

StoredLinks ReadLinks(std::string_view records, bool isOlderFormat) {
  StoredLinks read;
  common::ByteReader in({reinterpret_cast<const uint8_t*>(records.data()), records.size()});
  try {
    while (std::optional<common::AreaLink> area = common::ReadAreaLink(in, isOlderFormat)) {
      Link link{.shape = area->shape,
                .unit = area->unit,
                .typeName = std::move(area->typeName),
                .data = std::move(area->data),
                .popupText = std::move(area->popupText),
                .resourceName = std::move(area->resourceName)};
      for (size_t i = 0; i < area->coordinates.size(); i += 2)
        link.points.push_back({area->coordinates[i], area->coordinates[i + 1]});
      const bool isKnownShape = IsBoxShape(link.shape) || (link.shape == HGX_POLYGON && !isOlderFormat);
      const bool isKnownType =
          link.Type() != LinkType::kEndNote && (link.Type() != LinkType::kNamedPopup || !isOlderFormat);
      // The record has been read completely by now, so the loop continues with the next one even
      // if this link is left out.
      if (isKnownShape && isKnownType) read.links.push_back(std::move(link));
    }
  } catch (const common::DamagedBytes&) {
    read.isTruncated = !isOlderFormat;
  }
  return read;
}

}  // namespace

std::string CurrentVersionProperty() {
  std::string value;
  AppendLittleEndian<uint32_t>(&value, {kCurrentVersion});
  return value;
}

StoredLinks Hg1_ReadLinks(std::string_view records) {
  return ReadLinks(records, true);
}

StoredLinks Hg2_ReadLinks(std::string_view records) {
  return ReadLinks(records, false);
}

std::string Hg2_StoreLinks(const Links& links) {
  // Coordinates are stored in 16 bits, so 40000 becomes 32767 instead of wrapping to a negative
  // number.
  const auto fitted = [](int32_t value) { return std::clamp(value, -kMaxCoordinate, kMaxCoordinate); };
  std::string records;
  for (const Link& link : links) {
    std::string coordinates;
    if (!IsBoxShape(link.shape)) AppendLittleEndian<int16_t>(&coordinates, {std::ssize(link.points)});
    for (const ZPOINT point : link.points)
      AppendLittleEndian<int16_t>(&coordinates, {fitted(point.x), fitted(point.y)});
    // The resource name is kept apart because the size below doesn't count it, nor the four text
    // lengths. A rectangle with two points, the type name "Jump" and 16 bytes of data gets the
    // size 8 + 20 + 6 = 34.
    const std::string texts = link.typeName + link.data + link.popupText;

    AppendLittleEndian<uint8_t>(&records, {link.shape, link.unit});
    AppendLittleEndian<uint32_t>(&records,
                                 {static_cast<int64_t>(coordinates.size() + texts.size() + kHeaderSize)});
    records += coordinates;
    // The lengths must be in the same order as the texts appended below, since nothing else
    // separates the texts.
    AppendLittleEndian<uint16_t>(&records, {std::ssize(link.typeName), std::ssize(link.data),
                                            std::ssize(link.popupText), std::ssize(link.resourceName)});
    records += texts + link.resourceName;
  }
  return records;
}

}  // namespace handlers::hgx
