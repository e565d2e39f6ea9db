// The picture that an embedded object contains, so that it can be displayed without the program that created
// it.
#pragma once

#include "platform/ole/storage_tree.h"

namespace ole {

struct ObjectPicture {
  enum class Kind { kMetafile, kBitmap };
  bool operator==(const ObjectPicture&) const = default;

  Kind kind = Kind::kMetafile;
  int32_t width = 0;  // hundredths of a millimeter; 0 if unknown
  int32_t height = 0;
  std::string bytes;  // a WMF without a placeable header, an EMF, or a packed bitmap
};

// The mapping mode of metafiles that are stretched to the size at which they are displayed.
constexpr uint16_t kAnisotropicMapping = 8;

constexpr int32_t HimetricToTwips(int32_t length) {
  return static_cast<int32_t>(int64_t{length} * 1440 / 2540);
}
constexpr int64_t TwipsToHimetric(int64_t length) {
  return length * 2540 / 1440;
}

// Returns std::nullopt if the data is not of this kind. If the width or height is negative, its absolute
// value is used. If one of them is 0, both are taken from the metafile's own header, if it contains a size.
std::optional<ObjectPicture> MakeObjectPicture(ObjectPicture::Kind kind, std::string_view bytes,
                                               int32_t width = 0, int32_t height = 0);
// Returns the content of a separate file that contains this metafile picture. A WMF then begins with a
// placeable header.
std::string MakeMetafileFile(const ObjectPicture& picture);

// Returns the first picture in the streams "\2OlePres000", "\2OlePres001" and so on.
std::optional<ObjectPicture> FindObjectPicture(const StorageTree& object);
// Stores the picture in the stream "\2OlePres000", unless the object already has a picture.
void CacheObjectPicture(const ObjectPicture& picture, StorageTree* object);
// Returns the picture in the stream "\3META", which Word stores next to an object.
std::optional<ObjectPicture> FindWordObjectPicture(const StorageTree& object);

}  // namespace ole
