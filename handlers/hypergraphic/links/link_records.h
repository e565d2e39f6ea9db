// The stored form of the links in a hypergraphic (a picture with areas that contain links).
//
// In format 2, the object's data is the image file. The links are in the property "Hg2LinkData", and the
// property "VER" contains the number 2 in 32 bits. In format 1, there are no such properties, and the data
// is:
//
//   8   "ZIDOVIZI"
//   4   size of the image file
//   4   size of the links
//       image file, links
#pragma once

#include "handlers/hypergraphic/links/link.h"

namespace handlers::hgx {

constexpr char kHypergraphicHandler[] = "HyperGraphic";
constexpr char kVersionProperty[] = "VER", kLinksProperty[] = "Hg2LinkData";
constexpr uint32_t kCurrentVersion = 2;  // all other values mean the older format
constexpr std::string_view kOlderSignature = "ZIDOVIZI";
std::string CurrentVersionProperty();

// The links that could be read. End notes and links with unknown shapes are left out.
struct StoredLinks {
  Links links;
  bool isTruncated = false;
};

// Also leaves out named popups. A damaged link ends the list, but doesn't set `isTruncated`.
StoredLinks Hg1_ReadLinks(std::string_view records);
StoredLinks Hg2_ReadLinks(std::string_view records);
// Coordinates beyond kMaxCoordinate are limited to it.
std::string Hg2_StoreLinks(const Links& links);

}  // namespace handlers::hgx
