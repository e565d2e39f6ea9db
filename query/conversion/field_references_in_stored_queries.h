// Stored queries contain the names of items, such as fields, together with their IDs in the infobase. Because
// of the IDs, a query still works after an item has been renamed. Code that includes this header must link
// the library tavmgr4.
#pragma once

#include <string>
#include <string_view>

#include "manager/tav.h"

namespace query {

// Adds the ID that each named item has in this infobase to a stored query. Names that contain wildcards or
// don't exist in the infobase get no ID, and are used as typed. If `infobase` is null, none of the names get
// an ID.
std::string AddItemIds(tagTAV* infobase, std::string_view storedQuery);

// Replaces the names in a stored query with the current names of the items, which are found by their IDs. If
// `infobase` is null, the query remains unchanged.
std::string UpdateItemNames(tagTAV* infobase, std::string_view storedQuery);

}  // namespace query
