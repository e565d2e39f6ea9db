// Reads and writes hypergraphics in an infobase, in the current format and in the older one. Functions throw
// if they fail.
#pragma once

#include "handlers/base/infobase_object_storage.h"
#include "handlers/clickable_pictures/links/stored_links.h"

namespace handlers::hgx {

// Returns the number of the format in which the object is stored. Returns 1, the older format, if the object
// has no valid version property.
uint32_t GetVersion(const StoredObject& object);

// `stream` must not have been opened with TAVOBJECT_DIRECT, which doesn't allow seeking.
Extent FindImage(uint32_t version, tagTAVOBJECT* stream);
uint32_t GetLinksSize(uint32_t version, const StoredObject& object, tagTAVOBJECT* stream);
// Returns at least the first `minBytes` bytes of the image file.
std::string ReadImage(const StoredObject& object, size_t minBytes);

// Returns the stored bytes that contain the links. Compare them with earlier ones to find out whether another
// user has changed the links.
std::string ReadLinkSource(const StoredObject& object);
// Reads the links, and updates the names and IDs of their targets. If `stream` is not null, the object's data
// is read from it.
StoredLinks ReadLinks(uint32_t version, const StoredObject& object, tagTAVOBJECT* stream = nullptr);
// The object must already be in the current format.
void StoreLinks(const StoredObject& object, const Links& links);
// Stores the IDs of link targets that could be found only by name, so that the links still work after a
// target has been renamed.
void SaveResolvedTargets(const StoredObject& object);
// Replaces the object's links. Converts objects in the older format to the current one. If an error occurs,
// the object still displays the same picture and links as before.
void SaveObject(const StoredObject& object, const Links& links, TwipSize naturalSize);

// Returns the data and properties of a new object in the current format. If `links` is null, the object gets
// no property for links.
Content MakeContent(std::string image, const Links* links);

}  // namespace handlers::hgx
