// The stored form of the links in a hypergraphic (a picture with areas that contain links).
//
// In format 2, the object's data is the image file. The links are in the property "Hg2LinkData", and the
// property "VER" contains the number 2 in 32 bits. In format 1, there are no such properties, and the data
// consists of the following fields, with their size in bytes:
//
//   8   "ZIDOVIZI"
//   4   size of the image file
//   4   size of the links
//       image file, links (see common/clickable_area_links.cpp)
#pragma once

#include "common/clickable_area_links.h"
#include "handlers/clickable_pictures/links/link.h"

namespace handlers::hgx {

constexpr char kHypergraphicHandler[] = "HyperGraphic";
constexpr char kVersionProperty[] = "VER";
constexpr const char* kLinksProperty = common::kAreaLinksProperty;
constexpr uint32_t kCurrentVersion = 2;  // all other values mean the older format
constexpr std::string_view kOlderSignature = common::kOlderClickableSignature;
std::string CurrentVersionProperty();

// The links that could be read. Links to end notes and links with unknown shapes are left out. If
// `isTruncated` is true, the data is damaged, and the links after the damaged position are missing.
struct StoredLinks {
  Links links;
  bool isTruncated = false;
};

// Reads links in the older format. Leaves out links to named popups. Stops at the first damaged link, but
// doesn't set `isTruncated`.
StoredLinks Hg1_ReadLinks(std::string_view records);
StoredLinks Hg2_ReadLinks(std::string_view records);
// Returns the links in the current format. Coordinates are limited to the range from -kMaxCoordinate to
// kMaxCoordinate.
std::string Hg2_StoreLinks(const Links& links);

}  // namespace handlers::hgx
