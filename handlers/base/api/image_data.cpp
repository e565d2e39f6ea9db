// Exported functions for classes whose objects contain an unchanged image file. They give other programs
// access to this file.
#include <cstring>

#include "handlers/base/object_handler_base.h"
#include "handlers/image_types/image_type_detection.h"
#include "platform/code_page.h"

using namespace handlers;

namespace {

std::string FromStart(const StoredObject& object, tagTAVOBJECT* stream, size_t maxBytes) {
  const Extent image = GetObjectHandler().FindImageFile(object, stream);
  return ReadStreamAt(stream, image.offset, std::min<size_t>(image.size, maxBytes));
}

bool IsMimeTypeOf(std::string_view mime, std::string_view type) {
  const std::string lower = platform::ToLower(mime);
  return !type.empty() && (lower.starts_with("image/" + platform::ToLower(type)) ||
                           (type == "JPG" && lower.starts_with("image/jpeg")));
}

}  // namespace

int32_t Obj_QueryMimeType(tagTAV* infobase, const tagTAVID* id, tagTAVOBJECT* stream, const char* types,
                          const char** found) {
  return Guarded([&] {
    const std::string_view type = ims_GetFileType(FromStart({infobase, *id}, stream, kDetectedHeadSize));
    for (*found = types; **found && !IsMimeTypeOf(*found, type);) *found += strlen(*found) + 1;
  });
}

int32_t Obj_GetImageDataSize(tagTAV* infobase, const tagTAVID* id, tagTAVOBJECT* stream, const char*,
                             uint32_t* size) {
  return Guarded([&] { *size = GetObjectHandler().FindImageFile({infobase, *id}, stream).size; });
}

int32_t Obj_GetImageData(tagTAV* infobase, const tagTAVID* id, tagTAVOBJECT* stream, const char*,
                         void* buffer, uint32_t size) {
  return Guarded([&] { FromStart({infobase, *id}, stream, size).copy(static_cast<char*>(buffer), size); });
}
