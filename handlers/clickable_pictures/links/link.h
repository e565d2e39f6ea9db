// A clickable area in a hypergraphic, and the link that it contains. A hypergraphic is a picture with such
// areas.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "common/link_data.h"
#include "uikit/base/hypergraphic_handler_interface.h"

namespace handlers::hgx {

constexpr int32_t kRelativeSpan = 30000;  // the image's width or height in the unit HGX_RELATIVE
constexpr int32_t kMaxCoordinate = INT16_MAX;

// Describes a type of link that has a target.
struct LinkKind {
  common::LinkType type;
  std::string common::LinkData::*target;   // the member that contains the target
  bool common::LinkData::*flag = nullptr;  // the member that contains an option of this type, if any
  // The class of the objects to which these links lead. Empty if the links lead to destinations, which are
  // named positions in the text. Null for all other links, such as queries and links to other infobases.
  const char* itemClass = nullptr;
};
// Returns null for types without a target.
const LinkKind* FindLinkKind(common::LinkType type);

struct Link {
  common::LinkType Type() const { return common::FindLinkType(typeName); }
  // Returns the link's target. If the link leads to a destination or object in this infobase, the target's
  // name is taken from `resourceName`. Returns nullopt if the data is damaged.
  std::optional<common::LinkData> Target() const;
  // Returns false and changes nothing if a part of the target is too long to store.
  bool SetTarget(const common::LinkData& target);

  // Returns the link in the form that other components use. The result contains pointers into this object.
  tagHGXLINK ToApiStruct() const;

  bool operator==(const Link&) const = default;

  uint8_t shape = HGX_RECTANGLE;
  uint8_t unit = HGX_RELATIVE;
  std::vector<ZPOINT> points;  // the corners of a polygon; for other shapes, two opposite corners
  std::string typeName;        // empty if the area has no link
  std::string data;
  std::string popupText;
  std::string resourceName;  // name of the destination or object; empty if unknown
};

// Areas in stacking order. The first one is in front.
using Links = std::vector<Link>;

// Returns the current name of the destination or object that has the target's ID.
std::optional<std::string> FindItemName(tagTAV* infobase, const common::LinkData& target);
// Finds the link's target by ID, because the target may have been renamed, and updates the name in the link.
// If the infobase doesn't contain this ID, finds the target by name, and updates the ID. If that fails, too,
// the link remains unchanged.
void ResolveTarget(tagTAV* infobase, Link* link);

// Returns the ID that an item from another infobase got when it was copied to this one. The item is an object
// if `isObject` is true, otherwise a destination. Returns nullopt if the item hasn't been copied.
using ItemMap = std::function<std::optional<tagTAVID>(bool isObject, const tagTAVID& idThere)>;
// Updates a link that has been copied from another infobase, where its target has a different ID. If the
// target wasn't copied as well, the link then leads to an item with the same name, if there is one.
void TransferLink(tagTAV* infobase, const ItemMap& copiedItems, Link* link);

}  // namespace handlers::hgx
