// The stored records of a hypergraphic's links.
#pragma once

#include "handlers/hypergraphic/links/link.h"

namespace handlers::hgx {

// As far as they can be read. End notes are left out, and records of unknown shapes.
struct StoredLinks {
  Links links;
  bool is_cut_short = false;
};

// Leaves named popups out too. A damaged record just ends the list.
StoredLinks Hg1_ReadLinks(std::string_view records);
StoredLinks Hg2_ReadLinks(std::string_view records);
// Coordinates stop at kLargestCoordinate.
std::string Hg2_StoreLinks(const Links& links);

}  // namespace handlers::hgx
