// Stored queries contain the names of items, such as fields, together with their IDs in the infobase. The IDs
// make sure that a query still works after an item has been renamed. Components that use this must link the
// library tavmgr4.
#pragma once

#include <string>
#include <string_view>

#include "manager/tav.h"

namespace query {

// Returns the query with the IDs that its items have in this infobase. Names with wildcards and names that
// the infobase doesn't contain get no ID. They are then used as typed. If `infobase` is null, this applies to
// all names.
std::string AddItemIds(tagTAV* infobase, std::string_view storedQuery);

// Returns the query with the current names of its items. `infobase` may be null.
std::string UpdateItemNames(tagTAV* infobase, std::string_view storedQuery);

}  // namespace query
