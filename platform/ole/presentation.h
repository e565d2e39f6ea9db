// The picture of itself that an embedded object carries, for where its program is not.
#pragma once

#include "platform/ole/tree.h"

namespace ole {

struct Presentation {
  enum class Kind { kMetafile, kBitmap };
  bool operator==(const Presentation&) const = default;

  Kind kind = Kind::kMetafile;
  int32_t width = 0;  // hundredths of a millimetre; 0 when unknown
  int32_t height = 0;
  std::string bytes;  // a WMF without a placeable header, or an EMF; or a packed bitmap
};

// The mapping mode of a metafile that is stretched to whatever size it is shown at.
constexpr uint16_t kAnisotropicMapping = 8;

constexpr int32_t HimetricToTwips(int32_t length) {
  return static_cast<int32_t>(int64_t{length} * 1440 / 2540);
}
constexpr int64_t TwipsToHimetric(int64_t length) {
  return length * 2540 / 1440;
}

// None unless the bytes are of that kind. Lengths lose their sign; those of 0 come from the metafile's own
// header, where it has one.
std::optional<Presentation> MakePresentation(Presentation::Kind kind, std::string_view bytes,
                                             int32_t width = 0, int32_t height = 0);
// A metafile as a file of its own: a WMF gets a placeable header.
std::string MakeMetafileFile(const Presentation& picture);

// The first of the streams "\2OlePres000" and following that holds a picture.
std::optional<Presentation> FindPresentation(const Tree& object);
// Stores it as "\2OlePres000", unless the object has a picture already.
void CachePresentation(const Presentation& picture, Tree* object);
// The picture in the stream "\3META", which Word keeps beside an object.
std::optional<Presentation> FindWordPresentation(const Tree& object);

}  // namespace ole
