/*
 * Hides from callers where an object keeps its image and links. In the current format the object's
 * data is the image alone and the links are in a property; in the older one the data holds a
 * header, the image and the links one after another. The version property decides which layout
 * applies, and a number other than the current one is treated as older. Links pass through target
 * resolution whenever they are read, and are written in the current format only.
 */
#include "handlers/clickable_pictures/storage/stored_hypergraphic.h"

#include "handlers/strings.enu.h"
#include "platform/little_endian_reader.h"

namespace handlers::hgx {
namespace {

struct tagHG1_HEADER {
  // The 8 bytes of the signature plus two sizes of 4 bytes. The signature isn't a member, so
  // sizeof would give less.
  static constexpr uint32_t kSize = 16;

  uint32_t imageSize, linksSize;
};

tagHG1_HEADER Hg1_ReadHeader(platform::LittleEndianReader& in) {
  // Braces evaluate from left to right, so the size of the image is read before that of the links.
  const tagHG1_HEADER header{in.Skip(kOlderSignature.size()).ReadU32(), in.ReadU32()};
  if (in.HasReadPastEnd()) throw common::CException(TAV_END_OF_DATA, Text(msg::kNoImageSize));
  return header;
}

tagHG1_HEADER Hg1_ReadHeader(tagTAVOBJECT* stream) {
  const std::string head = ReadStreamAt(stream, 0, tagHG1_HEADER::kSize);
  platform::LittleEndianReader in(head);
  return Hg1_ReadHeader(in);
}

// Returns up to `maxBytes` bytes from the beginning of the image. `data` may end after these bytes.
std::string Hg1_GetImageData(std::string_view data, size_t maxBytes) {
  platform::LittleEndianReader in(data);
  const tagHG1_HEADER header = Hg1_ReadHeader(in);
  // With an image of 5000 bytes and a limit of 100, 116 bytes of data are enough.
  const std::string_view image = in.ReadBytes(std::min<size_t>(header.imageSize, maxBytes));
  if (in.HasReadPastEnd()) Obj_Error(msg::kObjectTooShort);
  return std::string(image);
}

StoredLinks ReadOlderLinks(std::string_view data) {
  platform::LittleEndianReader in(data);
  const tagHG1_HEADER header = Hg1_ReadHeader(in);
  // A missing part of the image yields no links instead of an error.
  if (in.Skip(header.imageSize).HasReadPastEnd()) return {.isTruncated = true};
  return Hg1_ReadLinks(in.GetRemainingBytes().substr(0, header.linksSize));
}

}  // namespace

uint32_t GetVersion(const StoredObject& object) {
  const std::string value = object.ReadProperty(kVersionProperty).value_or("");
  return value.size() == sizeof(uint32_t) ? platform::LittleEndianReader(value).ReadU32() : 1;
}

Extent FindImage(uint32_t version, tagTAVOBJECT* stream) {
  if (version == kCurrentVersion) return GetFullExtent(stream);
  return {tagHG1_HEADER::kSize, Hg1_ReadHeader(stream).imageSize};
}

uint32_t GetLinksSize(uint32_t version, const StoredObject& object, tagTAVOBJECT* stream) {
  if (version != kCurrentVersion) return Hg1_ReadHeader(stream).linksSize;
  return static_cast<uint32_t>(object.ReadProperty(kLinksProperty).value_or("").size());
}

std::string ReadImage(const StoredObject& object, size_t minBytes) {
  if (GetVersion(object) == kCurrentVersion) return object.Read(minBytes);
  // Asks for 16 bytes more to make up for the header. kAllBytes is a marker and must be passed on
  // unchanged.
  return Hg1_GetImageData(object.Read(minBytes == kAllBytes ? minBytes : tagHG1_HEADER::kSize + minBytes),
                          minBytes);
}

std::string ReadLinkSource(const StoredObject& object) {
  // In the older format this includes the image, so a changed image also counts as a difference.
  if (GetVersion(object) != kCurrentVersion) return object.Read();
  return object.ReadProperty(kLinksProperty).value_or("");
}

StoredLinks ReadLinks(uint32_t version, const StoredObject& object, tagTAVOBJECT* stream) {
  StoredLinks read = version == kCurrentVersion
                         ? Hg2_ReadLinks(object.ReadProperty(kLinksProperty).value_or(""))
                         : ReadOlderLinks(stream ? ReadStreamAt(stream, 0, kAllBytes) : object.Read());
  for (Link& link : read.links) ResolveTarget(object.infobase, &link);
  return read;
}

void StoreLinks(const StoredObject& object, const Links& links) {
  object.WriteProperty(kLinksProperty, Hg2_StoreLinks(links));
}

void SaveResolvedTargets(const StoredObject& object) {
  const std::string stored = object.ReadProperty(kLinksProperty).value_or("");
  const StoredLinks read = ReadLinks(kCurrentVersion, object);
  // Writes nothing if resolving changed nothing. Truncated links are left alone, since writing
  // them back would lose the unread rest.
  if (!read.isTruncated && Hg2_StoreLinks(read.links) != stored) StoreLinks(object, read.links);
}

// If the object is in the older format, converts it by writing the version property as the last step. Until
// then, all other properties are ignored, so the object remains valid in the older format if an earlier step
// fails.
void SaveObject(const StoredObject& object, const Links& links, TwipSize naturalSize) {
  if (!object.ReadProperty(kSizeProperty)) object.WriteProperty(kSizeProperty, MakeSizeProperty(naturalSize));
  StoreLinks(object, links);
  if (GetVersion(object) == kCurrentVersion) return;
  // Extracting the image before the first write means that data that is too short fails while the
  // object is still intact.
  const std::string older = object.Read(), image = Hg1_GetImageData(older, kAllBytes);
  try {
    object.Write(image);
    object.WriteProperty(kVersionProperty, CurrentVersionProperty());
  } catch (...) {
    object.Write(older);
    throw;
  }
}

Content MakeContent(std::string image, const Links* links) {
  Content content{.bytes = std::move(image), .properties = {{kVersionProperty, CurrentVersionProperty()}}};
  // An empty list still gets a property, unlike null.
  if (links) content.properties.emplace_back(kLinksProperty, Hg2_StoreLinks(*links));
  return content;
}

}  // namespace handlers::hgx
