// Hypergraphics on their way to another infobase, without their handler: as the data and the properties of
// objects. All others are left alone.
#pragma once

#include "handlers/hypergraphic/links/link_records.h"

namespace handlers::hgx {

using Properties = std::vector<std::pair<std::string, std::string>>;

// The records of its links; null without any.
std::string* FindLinks(Properties& properties);
const std::string* FindLinks(const Properties& properties);
// Gives the links the present names of their targets. Those of the older format, which has no names, stay
// behind.
void NameTargets(tagTAV* source, std::string* data, Properties* properties);
// Points the links to what they name, or to what has come along with them.
void RetargetLinks(tagTAV* target, const ItemMap& copiedItems, std::string* records);

}  // namespace handlers::hgx
