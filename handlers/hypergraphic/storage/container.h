// A hypergraphic in the infobase, in either of its formats. What fails throws.
#pragma once

#include "handlers/frame/storage.h"
#include "handlers/hypergraphic/links/link_records.h"

namespace handlers::hgx {

// 1 when it cannot be read.
uint32_t GetVersion(const StoredObject& object);

// `stream` is the object's, open, and can seek.
Extent FindImage(uint32_t version, tagTAVOBJECT* stream);
uint32_t GetLinksSize(uint32_t version, const StoredObject& object, tagTAVOBJECT* stream);
// At least that many bytes of the image file.
std::string ReadImage(const StoredObject& object, size_t minBytes);

// The bytes that the links are read from, to tell whether somebody has saved others.
std::string ReadLinkSource(const StoredObject& object);
// They are resolved. A `stream` that is not null is read in the place of the object's data.
StoredLinks ReadLinks(uint32_t version, const StoredObject& object, tagTAVOBJECT* stream = nullptr);
// For the current format.
void StoreLinks(const StoredObject& object, const Links& links);
// Stores the IDs of those targets that only a name has found, so that the links outlast a new name.
void SaveResolvedTargets(const StoredObject& object);
// For any format: the object has the current one afterwards. After a failure it shows what it showed before.
void SaveObject(const StoredObject& object, const Links& links, TwipSize naturalSize);

// A new object of the current format. Without links it gets no property for them.
Content MakeContent(std::string image, const Links* links);

}  // namespace handlers::hgx
