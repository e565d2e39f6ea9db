// ZrHgx4, the handler for the class HyperGraphic. An object of this class is an image with clickable areas,
// each of which has a link. The code for links and their editor is in clickable_pictures/.
#include <filesystem>

#include "handlers/base/image_file_conversion.h"
#include "handlers/clickable_pictures/clickable_picture_display.h"
#include "handlers/clickable_pictures/reader_command_access.h"
#include "handlers/clickable_pictures/storage/hypergraphic_file.h"
#include "handlers/clickable_pictures/storage/stored_hypergraphic.h"
#include "handlers/strings.enu.h"
#include "platform/code_page.h"
#include "platform/path.h"
#include "platform/paths_from_other_systems.h"

namespace handlers {
namespace {

using namespace hgx;

std::string ReadImageOf(const std::string& textPath, const std::string& imageName) {
  for (const std::string& folder : {platform::GetDir(textPath), std::string()})
    if (const std::string path = platform::FindForeignPath(folder, imageName);
        !path.empty() && !platform::IsFileHiddenFromDocument(textPath, path))
      return ReadFile(path);
  Obj_Error(msg::kCannotOpen, {imageName});
}

bool HoldsImage(const std::string& path, const std::string& image) {
  std::error_code unknown;
  return std::filesystem::is_regular_file(path, unknown) &&
         std::filesystem::file_size(path, unknown) == image.size() && ReadFile(path) == image;
}

// Returns the name for the image file that is exported together with the text file `textPath`. Avoids the
// names of existing files, unless they contain the same image, because the user hasn't agreed to overwrite
// them. Replaces quotation marks, which aren't allowed in the image names in the text file.
std::string ImageName(const std::string& textPath, const std::string& type, const std::string& image) {
  std::string base(platform::FindPathComponents(textPath).name);
  std::ranges::replace(base, '"', '_');
  const auto isTaken = [&](const std::string& name) {
    if (platform::EqualNoCase(name, platform::GetFileName(textPath))) return true;
    const std::string found = platform::FindFileAnyCase(platform::GetDir(textPath), name);
    return !found.empty() && !HoldsImage(found, image);
  };
  std::string name = base + "." + type;
  for (int number = 1; isTaken(name); ++number)
    name = base + "_image" + (number == 1 ? "" : std::to_string(number)) + "." + type;
  return name;
}

class HypergraphicHandler final : public ObjectHandlerBase {
 public:
  constexpr HypergraphicHandler()
      : ObjectHandlerBase({kHypergraphicHandler, "HGX", "HGX", "Brixa HyperGraphic"}) {}

  Content ImportFile(tagTAV* infobase, const std::string& path, CObjStatus&) const override {
    std::string file = ReadFile(path);
    if (file.starts_with(kOlderSignature)) return {std::move(file)};
    if (!IsTextForm(file)) return MakeContent(std::move(file), nullptr);
    const HypergraphicFile form = ReadHypergraphicFile(infobase, file);
    if (!form.imageName) Obj_Error(msg::kCannotRead, {path});
    return MakeContent(ReadImageOf(path, *form.imageName), &form.links);
  }

  std::string ReadImageFile(const StoredObject& object, size_t minBytes) const override {
    return ReadImage(object, minBytes);
  }

  Extent FindImageFile(const StoredObject& object, tagTAVOBJECT* stream) const override {
    return FindImage(GetVersion(object), stream);
  }

  // The handler's own format consists of two files in the same folder: a text file with the links, and the
  // image.
  void ExportFile(const StoredObject& object, std::string_view type, const std::string& path,
                  CObjStatus& status) const override {
    if (!type.empty() && !platform::EqualNoCase(type, names.type))
      return ObjectHandlerBase::ExportFile(object, type, path, status);
    const std::string image = ReadImage(object, kAllBytes);
    const std::string imageName = ImageName(path, GetImageType(image, msg::kUnknownStoredType), image);
    const StoredLinks read = ReadLinks(GetVersion(object), object);
    const std::optional<std::string> text = WriteTextForm(object.infobase, imageName, read.links);
    if (read.isTruncated || !text) Obj_Error(msg::kDamagedLinks);
    const std::string imagePath =
        path.substr(0, path.size() - platform::GetFileName(path).size()) + imageName;
    CObjStatus ignoredStatus;
    WriteFile(path, *text, ignoredStatus, [&] { WriteFile(imagePath, image, status); });
  }

  // Throws if the image can't be measured, because the positions of the links depend on its true size. In
  // objects in the older format, these positions are in image pixels. Such an object is therefore displayed
  // with one screen pixel for each image pixel, even if its TIFF file specifies another resolution.
  TwipSize MeasureObject(const StoredObject& object) const override {
    const PICTINFO info = MeasureImage(object);
    if (GetVersion(object) == kCurrentVersion || info.unitsPerInch == kPixelsPerInch) return info.Size();
    const Image image = DecodeImage(object, {});
    if (!image.pixels) return info.Size();
    return {int64_t{image.width} * kTwipsPerPixel, int64_t{image.height} * kTwipsPerPixel};
  }

  std::unique_ptr<tagOBJECT> NewObject() const override { return std::make_unique<DisplayedHypergraphic>(); }

  void Register(const uikit::KeyBatch& batch) const override {
    ObjectHandlerBase::Register(batch);
    uikit::Key(uikit::KeyRoot::kMachine, kExtensionKey)
        .InBatch(batch)
        .Write("", platform::GetFileName(platform::GetModulePathAt()));
  }
};

constexpr HypergraphicHandler kClass;

}  // namespace

const ObjectHandlerBase& GetObjectHandler() {
  return kClass;
}

}  // namespace handlers
