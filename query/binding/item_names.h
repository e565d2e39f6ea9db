// The items that stored queries name, in an infobase. A stored query holds the ID of each, so that it goes on
// working when the item gets another name. Whoever uses this links tavmgr4.
#pragma once

#include <string>
#include <string_view>

#include "manager/tav.h"

namespace query {

// Gives the names the IDs that their items have there. What the infobase lacks, what has wildcards, and
// without an infobase every name, gets none: then the name as typed counts.
std::string WithItemIds(tagTAV* infobase, std::string_view stored);

// The names that the items have by now. The infobase may be null.
std::string WithItemNames(tagTAV* infobase, std::string_view stored);

}  // namespace query
