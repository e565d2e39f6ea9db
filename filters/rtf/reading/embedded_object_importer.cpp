/*
 * Turns pictures and embedded objects into items whose names stand for definitions that the
 * receiver has accepted. For an embedded object, QueryReceiver fills the block and the answer,
 * SetObjectData and SetPicture collect its content, and DefineEmbeddedObject then uses all of
 * these. Names are made from the content, so equal bytes share one name, and the set of sent names
 * prevents a second definition. SendObjectFile serves both kinds: it writes the bytes to a file
 * first and then sends the definition that points to it.
 */
#include "filters/rtf/reading/embedded_object_importer.h"

#include "filters/kit/style_and_object_name_generator.h"

namespace rtf::reading {
namespace {

constexpr uint16_t kOle1Version = 0x0100, kOle2Version = 0x0200;
// The beginning of each embedded object's name. Until the object's data has been read, this is the entire
// name.
constexpr char kNameStart[] = "_OLE";

// A length of 0 means that the object gives none of its own, so the shown length replaces it.
// Results above INT32_MAX are limited to that value.
int32_t HimetricLength(int32_t own, int32_t shown) {
  return static_cast<int32_t>(std::min<int64_t>(ole::TwipsToHimetric(own ? own : shown), INT32_MAX));
}

}  // namespace

Placement::~Placement() {
  // If the file can't be deleted here, it is deleted together with its folder.
  if (!temporaryFile.empty()) platform::DeleteFile(temporaryFile);
}

// The first usable data wins; later data is ignored. A linked object keeps its OLE 1 bytes
// unchanged, and other kinds are converted to a storage. If the conversion fails, HasData remains
// false, so later data can still be accepted.
void EmbeddedObject::SetObjectData(std::string ole1Data) {
  const std::optional<ole::Ole1Object> object = ole::ReadOle1Object(ole1Data);
  if (!object || HasData()) return;
  if (object->kind == ole::Ole1Object::Kind::kLinked) {
    link = std::move(ole1Data);
    hasPicture = object->picture.has_value();
    return;
  }
  storage = ole::Ole1ToStorage(*object);
  if (!storage) return;
  // This precedes the search below, so that the search sees the storage with the cached picture.
  if (const auto ofWord = ole::FindWordObjectPicture(*storage)) ole::CacheObjectPicture(*ofWord, &*storage);
  hasPicture = ole::FindObjectPicture(*storage).has_value();
}

void EmbeddedObject::SetPicture(const Picture& metafile) {
  const std::optional<ole::ObjectPicture> picture =
      ole::MakeObjectPicture(ole::ObjectPicture::Kind::kMetafile, metafile.bytes,
                             HimetricLength(metafile.width, metafile.frame.width),
                             HimetricLength(metafile.height, metafile.frame.height));
  // NeedsPicture is true only if there is a storage, which the next line dereferences.
  if (!picture || !NeedsPicture()) return;
  ole::CacheObjectPicture(*picture, &*storage);
  hasPicture = true;
}

std::optional<Item> EmbeddedObjectImporter::DefinePicture(const Picture& picture) {
  Item item{.code = TF_BRIXA_OBJECT,
            .text = flt::MakeNameFromContent("_", picture.bytes),
            .placement = std::make_unique<Placement>()};
  item.placement->frame = picture.frame;
  // Even for a known picture, the item carries the frame of this copy.
  if (sentNames_.contains(item.text)) return item;
  FLTOBJECTDEF block{.type = picture.type,
                     .handler = picture.handler,
                     .width = static_cast<uint32_t>(picture.width),
                     .height = static_cast<uint32_t>(picture.height)};
  const int32_t answer = out_.Send(TF_OK_BRIXA_OBJECT, item.text.c_str(), &block);
  // A receiver that takes the picture without data gets no file. Its name isn't recorded, so the
  // next copy is asked about again.
  if (answer == TFERR_TAKEN_WITHOUT_DATA ||
      (answer == 0 && SendObjectFile(TF_DEFINE_BRIXA_OBJECT, picture.bytes, block, item)))
    return item;
  return std::nullopt;
}

void EmbeddedObjectImporter::QueryReceiver(EmbeddedObject& object) {
  object.block.version = kOle2Version;
  object.result = out_.Send(TF_OK_OLE_OBJECT, kNameStart, &object.block);
}

std::optional<Item> EmbeddedObjectImporter::DefineEmbeddedObject(EmbeddedObject& object) {
  Item item{.code = TF_OLE_OBJECT, .text = kNameStart, .placement = std::make_unique<Placement>()};
  FLTOBJECTDEF& block = object.block;
  block.width = item.placement->frame.width = object.width;
  block.height = item.placement->frame.height = object.height;
  if (object.result == TFERR_TAKEN_WITHOUT_DATA) return item;
  if (object.result != 0 || !object.HasData()) return std::nullopt;

  if (!object.isEmbedded) block.flags |= FLTOBJECT_LINKED;
  // The query announced version 2, but the bytes of a link are still in OLE 1 format.
  if (!object.storage) block.version = kOle1Version;
  const std::optional<std::string> bytes =
      object.storage ? ole::WriteCompoundFile(*object.storage) : object.link;
  if (!bytes) return std::nullopt;
  item.text = flt::MakeNameFromContent(kNameStart, *bytes);
  return SendObjectFile(TF_DEFINE_OLE_OBJECT, *bytes, block, item) ? std::optional(std::move(item))
                                                                   : std::nullopt;
}

// Writes the object to a file, and sends its definition. Does nothing if the object has already been sent.
// Returns false if the receiver rejects the definition.
bool EmbeddedObjectImporter::SendObjectFile(TFCODE code, std::string_view bytes, FLTOBJECTDEF& block,
                                            Item& item) {
  if (sentNames_.contains(item.text)) return true;
  // The placement owns this path and deletes the file in its destructor, so the file exists as
  // long as the item's placement. A path that the receiver has chosen isn't stored there, and that
  // file is kept.
  if (flt::ToStringView(block.file).empty())
    block.file = (item.placement->temporaryFile = MakeFilePath()).c_str();
  flt::OutputFile file(out_);
  flt::Check(file.Open(block.file));
  file.Write(bytes);
  // The file must be complete before the receiver is told about it.
  flt::Check(file.Close());
  if (out_.Send(code, item.text.c_str(), &block) != 0) return false;
  sentNames_.insert(item.text);
  return true;
}

std::string EmbeddedObjectImporter::MakeFilePath() {
  if (const int error = folder_.Create())
    flt::Fail(out_.FailWithReason(TFERR_FILE, out_.FileErrorText(error)));
  return folder_.GetPath() + "/object" + std::to_string(++fileCount_);
}

}  // namespace rtf::reading
