// ZrHgx4. An object of the class HyperGraphic is an image with areas that carry links; see hypergraphic/.
#include "handlers/frame/filters.h"
#include "handlers/hypergraphic/extension.h"
#include "handlers/hypergraphic/shown_hypergraphic.h"
#include "handlers/hypergraphic/storage/container.h"
#include "handlers/hypergraphic/storage/text_form.h"
#include "handlers/strings.enu.h"
#include "platform/code_page.h"
#include "platform/foreign_path.h"
#include "platform/path.h"

namespace handlers {
namespace {

using namespace hgx;

// Tries the text form's own folder first, so an image lying beside the text wins over one found in
// the second attempt, which passes no folder. The function has no return after `Obj_Error`, so it
// relies on that call to throw.
std::string ReadImageOf(const std::string& text_path, const std::string& image_name) {
  for (const std::string& folder : {platform::GetDir(text_path), std::string()})
    if (const std::string path = platform::FindForeignPath(folder, image_name); !path.empty())
      return ReadFile(path);
  Obj_Error(msg::kCannotOpen, {image_name});
}

// Of the image file beside a text form, which cannot name one with a quotation mark.
std::string ImageName(const std::string& text_path, const std::string& type) {
  // For the text `map.hgx` and the type `png`, the result is `map.png`. If the text itself is
  // being written to `map.png`, the image becomes `map_image.png`, because it would otherwise
  // overwrite the text. Case is ignored in this comparison.
  std::string base(platform::FindPathComponents(text_path).name);
  std::ranges::replace(base, '"', '_');
  const bool is_taken = platform::EqualNoCase(base + "." + type, platform::GetFileName(text_path));
  return base + (is_taken ? "_image." : ".") + type;
}

class HypergraphicClass final : public ObjectClass {
 public:
  constexpr HypergraphicClass() : ObjectClass({kHypergraphicHandler, "HGX", "HGX", "Brixa HyperGraphic"}) {}

  Content Import(tagTAV* infobase, const std::string& path, CObjStatus&) const override {
    std::string file = ReadFile(path);
    // Data in the older form is stored unchanged. Every other file goes through `MakeContent`: a
    // plain image without links, or a text form with its links and the image that it names.
    if (file.starts_with(kOlderSignature)) return {std::move(file)};
    if (!IsTextForm(file)) return MakeContent(std::move(file), nullptr);
    const TextForm form = ReadTextForm(infobase, file);
    // Must come before the name is dereferenced below. A text form that names no image can't
    // become an object.
    if (!form.image_name) Obj_Error(msg::kCannotRead, {path});
    return MakeContent(ReadImageOf(path, *form.image_name), &form.links);
  }

  std::string ImageFile(const StoredObject& object, size_t most) const override {
    return ReadImage(object, most);
  }

  Extent FindImageFile(const StoredObject& object, tagTAVOBJECT* stream) const override {
    // The place of the image depends on the version of the stored object, so the version is
    // determined first.
    return FindImage(GetVersion(object), stream);
  }

  // Its own form is two files: the text, and beside it the image.
  void Export(const StoredObject& object, std::string_view type, const std::string& path,
              CObjStatus& status) const override {
    // An empty type also leads to the two-file form here, whereas the base class would write the
    // picture alone.
    if (!type.empty() && !platform::EqualNoCase(type, names.type))
      return ObjectClass::Export(object, type, path, status);
    const std::string image = ReadImage(object, kWhole);
    const std::string image_name = ImageName(path, TypeOfImage(image, msg::kUnknownStoredType));
    const StoredLinks read = ReadLinks(GetVersion(object), object);
    const std::optional<std::string> text = WriteTextForm(object.infobase, image_name, read.links);
    // Checked before the first write, so damaged links leave no half-finished export behind.
    if (read.is_cut_short || !text) Obj_Error(msg::kDamagedLinks);
    // Cutting off only the file name keeps the separator: `C:\out\map.hgx` becomes `C:\out\`, and
    // the image name is appended to that.
    const std::string image_path =
        path.substr(0, path.size() - platform::GetFileName(path).size()) + image_name;
    // The caller's `status` is passed on for the image only, so it follows one write instead of
    // two.
    CObjStatus unheard;
    WriteFile(path, *text, unheard, [&] { WriteFile(image_path, image, status); });
  }

  // Links need the image's true size, so one that cannot be measured is not loaded.
  TwipSize Measure(const StoredObject& object) const override {
    PICTINFO info = MeasureImage(object);
    // For objects of other versions, the resolution found in the image is replaced before the size
    // is calculated.
    if (GetVersion(object) != kCurrentVersion) info.units_per_inch = kPixelsPerInch;
    return info.Size();
  }

  std::unique_ptr<tagOBJECT> NewObject() const override { return std::make_unique<ShownHypergraphic>(); }

  void Register(const uikit::KeyBatch& batch) const override {
    ObjectClass::Register(batch);
    // Added to the same batch as the settings of the base class. Only the module's file name is
    // written, without its folder.
    uikit::Key(uikit::KeyRoot::kMachine, kExtensionKey)
        .In(batch)
        .Write("", platform::GetFileName(platform::ModulePath()));
  }
};

constexpr HypergraphicClass kClass;

}  // namespace

const ObjectClass& TheClass() {
  return kClass;
}

}  // namespace handlers
