// ZrPict4, the handler for the class Picture. An object of this class is an unchanged copy of an image file
// of any type.
#include "handlers/base/image_file_conversion.h"
#include "handlers/base/object_handler_base.h"

namespace handlers {
namespace {

class PictureHandler final : public ObjectHandlerBase {
 public:
  constexpr PictureHandler() : ObjectHandlerBase({"Picture"}) {}

  Content ImportFile(tagTAV*, const std::string& path, CObjStatus&) const override {
    std::string file = ReadFile(path);
    CheckPixelCount(file);
    return {std::move(file)};
  }
  std::string ReadImageFile(const StoredObject& object, size_t minBytes) const override {
    return object.Read(minBytes);
  }
};

constexpr PictureHandler kClass;

}  // namespace

const ObjectHandlerBase& GetObjectHandler() {
  return kClass;
}

}  // namespace handlers
