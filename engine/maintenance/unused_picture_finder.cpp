#include "engine/maintenance/unused_picture_finder.h"

#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "common/clickable_area_links.h"
#include "common/exception.h"
#include "common/record_text_parser.h"
#include "engine/model/record_text_loading.h"
#include "engine/model/style_and_property_storage.h"
#include "engine/storage/database_items/field_and_style_names.h"
#include "engine/storage/database_items/item_iterator.h"

namespace engine {
namespace {

using common::ByteReader;
using common::Bytes;
using storage::CBRecord;
using storage::CBResource;

constexpr const char* kPictureClasses[] = {"Brixa Objects", "Ole"};
constexpr const char* kTextClasses[] = {"Named Popup", "Page Layout"};

constexpr char kHandler[] = "HND";  // the property that contains the class of a picture's handler
constexpr std::string_view kClickable = "HyperGraphic";

std::string_view AsText(Bytes bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}
Bytes AsBytes(const void* data, size_t size) {
  return {static_cast<const uint8_t*>(data), size};
}

// Reports whether an import filter has named this picture. Such names contain a checksum, as in
// "_0cc175b9-c0f1-b6a8-31c3-99e269772661". There is always a prefix before the checksum. Many programs give
// picture files names without a prefix. If a user has loaded such a file, it must be kept.
bool HasNameFromImport(std::string_view name) {
  constexpr std::string_view kPattern = "xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx";
  const auto fits = [](char c, char expected) {
    return expected == '-' ? c == '-' : (c >= '0' && c <= '9') || (c >= 'a' && c <= 'f');
  };
  const auto found = std::search(name.begin(), name.end(), kPattern.begin(), kPattern.end(), fits);
  return found != name.begin() && found != name.end();
}

class UnusedPictureFinder {
 public:
  UnusedPictureFinder(CInfobase& infobase, OptimizationProgress& progress)
      : infobase_(infobase), progress_(progress) {}

  std::set<STAVID> Run() {
    ListPictures();
    SearchRecords();
    SearchResources();
    std::set<STAVID> unneeded;
    for (const auto& [id, picture] : unused_) {
      unneeded.insert(id);
      for (const CBResource& property : picture.properties) unneeded.insert(property.id);
    }
    return unneeded;
  }

 private:
  struct Picture {
    CBResource object;
    std::vector<CBResource> properties;
  };

  void ReportProgress() {
    if (++done_ % 256 == 0) progress_.ReportStep(CopyStep::kStreams, 0, done_);
  }

  std::string GetTypeKey(const char* className) {
    return MakeResource(infobase_, {kObjects, className, ""}, {}).typeKey;
  }
  std::string GetNameKey(std::string_view name) {
    return MakeResource(infobase_, {kObjects, "", name}, {}).nameKey;
  }

  // Fills `unused_` with all pictures from imported documents, `used_` with all other pictures, and `others_`
  // with all other resources that can refer to pictures.
  void ListPictures() {
    std::vector<CBResource> pictures;
    std::map<std::string, std::vector<CBResource>> properties;  // the keys are the types of the properties
    std::set<std::string> pictureTypes;
    for (const char* const className : kPictureClasses) pictureTypes.insert(GetTypeKey(className));
    for (const char* const className : kTextClasses) textTypes_.insert(GetTypeKey(className));
    for (const CBResource& resource :
         storage::AllItems<CBResource>(infobase_.GetFileTransaction(), 0, storage::Listing::kThisLayer)) {
      if (resource.kind == kObjects && pictureTypes.contains(resource.typeKey))
        pictures.push_back(resource);
      else if (resource.kind == kObjectProperties)
        properties[resource.typeKey].push_back(resource);
      else if (resource.kind == kInfobaseProperties || textTypes_.contains(resource.typeKey))
        others_.push_back(resource);
    }
    for (const CBResource& object : pictures) {
      ReportProgress();
      const CBResource property =
          MakeResource(infobase_, {kObjectProperties, SrvMgr_ConstructPropertyTypeName(object.id), ""}, {});
      const Picture picture{object, std::move(properties[property.typeKey])};
      if (HasNameFromImport(storage::GetName(object, infobase_.GetNameLanguage()))) {
        idsByName_.emplace(object.nameKey, object.id);
        unused_.emplace(object.id, picture);
      } else {
        used_.push_back(picture);
      }
    }
  }

  std::string ReadProperty(const Picture& picture, const char* name) {
    const auto found = std::ranges::find(picture.properties, GetNameKey(name), &CBResource::nameKey);
    return found == picture.properties.end() ? "" : std::string(AsText(ReadResource(infobase_, *found)));
  }

  void SearchRecords() {
    if (unused_.empty()) return;
    for (const CBRecord& record :
         storage::AllItems<CBRecord>(infobase_.GetFileTransaction(), 1, storage::Listing::kThisLayer)) {
      ReportProgress();
      SearchText(LoadText(infobase_, record));
      if (unused_.empty()) return;
    }
  }

  void SearchResources() {
    for (const CBResource& resource : others_) {
      if (unused_.empty()) return;
      ReportProgress();
      const std::vector<uint8_t> data = ReadResource(infobase_, resource);
      resource.kind == kObjects ? SearchText(data) : SearchProperty(data);
    }
    // Pictures that are used can contain links to others.
    while (!used_.empty() && !unused_.empty()) {
      ReportProgress();
      const Picture picture = std::move(used_.back());
      used_.pop_back();
      SearchPicture(picture);
    }
  }

  // Properties such as the wallpaper contain the ID of a picture, which isn't compressed.
  void SearchProperty(Bytes value) {
    for (; value.size() >= sizeof(STAVID); value = value.subspan(sizeof(uint32_t))) {
      ByteReader in(value);
      const uint32_t serial = in.ReadU32(), second = in.ReadU32(), low = in.ReadU32(), high = in.ReadU32();
      MarkUsed({serial, second, low, high});
    }
  }

  void SearchPicture(const Picture& picture) {
    if (!ReadProperty(picture, kHandler).starts_with(kClickable)) return;
    const std::string links = ReadProperty(picture, common::kAreaLinksProperty);
    SearchLinks(AsBytes(links.data(), links.size()), false);
    const std::vector<uint8_t> data = ReadResource(infobase_, picture.object);
    if (!AsText(data).starts_with(common::kOlderClickableSignature)) return;
    // The signature is followed by the sizes of the image and the links, the image, and the links.
    ByteReader in(data);
    in.Skip(common::kOlderClickableSignature.size());
    const uint32_t imageSize = in.ReadU32(), linksSize = in.ReadU32();
    in.Skip(imageSize);
    SearchLinks(in.ReadBytes(std::min<size_t>(linksSize, in.Remaining())), true);
  }

  // Searches the links of a clickable picture, which can also contain popup texts.
  void SearchLinks(Bytes links, bool isOlderFormat) {
    ByteReader in(links);
    while (const auto area = common::ReadAreaLink(in, isOlderFormat)) {
      const common::LinkType type = common::FindLinkType(area->typeName);
      if (const auto target = common::ReadAreaLinkTarget(type, area->data)) MarkUsed(target->id);
      SearchText(AsBytes(area->popupText.data(), area->popupText.size()));
      const auto named = idsByName_.find(GetNameKey(area->resourceName));
      if (type == common::LinkType::kObject && named != idsByName_.end()) MarkUsed(named->second);
    }
  }

  // Searches record text, including the popup texts of its links and notes.
  void SearchText(Bytes text) {
    constexpr int kMaxDepth = 64;
    if (depth_ == kMaxDepth) throw common::DamagedBytes();
    const auto take = [](void* self, uint32_t token, uintptr_t a, uintptr_t) {
      auto& finder = *static_cast<UnusedPictureFinder*>(self);
      if (token == TXR_PICTURE) finder.MarkUsed(*reinterpret_cast<const STAVID*>(a));
      if ((token == TXR_LINK || token == TXR_NOTE) && a) {
        const auto& link = *reinterpret_cast<const tagTAVLINKA*>(a);
        if (const auto data = common::ReadLinkData(link)) finder.MarkUsed(data->id);
        finder.SearchText(AsBytes(link.content, link.contentLength));
      }
      return 1;
    };
    ++depth_;
    try {
      common::CReadSIF(take, this, text);
    } catch (const common::CException&) {
      throw common::DamagedBytes();
    }
    --depth_;
  }

  void MarkUsed(const STAVID& id) {
    if (auto picture = unused_.extract(id)) used_.push_back(std::move(picture.mapped()));
  }

  CInfobase& infobase_;
  OptimizationProgress& progress_;
  std::map<STAVID, Picture> unused_;  // imported pictures that haven't been found anywhere yet
  std::map<std::string, STAVID> idsByName_;
  std::vector<Picture> used_;  // pictures that still have to be searched for links to others
  std::vector<CBResource> others_;
  std::set<std::string> textTypes_;  // the type keys of `kTextClasses`
  int depth_ = 0;                    // number of texts that contain the current one
  uint64_t done_ = 0;
};

}  // namespace

std::set<STAVID> FindUnusedPictures(CInfobase& infobase, OptimizationProgress& progress) {
  try {
    return UnusedPictureFinder(infobase, progress).Run();
  } catch (const common::DamagedBytes&) {
    return {};
  }
}

}  // namespace engine
