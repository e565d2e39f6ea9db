/*
 * Rewrites the links in an object's properties in two steps around a copy. `NameTargets` runs
 * against the source infobase and brings names and IDs up to date there. `RetargetLinks` then runs
 * against the target infobase and relies on those names for targets that weren't copied along.
 * Both decode the whole property, change each link and encode the list again.
 */
#include "handlers/clickable_pictures/links/copied_link_retargeting.h"

#include <algorithm>
#include <utility>

#include "common/ascii_case.h"
#include "platform/little_endian_reader.h"

namespace handlers::hgx {
namespace {

const std::string* Find(const Properties& properties, std::string_view name) {
  const auto found = std::ranges::find(properties, name, &Properties::value_type::first);
  return found == properties.end() ? nullptr : &found->second;
}

// Removes the links from an object in the older format. Such links identify their targets only by ID, and IDs
// have a different meaning in another infobase.
void DropOlderLinks(std::string* data) {
  constexpr size_t kHeaderSize = 16, kSizeOfLinks = 12;
  if (!data->starts_with(kOlderSignature) || data->size() < kHeaderSize) return;
  const uint32_t imageSize = platform::LittleEndianReader(*data).Skip(kOlderSignature.size()).ReadU32();
  // The subtraction can't wrap because the size was checked above. With an image of 100 bytes, 116
  // bytes of data remain, and the size of the links at offset 12 becomes 0.
  if (imageSize > data->size() - kHeaderSize) return;
  data->resize(kHeaderSize + imageSize);
  data->replace(kSizeOfLinks, sizeof(uint32_t), sizeof(uint32_t), '\0');
}

template <class Change>
void ChangeLinks(std::string* records, Change change) {
  Links links = Hg2_ReadLinks(*records).links;
  for (Link& link : links) change(&link);
  *records = Hg2_StoreLinks(links);
}

}  // namespace

const std::string* FindLinks(const Properties& properties) {
  return Find(properties, kLinksProperty);
}

std::string* FindLinks(Properties& properties) {
  // `std::as_const` selects the const overload. Without it, this function would call itself
  // endlessly. The cast is valid because the strings belong to a non-const object.
  return const_cast<std::string*>(FindLinks(std::as_const(properties)));
}

void NameTargets(tagTAV* source, std::string* data, Properties* properties) {
  const std::string* const handler = Find(*properties, kHandlerProperty);
  const bool isHypergraphic =
      handler && common::EqualIgnoringAsciiCase(handler->c_str(), kHypergraphicHandler);
  if (isHypergraphic && !Find(*properties, kVersionProperty)) DropOlderLinks(data);
  if (std::string* const records = FindLinks(*properties))
    ChangeLinks(records, [&](Link* link) { ResolveTarget(source, link); });
}

void RetargetLinks(tagTAV* target, const ItemMap& copiedItems, std::string* records) {
  ChangeLinks(records, [&](Link* link) { TransferLink(target, copiedItems, link); });
}

}  // namespace handlers::hgx
