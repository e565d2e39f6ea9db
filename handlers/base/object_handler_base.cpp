#include "handlers/base/object_handler_base.h"

#include "handlers/base/image_file_conversion.h"
#include "handlers/strings.enu.h"
#include "platform/code_page.h"
#include "platform/path.h"

namespace handlers {
namespace {

constexpr size_t kUsualHeadSize = 96 << 10;  // usually enough to find a picture's size; in photos, up to 64
                                             // KB of camera data come before it

bool HasType(std::string_view file, const std::string& type) {
  // An enhanced metafile has only the type "EMF", because programs that request "WMF" can't read it.
  return platform::IsEnhancedMetafile(file) ? type == "EMF" : GetImageType(file) == type;
}

}  // namespace

void ObjectHandlerBase::ExportFile(const StoredObject& object, std::string_view imageType,
                                   const std::string& path, CObjStatus& status) const {
  const std::string file = ReadImageFile(object);
  const bool asItIs = imageType.empty() ||
                      (platform::EqualNoCase(imageType, names.type) && !platform::IsEnhancedMetafile(file));
  if (asItIs) return WriteFile(path, file, status);
  const std::string target = FindExportType(imageType);
  // No filter can create enhanced metafiles. If the caller requests "EMF" for a picture that isn't one, the
  // result is a plain metafile, because programs that can read enhanced metafiles can also read plain ones.
  if (HasType(file, target))
    WriteFile(path, target == "EMF" ? platform::SkipPlaceableHeader(file) : file, status);
  else
    WriteFile(path, ims_ConvertToType(file, target == "EMF" ? "WMF" : target, status), status);
}

void ObjectHandlerBase::ExportForDocument(const StoredObject& object, const std::string& path) const {
  const std::string file = ReadImageFile(object);
  const std::string type = GetImageType(file, msg::kUnknownStoredType);
  const std::string target = type == "WMF" || type == "WPG" ? "WMF" : type == "JPG" ? "JPG" : "PNG";
  bool isTurned = false;
  // Ignores errors here, so that a photo with too many pixels is exported unchanged.
  if (type == "JPG")
    Guarded([&] { isTurned = ims_MeasurePicture(type, file).value_or(PICTINFO()).isTurned; });
  CObjStatus status;
  WriteFile(path, type == target && !isTurned ? file : ims_ConvertToType(file, target, status), status);
}

TwipSize ObjectHandlerBase::MeasureObject(const StoredObject& object) const {
  if (const auto stated = object.ReadSizeProperty()) return *stated;
  TwipSize size = kUnknownSize;
  // Ignores errors here. If the picture can't be measured, the user will see the reason when it is first
  // painted.
  Guarded([&] { size = MeasureImage(object).Size(); });
  return size;
}

PICTINFO ObjectHandlerBase::MeasureImage(const StoredObject& object) const {
  const std::string head = ReadImageFile(object, kUsualHeadSize);
  const std::string type = GetImageType(head, msg::kUnknownStoredType);
  const bool isAll = head.size() < kUsualHeadSize;
  std::optional<PICTINFO> info;
  if (isAll || type != "TIF")
    info = ims_MeasurePicture(type, head);  // requires the whole file if it is a TIFF, because a TIFF can
                                            // store its size anywhere
  if (!info && !isAll) info = ims_MeasurePicture(type, ReadImageFile(object));
  if (!info) Obj_Error(msg::kImportFailed);
  return std::move(*info);
}

Image ObjectHandlerBase::DecodeImage(const StoredObject& object, ZSIZE minSize) const {
  const std::string file = ReadImageFile(object);
  return ims_ImportPicture(GetImageType(file, msg::kUnknownStoredType), file, minSize).picture;
}

void ObjectHandlerBase::CopyToClipboard(const tagOBJECT& object) const {
  PICTINFO info{DecodeImage(object.stored, {})};
  info.SetSize(object.displaySize);
  GetPainting().CopyMetafile(ims_ExportToMemory("WMF", info), info.picture, object.displaySize);
}

void ObjectHandlerBase::Register(const uikit::KeyBatch& batch) const {
  const uikit::Key key =
      uikit::Key(uikit::KeyRoot::kMachine, kObjectHandlersKey).InBatch(batch).GetSubkey(names.name);
  key.Write("", platform::GetFileName(platform::GetModulePathAt()));
  for (const char* direction : {kExport, kImport}) {
    key.GetSubkey(direction).Write("Filters", uikit::PubPath_InsertPubPath(kGraphicsFiltersKey));
    if (!*names.type) continue;
    key.GetSubkey(direction).GetSubkey(names.type).Write("Extensions", names.extensions);
    key.GetSubkey(direction).GetSubkey(names.type).Write("Name", names.typeName);
  }
}

std::unique_ptr<tagOBJECT> LoadObject(tagCLIENT* client, const StoredObject& stored) {
  std::unique_ptr<tagOBJECT> object = GetObjectHandler().NewObject();
  object->client = client;
  object->stored = stored;
  stored.CheckSize();
  const TwipSize size = GetObjectHandler().MeasureObject(stored);
  const double scale = std::min(1.0, 1.0 * INT32_MAX / std::max({size.width, size.height, int64_t{1}}));
  object->naturalSize = object->displaySize = {static_cast<int64_t>(size.width * scale),
                                               static_cast<int64_t>(size.height * scale)};
  object->OnLoaded();
  return object;
}

const Painting& GetPainting() {
  const Painting* painting = LoadPainting();
  if (!painting) Obj_Error(msg::kCannotLoad, {kPaintingLibrary, platform::GetModuleError()});
  return *painting;
}

}  // namespace handlers
