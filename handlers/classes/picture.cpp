// ZrPict4. An object of the class Picture is an image file of any type, byte for byte.
#include "handlers/frame/object_class.h"

namespace handlers {
namespace {

class PictureClass final : public ObjectClass {
 public:
  constexpr PictureClass() : ObjectClass({"Picture"}) {}

  Content Import(tagTAV*, const std::string& path, CObjStatus&) const override { return {ReadFile(path)}; }
  std::string ReadImageFile(const StoredObject& object, size_t most) const override {
    return object.Read(most);
  }
};

constexpr PictureClass kClass;

}  // namespace

const ObjectClass& GetObjectClass() {
  return kClass;
}

}  // namespace handlers
