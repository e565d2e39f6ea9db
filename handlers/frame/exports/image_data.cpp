// For the classes whose objects hold an image file and nothing else: that file, for outside callers.
#include <cstring>

#include "handlers/frame/storage.h"
#include "handlers/types/image_type.h"
#include "platform/code_page.h"

using namespace handlers;

namespace {

std::string FromStart(tagTAVOBJECT* stream, size_t most) {
  Obj_XvtTavError(Tav_SeekObject(stream, 0, 0, nullptr));
  return ReadStream(stream, most);
}

bool IsMimeTypeOf(std::string_view mime, std::string_view type) {
  const std::string lower = platform::ToLower(mime);
  return !type.empty() && (lower.starts_with("image/" + platform::ToLower(type)) ||
                           (type == "JPG" && lower.starts_with("image/jpeg")));
}

}  // namespace

int32_t Obj_QueryMimeType(tagTAV*, const tagTAVID*, tagTAVOBJECT* stream, const char* types,
                          const char** found) {
  return Guarded([&] {
    const std::string_view type = ims_GetFileType(FromStart(stream, kDetectedHeadSize));
    for (*found = types; **found && !IsMimeTypeOf(*found, type);) *found += strlen(*found) + 1;
  });
}

int32_t Obj_GetImageDataSize(tagTAV*, const tagTAVID*, tagTAVOBJECT* stream, const char*, uint32_t* size) {
  return Guarded([&] { Obj_XvtTavError(Tav_GetObjectSize(stream, size)); });
}

int32_t Obj_GetImageData(tagTAV*, const tagTAVID*, tagTAVOBJECT* stream, const char*, void* buffer,
                         uint32_t size) {
  return Guarded([&] { FromStart(stream, size).copy(static_cast<char*>(buffer), size); });
}
