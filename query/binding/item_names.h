// The items that stored queries name, in an infobase. A stored query holds the ID of each, so that it goes on
// working when the item gets another name. Whoever uses this links tavmgr4.
#pragma once

#include <string>
#include <string_view>

#include "manager/tav.h"

namespace query {

// The query with the IDs that its items have in this infobase. Names that the infobase lacks or that have
// wildcards get no ID, nor does any without an infobase: then the name as typed counts.
std::string AddItemIds(tagTAV* infobase, std::string_view storedQuery);

// The query with the names that its items have by now. The infobase may be null.
std::string UpdateItemNames(tagTAV* infobase, std::string_view storedQuery);

}  // namespace query
