// The stored records of a hypergraphic's links, and where it has them.
//
// Format 2: the data is the image file, the property "Hg2LinkData" has the links' records, and "VER" 32 bits
// that say 2. Format 1 has no such properties, and this data:
//
//   8   "ZIDOVIZI"
//   4   the size of the image file
//   4   the size of the links' records
//       the image file, the records
#pragma once

#include "handlers/hypergraphic/links/link.h"

namespace handlers::hgx {

constexpr char kHypergraphicHandler[] = "HyperGraphic";
constexpr char kVersionProperty[] = "VER", kLinksProperty[] = "Hg2LinkData";
constexpr uint32_t kCurrentVersion = 2;  // every other counts as the older one
constexpr std::string_view kOlderSignature = "ZIDOVIZI";
std::string CurrentVersionProperty();

// As far as they can be read. End notes are left out, and records of unknown shapes.
struct StoredLinks {
  Links links;
  bool isTruncated = false;
};

// Leaves named popups out too. A damaged record just ends the list.
StoredLinks Hg1_ReadLinks(std::string_view records);
StoredLinks Hg2_ReadLinks(std::string_view records);
// Coordinates stop at kLargestCoordinate.
std::string Hg2_StoreLinks(const Links& links);

}  // namespace handlers::hgx
