// Reads the links of clickable pictures (hypergraphics) in their stored form. The picture handler uses these
// functions to follow the links, and the engine uses them to find the pictures that an optimized infobase
// still needs. If the engine overlooked a link, the picture that it leads to would be deleted.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "common/link_data.h"

namespace common {

// The property that contains the links. Pictures in the older format don't have this property. Their data
// begins with a signature, and contains the links together with the image.
constexpr char kAreaLinksProperty[] = "Hg2LinkData";
constexpr std::string_view kOlderClickableSignature = "ZIDOVIZI";

struct AreaLink {
  uint8_t shape = 0, unit = 0;       // HGX_* in uikit/base/hypergraphic_handler_interface.h
  std::vector<int16_t> coordinates;  // x and y of each point
  std::string typeName, data, popupText;
  std::string resourceName;  // name of the destination or object; empty if unknown
};

// Reports whether areas with this shape have two points, which are opposite corners.
constexpr bool IsBoxShape(uint8_t shape) {
  return shape >= 2 && shape <= 4;
}
// Reads the next link. Returns nullopt at the end of the list. Throws `DamagedBytes` if the link is damaged.
std::optional<AreaLink> ReadAreaLink(ByteReader& in, bool isOlderFormat);
// Returns the target of a link that has this type and data, or nullopt if the data is damaged.
std::optional<LinkData> ReadAreaLinkTarget(LinkType type, std::string_view data);

}  // namespace common
