// An area of a hypergraphic with the link that it carries.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "common/link_data.h"
#include "uikit/base/hgx.h"

namespace handlers::hgx {

constexpr int32_t kRelativeSpan = 30000;  // the image's width or height in the unit HGX_RELATIVE
constexpr int32_t kLargestCoordinate = INT16_MAX;

// A type of link that has a target.
struct LinkKind {
  common::LinkType type;
  std::string common::LinkData::*target;   // what says where it leads
  bool common::LinkData::*flag = nullptr;  // what else can be said of it
  // Of the objects that it leads to; empty for a destination, null when its data has no ID of this infobase.
  const char* itemClass = nullptr;
};
// Null for the types that have none.
const LinkKind* FindKind(common::LinkType type);

struct Link {
  common::LinkType Type() const { return common::FindLinkType(typeName); }
  // With the resource name as its name, where there is one. None when the data is damaged.
  std::optional<common::LinkData> Target() const;
  // False, and nothing changed, when a part of it is too long.
  bool SetTarget(const common::LinkData& target);

  // As others are shown it. It points into this link.
  tagHGXLINK ToRecord() const;

  bool operator==(const Link&) const = default;

  uint8_t shape = HGX_RECTANGLE;
  uint8_t unit = HGX_RELATIVE;
  std::vector<ZPOINT> points;  // a polygon's corners; of the other shapes always two opposite ones
  std::string typeName;        // empty while it leads nowhere
  std::string data;
  std::string popupText;
  std::string resourceName;  // of the destination or object; empty when not known
};

// The first lies in front.
using Links = std::vector<Link>;

// The name of the destination or object with the target's ID.
std::optional<std::string> FindItemName(tagTAV* infobase, const common::LinkData& target);
// Finds the item by its ID, which outlasts a new name, and gives the link its present name. Where the ID is
// gone or was never known, the resource name finds it, and gives the link its ID. Else nothing changes.
void ResolveTarget(tagTAV* infobase, Link* link);

// The ID here of an object, or else of a destination, that comes along from another infobase.
using ItemMap = std::function<std::optional<tagTAVID>(bool isObject, const tagTAVID& idThere)>;
// For a link from there, whose ID means another item here: where the map has none, the resource name finds
// it.
void TransferLink(tagTAV* infobase, const ItemMap& copiedItems, Link* link);

}  // namespace handlers::hgx
