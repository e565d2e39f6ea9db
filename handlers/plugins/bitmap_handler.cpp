// ZrBmp4, the handler for the class Bitmap. Objects of this class begin with a 16-bit number. If it is 1, it
// is followed by a packed bitmap, which is a bitmap file without its file header. If it is 0, it is followed
// by 260 bytes with the path of a bitmap file.
#include "handlers/base/image_file_conversion.h"
#include "handlers/base/object_handler_base.h"
#include "handlers/strings.enu.h"
#include "platform/desk/clipboard.h"
#include "uikit/base/linked_picture_file_search.h"

namespace handlers {
namespace {

TwipSize GetSize(const platform::BitmapHeader& header) {
  return {int64_t{header.width} * kTwipsPerPixel, int64_t{header.height} * kTwipsPerPixel};
}

Content MakeContent(std::string_view packed) {
  return {std::string(kEmbeddedFlag).append(packed), GetSize(platform::ReadBitmapHeader(packed).value())};
}

// Returns the object's packed bitmap. If the object contains only the path of a file, returns the bitmap from
// that file, which is read only if it starts like a bitmap file. Throws if there is no valid bitmap header.
std::string Packed(const StoredObject& object, size_t maxBytes) {
  std::string bytes = object.Read(maxBytes);
  if (const auto linkedPath = GetLinkedPath(bytes)) {
    const std::string path = uikit::FindLinkedFile(object.infobase, *linkedPath);
    auto packed =
        ReadFile(path, 2) == "BM" ? platform::ExtractPackedBitmap(ReadFile(path, maxBytes)) : std::nullopt;
    if (!packed) Obj_Error(msg::kNoBitmapFile, {path});
    return std::move(*packed);
  }
  bytes.erase(0, kLinkFlagSize);
  if (!platform::ReadBitmapHeader(bytes)) Obj_Error(msg::kNoBitmapFile, {object.Name()});
  return bytes;
}

class BitmapHandler final : public ObjectHandlerBase, public Paster {
 public:
  constexpr BitmapHandler() : ObjectHandlerBase({"Bitmap", "BMP", "BMP DIB", "Microsoft Windows Bitmap"}) {}

  Content ImportFile(tagTAV*, const std::string& path, CObjStatus& status) const override {
    const std::string file = ReadFile(path);
    if (const auto packed = platform::ExtractPackedBitmap(file)) return MakeContent(*packed);
    if (file.starts_with("BM")) Obj_Error(msg::kNoBitmapFile, {path});
    const auto converted = platform::ExtractPackedBitmap(ims_ConvertToType(file, names.type, status));
    if (!converted) Obj_Error(msg::kExportedNoBitmap);
    return MakeContent(*converted);
  }

  std::string ReadImageFile(const StoredObject& object, size_t) const override {
    if (GetLinkedPath(object.Read(kLinkSize))) Obj_Error(msg::kIsLinked);
    return platform::MakeBitmapFile(Packed(object, kAllBytes)).value();
  }

  TwipSize MeasureObject(const StoredObject& object) const override {
    return GetSize(platform::ReadBitmapHeader(Packed(object, kLinkSize)).value());
  }

  Image DecodeImage(const StoredObject& object, ZSIZE) const override {
    return Image::FromRaster(platform::DecodeBitmap(Packed(object, kAllBytes)).value());
  }

  void CopyToClipboard(const tagOBJECT& object) const override {
    GetPainting().CopyBitmap(DecodeImage(object.stored, {}));
  }

  bool CanPaste(uint32_t format) const override {
    return (format == 0 || format == desk::CF_BITMAP || format == desk::CF_DIB) &&
           GetPainting().ClipboardHasBitmap();
  }

  Content ReadClipboard(tagTAV*) const override {
    const platform::Raster raster = GetPainting().PasteBitmap();
    if (raster.pixels.empty())
      Obj_Error(GetPainting().ClipboardHasBitmap() ? msg::kImportFailed : msg::kNoBitmapToPaste);
    if (std::ssize(raster.pixels) > platform::kMaxPixels) Obj_Error(msg::kPictureTooLarge);
    return MakeContent(platform::EncodeBitmap(raster));
  }

  uint32_t GetNamePatternId() const override { return msg::kBitmapName; }
};

constexpr BitmapHandler kClass;

}  // namespace

const ObjectHandlerBase& GetObjectHandler() {
  return kClass;
}

const Paster& GetPaster() {
  return kClass;
}

}  // namespace handlers
