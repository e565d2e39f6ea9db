// Updates the links in hypergraphics that are copied to another infobase. Works with the data and properties
// of the objects, without loading the object handler. Objects that aren't hypergraphics remain unchanged.
#pragma once

#include "handlers/clickable_pictures/links/stored_links.h"

namespace handlers::hgx {

using Properties = std::vector<std::pair<std::string, std::string>>;

// Returns the property that contains the links, or null if there is none.
std::string* FindLinks(Properties& properties);
const std::string* FindLinks(const Properties& properties);
// Call this before an object is copied to another infobase. Stores the current names of the link targets in
// the links, so that the targets can also be found by name. Removes links in the older format, because they
// can't contain names.
void NameTargets(tagTAV* source, std::string* data, Properties* properties);
// Changes the links after they have been copied, so that they lead to the copied targets or, if the targets
// weren't copied, to items with the same names.
void RetargetLinks(tagTAV* target, const ItemMap& copiedItems, std::string* records);

}  // namespace handlers::hgx
