/*
 * Keeps a link's encoded target in step with the item to which it leads. A table tells for each
 * type which member of `LinkData` holds the target and whether that is an item in this infobase.
 * `ResolveTarget` and `TransferLink` skip other links, decode the target, match its ID and name
 * with the infobase, and encode it again through `SetTarget`. An item's name is also held in
 * `resourceName`, outside the encoded bytes, so both must change together.
 */
#include "handlers/clickable_pictures/links/link.h"

#include <algorithm>

#include "common/clickable_area_links.h"

namespace handlers::hgx {
namespace {

using common::LinkData;
using common::LinkType;

// Rows that leave out the last fields get null there, so `GetItemClass` returns null for them,
// just as it does for types without a row.
constexpr LinkKind kKinds[] = {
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

const char* GetItemClass(LinkType type) {
  const LinkKind* kind = FindLinkKind(type);
  return kind ? kind->itemClass : nullptr;
}

std::optional<tagTAVID> IdOfItem(tagTAV* infobase, const char* itemClass, const std::string& name) {
  tagTAVID id{};
  // `itemClass` must not be null here; an empty one selects the lookup of destinations. An empty
  // name counts as not found without asking the infobase.
  const bool found =
      !name.empty() && (*itemClass ? Tav_GetObjectIDA(infobase, itemClass, name.c_str(), &id)
                                   : Tav_GetDestinationIDA(infobase, name.c_str(), &id)) == TAV_OK;
  return found ? std::optional(id) : std::nullopt;
}

}  // namespace

const LinkKind* FindLinkKind(LinkType type) {
  const LinkKind* kind = std::ranges::find(kKinds, type, &LinkKind::type);
  return kind == std::end(kKinds) ? nullptr : kind;
}

std::optional<LinkData> Link::Target() const {
  const LinkType type = Type();
  std::optional<LinkData> target = common::ReadAreaLinkTarget(type, data);
  if (target && GetItemClass(type)) target->name = resourceName;
  return target;
}

bool Link::SetTarget(const LinkData& target) {
  const auto bytes = common::WriteLinkData(target);
  // These checks come before the first assignment, so that a failure leaves the link intact. The
  // data is limited to 65535 bytes because `Hg2_StoreLinks` writes its length in 16 bits.
  if (!bytes || bytes->size() > UINT16_MAX || target.name.size() > common::kMaxLinkName) return false;
  if (Type() != target.type) typeName = common::GetLinkTypeName(target.type);
  data.assign(bytes->begin(), bytes->end());
  resourceName = GetItemClass(target.type) ? target.name : "";
  return true;
}

tagHGXLINK Link::ToApiStruct() const {
  tagHGXLINK record{.shape = shape, .unit = unit};
  if (shape == HGX_POLYGON) {
    record.pointCount = static_cast<uint32_t>(points.size());
    record.points = points.data();
  } else {
    record.rectangle = {points[0].x, points[0].y, points[1].x, points[1].y};
  }
  // `copy` adds no terminator. The last byte remains 0 from the initialization of `record`, and a
  // longer name is cut off.
  resourceName.copy(record.resourceName, sizeof record.resourceName - 1);
  record.fitsWindow = Type() == LinkType::kObject && Target().value_or(LinkData()).fitsWindow;
  record.link = {.size = sizeof record.link,
                 .dataLength = static_cast<uint32_t>(data.size()),
                 .data = data.data(),
                 .contentLength = static_cast<uint32_t>(popupText.size()),
                 .content = popupText.empty() ? nullptr : popupText.data()};
  typeName.copy(record.link.typeName, sizeof record.link.typeName - 1);
  return record;
}

std::optional<std::string> FindItemName(tagTAV* infobase, const LinkData& target) {
  const char* itemClass = GetItemClass(target.type);
  char name[TAV_PATH_SIZE] = "";
  if (!itemClass || IsNone(target.id) ||
      (*itemClass ? Tav_GetObjectNameA : Tav_GetDestinationNameA)(infobase, &target.id, name) != TAV_OK)
    return std::nullopt;
  return name;
}

void ResolveTarget(tagTAV* infobase, Link* link) {
  const char* itemClass = GetItemClass(link->Type());
  if (!itemClass) return;
  // If the data is damaged, a target with only the type and the known name takes its place. It has
  // no ID, so the lookup by name below can still repair the link.
  LinkData target = link->Target().value_or(LinkData{.type = link->Type(), .name = link->resourceName});
  if (const auto name = FindItemName(infobase, target))
    target.name = *name;
  else if (const auto id = IdOfItem(infobase, itemClass, target.name))
    target.id = *id;
  else
    return;
  link->SetTarget(target);
}

void TransferLink(tagTAV* infobase, const ItemMap& copiedItems, Link* link) {
  const char* itemClass = GetItemClass(link->Type());
  if (!itemClass) return;
  LinkData target = link->Target().value_or(LinkData{.type = link->Type(), .name = link->resourceName});
  std::optional<tagTAVID> id = copiedItems(*itemClass != '\0', target.id);
  if (!id) id = IdOfItem(infobase, itemClass, target.name);
  // An ID from the other infobase must not remain, because it could belong to a different item
  // here. If neither lookup succeeded, the ID becomes empty, `FindItemName` returns nullopt, and
  // the link keeps its old name.
  target.id = id.value_or(tagTAVID{});
  if (const auto name = FindItemName(infobase, target))
    target.name = *name;  // when the target was copied, it got a new name if its old one was already taken
  link->SetTarget(target);
}

}  // namespace handlers::hgx
