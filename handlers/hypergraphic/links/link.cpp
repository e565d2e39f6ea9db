/*
 * Translates an area's link between its stored bytes and a target with named parts, and keeps the
 * ID and the name of the item behind it in step. A table tells for each type how its item is
 * found, if it has one in this infobase. Resolve and Transfer both read the link with Target,
 * correct the ID or the name, and write it back with SetTarget.
 */
#include "handlers/hypergraphic/links/link.h"

#include <algorithm>

namespace handlers::hgx {
namespace {

using common::LinkData;
using common::LinkType;

// The last column steers the lookups: a class name leads to the functions for objects, an empty
// string to those for destinations, and null to none.
constexpr Kind kKinds[] = {
    {LinkType::kJump, &LinkData::name, nullptr, ""},
    {LinkType::kObject, &LinkData::name, &LinkData::fitsWindow, kHandlerObjectsClass},
    {LinkType::kData, &LinkData::name, nullptr, "Data"},
    {LinkType::kNamedPopup, &LinkData::name, nullptr, "Named Popup"},
    {LinkType::kQuery, &LinkData::query, &LinkData::showsOnlyHits},
    {LinkType::kInterJump, &LinkData::name},
    {LinkType::kInterObject, &LinkData::name, &LinkData::fitsWindow},
    {LinkType::kInterQuery, &LinkData::query, &LinkData::showsOnlyHits},
    {LinkType::kProgram, &LinkData::text},
    {LinkType::kWeb, &LinkData::text},
    {LinkType::kCommand, &LinkData::text},
    {LinkType::kScript, &LinkData::text},
};

const char* ItemClassOf(LinkType type) {
  const Kind* kind = FindKind(type);
  return kind ? kind->item_class : nullptr;
}

// The class must not be null, because its first character selects the function. An empty name
// counts as not found.
std::optional<tagTAVID> IdOfItem(tagTAV* infobase, const char* item_class, const std::string& name) {
  tagTAVID id{};
  const bool found =
      !name.empty() && (*item_class ? Tav_GetObjectIDA(infobase, item_class, name.c_str(), &id)
                                    : Tav_GetDestinationIDA(infobase, name.c_str(), &id)) == TAV_OK;
  return found ? std::optional(id) : std::nullopt;
}

}  // namespace

const Kind* FindKind(LinkType type) {
  const Kind* kind = std::ranges::find(kKinds, type, &Kind::type);
  return kind == std::end(kKinds) ? nullptr : kind;
}

std::optional<LinkData> Link::Target() const {
  const LinkType type = Type();
  std::vector<uint8_t> bytes(data.begin(), data.end());
  if (type == LinkType::kObject && !bytes.empty()) bytes.push_back(0);  // its flag may be missing
  std::optional<LinkData> target = common::ReadLinkData(type, bytes);
  // For items of this infobase, the resource name replaces the name from the data.
  if (target && ItemClassOf(type)) target->name = resource_name;
  return target;
}

bool Link::SetTarget(const LinkData& target) {
  const auto bytes = common::WriteLinkData(target);
  // All checks come before the first assignment, so that a failure leaves the link as it was.
  if (!bytes || bytes->size() > UINT16_MAX || target.name.size() > common::kMaxLinkName) return false;
  if (Type() != target.type) type_name = common::GetLinkTypeName(target.type);
  data.assign(bytes->begin(), bytes->end());
  // Otherwise the old name would stay behind when, for example, a jump becomes a web link.
  resource_name = ItemClassOf(target.type) ? target.name : "";
  return true;
}

// The record borrows the points, the data and the popup text, so it must not be used after this
// link changes or is destroyed. Shapes other than polygons need two points.
tagHGXLINK Link::ToRecord() const {
  tagHGXLINK record{.shape = shape, .unit = unit};
  if (shape == HGX_POLYGON) {
    record.pointCount = static_cast<uint32_t>(points.size());
    record.points = points.data();
  } else {
    record.rectangle = {points[0].x, points[0].y, points[1].x, points[1].y};
  }
  // copy() adds no terminator. The last byte is still zero from the initialization, and longer
  // names are cut off.
  resource_name.copy(record.resourceName, sizeof record.resourceName - 1);
  record.fitsWindow = Type() == LinkType::kObject && Target().value_or(LinkData()).fitsWindow;
  record.link = {.size = sizeof record.link,
                 .dataLength = static_cast<uint32_t>(data.size()),
                 .data = data.data(),
                 .contentLength = static_cast<uint32_t>(popup_text.size()),
                 .content = popup_text.empty() ? nullptr : popup_text.data()};
  type_name.copy(record.link.typeName, sizeof record.link.typeName - 1);
  return record;
}

std::optional<std::string> NameOfItem(tagTAV* infobase, const LinkData& target) {
  const char* item_class = ItemClassOf(target.type);
  char name[TAV_PATH_SIZE] = "";
  if (!item_class || IsNone(target.id) ||
      (*item_class ? Tav_GetObjectNameA : Tav_GetDestinationNameA)(infobase, &target.id, name) != TAV_OK)
    return std::nullopt;
  return name;
}

void Resolve(tagTAV* infobase, Link* link) {
  const char* item_class = ItemClassOf(link->Type());
  if (!item_class) return;
  // Damaged data doesn't prevent the search: the type and the resource name are enough to find the
  // item and build new data.
  LinkData target = link->Target().value_or(LinkData{.type = link->Type(), .name = link->resource_name});
  // The ID goes first, because another item may have the old name by now. If "Intro" was renamed
  // "Start", the ID finds "Start" even if there is a new "Intro".
  if (const auto name = NameOfItem(infobase, target))
    target.name = *name;
  else if (const auto id = IdOfItem(infobase, item_class, target.name))
    target.id = *id;
  else
    return;
  link->SetTarget(target);
}

void Transfer(tagTAV* infobase, const ItemMap& carried, Link* link) {
  const char* item_class = ItemClassOf(link->Type());
  if (!item_class) return;
  LinkData target = link->Target().value_or(LinkData{.type = link->Type(), .name = link->resource_name});
  // This ID belongs to the other infobase, so it is only passed to the map and not looked up here.
  std::optional<tagTAVID> id = carried(*item_class != '\0', target.id);
  if (!id) id = IdOfItem(infobase, item_class, target.name);
  // If nothing was found, the foreign ID is cleared, because it could match an unrelated item
  // here. The link keeps its name.
  target.id = id.value_or(tagTAVID{});
  if (const auto name = NameOfItem(infobase, target)) target.name = *name;  // it may have had to take another
  link->SetTarget(target);
}

}  // namespace handlers::hgx
