// The data of a link, which specifies its target, and functions that convert this data to and from its stored
// form. The stored form is described at tagTAVLINKA in common/txr.h.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "common/byte_reader_and_writer.h"
#include "common/txr.h"

namespace common {

enum class LinkType {
  kJump,
  kQuery,
  kObject,
  kInterJump,
  kInterQuery,
  kInterObject,
  kPopup,
  kEndNote,
  kNamedPopup,
  kData,
  kWeb,
  kProgram,
  kCommand,
  kScript,
  kOther,
};

LinkType FindLinkType(std::string_view name);  // ignores case; returns kOther if the name is unknown
const char* GetLinkTypeName(LinkType type);    // returns an empty string for kOther
constexpr bool IsInterInfobaseLink(LinkType type) {
  return type == LinkType::kInterJump || type == LinkType::kInterQuery || type == LinkType::kInterObject;
}

// The type of the link determines which of these members are used. The table at tagTAVLINKA in common/txr.h
// lists them for each type.
struct LinkData {
  LinkType type = LinkType::kOther;
  STAVID id{};  // ID of a destination or object in the same infobase
  STAVID infobaseId{};
  std::string locator;
  std::string name;       // name of a destination or object in another infobase
  std::string className;  // class of the object in the other infobase; empty for "Brixa Objects"
  std::string query;      // encoded query, which may contain zero bytes
  std::string text;       // web address, command line, command, script or caption
  uint16_t width = 0, height = 0;
  bool showsOnlyHits = false, fitsWindow = false;

  friend bool operator==(const LinkData&, const LinkData&) = default;
};

constexpr size_t kMaxLinkName = 127, kMaxLinkLocator = 511;

// Returns nothing if the data ends too early, or if it contains a negative length or a name that is too long.
// If a popup has no size, its width and height are 0.
std::optional<LinkData> ReadLinkData(LinkType type, Bytes data);
std::optional<LinkData> ReadLinkData(const tagTAVLINKA& link);
// Returns nothing if a name, locator or query is too long to be stored. If the caption of an end note is too
// long, it is truncated instead.
std::optional<std::vector<uint8_t>> WriteLinkData(const LinkData& link);

// Creates a link of this type from stored link data. The link has no popup text. `data` isn't copied, so it
// must exist as long as the link is used.
tagTAVLINKA MakeLink(LinkType type, Bytes data);

}  // namespace common
