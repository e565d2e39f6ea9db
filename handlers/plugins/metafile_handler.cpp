// ZrWmf4, the handler for the class Metafile. An object of this class consists of a placeable header, which
// specifies the size of the picture, and a WMF or EMF file. In older infobases, the object begins with a
// 16-bit number. If it is 1, the placeable header follows. If it is 0, 260 bytes with the path of a metafile
// follow.
#include "handlers/base/image_file_conversion.h"
#include "handlers/base/object_handler_base.h"
#include "handlers/strings.enu.h"
#include "platform/desk/clipboard.h"
#include "uikit/base/linked_picture_file_search.h"

namespace handlers {
namespace {

constexpr uint32_t kFirstVersionWithoutLinks = 1024;

bool HasLinkFlags(tagTAV* infobase) {
  return Tav_GetInfobaseVersion(infobase) < kFirstVersionWithoutLinks;
}

bool IsMetafile(std::string_view bytes) {
  return platform::IsWindowsMetafile(bytes) || platform::IsEnhancedMetafile(bytes);
}

std::string WithHeader(std::string file) {
  if (platform::ReadPlaceableHeader(file)) return file;
  if (const auto header = platform::EstimatePlaceableHeader(file))
    return platform::WritePlaceableHeader(*header) + file;
  const TwipSize size = platform::GetMetafileSize(file).value_or(kHeaderlessSize);
  return platform::WritePlaceableHeader(platform::MakePlaceableHeader(size)) + file;
}

TwipSize GetSize(std::string_view placeable) {
  const auto size = platform::GetMetafileSize(placeable);
  return size && size->width && size->height ? *size : kUnknownSize;
}

// Returns the data to store for a metafile. Returns nullopt if the file is not a metafile, or if its header
// doesn't specify the number of units per inch.
std::optional<Content> GetContent(tagTAV* infobase, const std::string& file) {
  if (!IsMetafile(file)) return std::nullopt;
  const std::string placeable = WithHeader(file);
  if (!platform::GetMetafileSize(placeable)) return std::nullopt;
  return Content{std::string(HasLinkFlags(infobase) ? kEmbeddedFlag : "") + placeable, GetSize(placeable)};
}

// Returns the object's metafile, always with a placeable header. If the object contains only the path of a
// file, returns the metafile from that file, which is read only if it starts like a metafile.
std::string Placeable(const StoredObject& object, size_t maxBytes) {
  std::string bytes = object.Read(maxBytes);
  if (HasLinkFlags(object.infobase)) {
    if (const auto linkedPath = GetLinkedPath(bytes)) {
      const std::string path = uikit::FindLinkedFile(object.infobase, *linkedPath);
      if (!IsMetafile(ReadFile(path, platform::kMaxMetafileHeaderSize))) Obj_Error(msg::kNoMetafile, {path});
      return WithHeader(ReadFile(path, maxBytes));
    }
    bytes.erase(0, kLinkFlagSize);
  }
  if (bytes.size() < platform::kPlaceableHeaderSize)
    throw common::CException(TAV_END_OF_DATA, Text(msg::kObjectTooShort));
  if (!platform::ReadPlaceableHeader(bytes))
    Obj_Error(maxBytes == kAllBytes ? msg::kNoUnitSize : msg::kNoPlaceableHeader);
  return bytes;
}

class MetafileHandler final : public ObjectHandlerBase, public Paster {
 public:
  constexpr MetafileHandler() : ObjectHandlerBase({"Metafile", "WMF", "WMF", "Microsoft Windows Metafile"}) {}

  Content ImportFile(tagTAV* infobase, const std::string& path, CObjStatus& status) const override {
    const std::string file = ReadFile(path);
    auto content = GetContent(infobase, file);
    if (!content) content = GetContent(infobase, ims_ConvertToType(file, names.type, status, path));
    if (!content) Obj_Error(msg::kNoMetafile, {path});
    return std::move(*content);
  }

  // Returns the metafile unchanged. Doesn't check whether it is valid, so that users can still export a
  // damaged one.
  std::string ReadImageFile(const StoredObject& object, size_t minBytes) const override {
    std::string bytes = object.Read(minBytes);
    if (!HasLinkFlags(object.infobase)) return bytes;
    if (GetLinkedPath(bytes)) Obj_Error(msg::kIsLinked);
    return bytes.erase(0, kLinkFlagSize);
  }

  TwipSize MeasureObject(const StoredObject& object) const override {
    const auto stated = HasLinkFlags(object.infobase) ? std::nullopt : object.ReadSizeProperty();
    return stated ? *stated : GetSize(Placeable(object, kLinkSize));
  }

  Image DecodeImage(const StoredObject& object, ZSIZE) const override {
    Image image{Placeable(object, kAllBytes)};
    if (!IsMetafile(image.metafile)) Obj_Error(msg::kDamagedMetafile);
    return image;
  }

  bool CanPaste(uint32_t format) const override {
    return (format == 0 || format == desk::CF_METAFILEPICT) && GetPainting().ClipboardHasMetafile();
  }

  Content ReadClipboard(tagTAV* infobase) const override {
    if (!CanPaste(0)) Obj_Error(msg::kNoMetafileToPaste);
    auto content = GetContent(infobase, GetPainting().PasteMetafile());
    if (!content) Obj_Error(msg::kCannotReadClipboard);
    return std::move(*content);
  }

  uint32_t GetNamePatternId() const override { return msg::kMetafileName; }
};

constexpr MetafileHandler kClass;

}  // namespace

const ObjectHandlerBase& GetObjectHandler() {
  return kClass;
}

const Paster& GetPaster() {
  return kClass;
}

}  // namespace handlers
