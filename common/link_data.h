// Where a link leads: reads and writes the data of a tagTAVLINKA (common/txr.h has its form for each type).
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "common/bytes.h"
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

LinkType FindLinkType(std::string_view name);  // without case
const char* GetLinkTypeName(LinkType type);    // empty for kOther
constexpr bool IsInterInfobaseLink(LinkType type) {
  return type == LinkType::kInterJump || type == LinkType::kInterQuery || type == LinkType::kInterObject;
}

// Which of these members a link has depends on its type: see common/txr.h.
struct LinkData {
  LinkType type = LinkType::kOther;
  STAVID id{};  // of the destination or object
  STAVID infobaseId{};
  std::string locator;
  std::string name;       // of the destination or object in another infobase
  std::string className;  // empty: "Brixa Objects"
  std::string query;      // encoded; it may hold zero bytes
  std::string text;       // address, command line, command, script or caption
  uint16_t width = 0, height = 0;
  bool showsOnlyHits = false, fitsWindow = false;

  friend bool operator==(const LinkData&, const LinkData&) = default;
};

constexpr size_t kMaxLinkName = 127, kMaxLinkLocator = 511;

// None when the data ends early, or has a negative length or an overlong name. A popup without a size gives 0
// by 0.
std::optional<LinkData> ReadLinkData(LinkType type, Bytes data);
std::optional<LinkData> ReadLinkData(const tagTAVLINKA& link);
// None when a name, locator or query is too long for its place. The caption of an end note is cut instead.
std::optional<std::vector<uint8_t>> WriteLinkData(const LinkData& link);

// A link record without content that points to `data`.
tagTAVLINKA MakeLink(LinkType type, Bytes data);

}  // namespace common
