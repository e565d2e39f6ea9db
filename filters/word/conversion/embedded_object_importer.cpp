/*
 * Reads pictures and embedded objects from the document and hands them to the writer. A header
 * supplies the size and borders, the data is decoded or packed into a file, and `DefineAndPlace`
 * then defines the content if necessary and places it. Two records prevent repeated definitions:
 * `sentPictures_` recognizes a picture by the address of its data before it is decoded, and
 * `definedNames_` recognizes equal content by its generated name. An embedded object falls back to
 * a plain picture if it can't be sent as an object.
 */
#include "filters/word/conversion/embedded_object_importer.h"

#include <algorithm>
#include <filesystem>

#include "filters/kit/file_and_path_utilities.h"
#include "filters/kit/style_and_object_name_generator.h"
#include "platform/ole/object_picture.h"
#include "platform/path.h"
#include "platform/paths_from_other_systems.h"

namespace word {
namespace {

constexpr int32_t kFullScale = 1000;

// The scale is in thousandths: a length of 1440 at scale 500 gives 720. The product is formed in
// 64 bits because it can exceed 32 bits, and a negative result becomes 0.
int32_t Scaled(int32_t length, int32_t scale) {
  return static_cast<int32_t>(std::clamp<int64_t>(int64_t{length} * scale / kFullScale, 0, INT32_MAX));
}

// One inch is 1440 twips, and 1440 * 1764 / 1000 gives 2540 hundredths of a millimeter.
int32_t TwipsToHimetric(int32_t twips) {
  return Scaled(twips, 1764);
}

uint64_t GetTotalSize(const ole::StorageTree& tree) {
  uint64_t size = tree.bytes.size();
  for (const ole::StorageTree& child : tree.children) size += GetTotalSize(child);
  return size;
}

// Returns the name of the file if the picture is only a link to a file, otherwise an empty string. The data
// of a link, which always has the kind `kTiff`, consists of the file name, sometimes preceded by its length.
std::string NameOfLinked(const StoredPicture& picture) {
  if (picture.kind != StoredPicture::kTiff) return {};
  std::string name = DecodeName(picture.data, false);
  // The length byte doesn't count itself: for a name of 5 characters the string has 6, and the
  // first byte is 5.
  if (!name.empty() && static_cast<uint8_t>(name[0]) == name.size() - 1) name.erase(0, 1);
  // Requires a dot and no control characters, to tell a name from image data. Where `char` is
  // signed, bytes from 0x80 are negative; the test for `c >= 0` keeps them from counting as
  // control characters.
  const bool isName =
      name.find('.') != name.npos && std::ranges::none_of(name, [](char c) { return c >= 0 && c < ' '; });
  return isName ? name : "";
}

}  // namespace

// Each call advances the reader, so the order top, left, bottom, right is that of the file and
// must stay.
void EmbeddedObjectImporter::ReadBorders(LittleEndianReader& in, tagTAVXPICTURE* placement) const {
  placement->topBorder = ConvertBorder(document_.ReadBorder(in));
  placement->leftBorder = ConvertBorder(document_.ReadBorder(in));
  placement->bottomBorder = ConvertBorder(document_.ReadBorder(in), true);
  placement->rightBorder = ConvertBorder(document_.ReadBorder(in), true);
}

std::optional<EmbeddedObjectImporter::Header> EmbeddedObjectImporter::ReadPictureHeader(
    uint32_t pictureOffset) const {
  const std::string* stream = document_.GetPictureStream();
  if (!stream) return std::nullopt;
  const std::string_view rest = SliceAvailable(*stream, pictureOffset);
  LittleEndianReader sizes(rest);
  const size_t size = sizes.ReadU32(), headerSize = sizes.ReadU16();
  // Rejects sizes that exceed the stream or leave no data after the header. Accepted data
  // therefore has at least one byte, and a size of 0 is rejected too.
  if (size > rest.size() || headerSize >= size) {
    out_.Log(out_.GetMessageIds().unreadableObject);
    return std::nullopt;
  }

  // The reader ends with the header, so a short header can't take its fields from the picture
  // data. The skips below lead to the offsets listed in the header file; for example, 10 bytes
  // after the scales at 32 and 34, the borders begin at 46.
  LittleEndianReader in(rest.substr(0, headerSize));
  Header header{
      .picture = {.kind = in.Skip(6).ReadI16(), .data = rest.substr(headerSize, size - headerSize)}};
  const int32_t extentX = in.ReadI16(), extentY = in.ReadI16();
  platform::DeviceBitmap& device = header.picture.device;
  device.width = in.Skip(4).ReadI16();
  device.height = in.ReadI16();
  device.stride = in.ReadU16();
  device.depth = in.Skip(1).ReadU8();
  header.goalWidth = in.Skip(4).ReadI16();
  header.goalHeight = in.ReadI16();
  // Each call reads the next scale from `in`, so the width must be computed before the height. If
  // goal or scale is 0, the extent is converted from hundredths of a millimeter to twips instead:
  // 2540 gives 1439.
  const auto lengthOf = [&](int32_t goal, int32_t extent) {
    const int32_t scaled = Scaled(goal, in.ReadU16());
    return scaled ? scaled : std::max(extent, 0) * 1000 / 1765;
  };
  header.placement.width = lengthOf(header.goalWidth, extentX);
  header.placement.height = lengthOf(header.goalHeight, extentY);
  ReadBorders(in.Skip(10), &header.placement);
  return header;
}

EmbeddedObjectImporter::Header EmbeddedObjectImporter::ReadObjectHeader(std::string_view stream) const {
  // The first 32 bits hold the size of the header, which limits the reader. They are read by a
  // separate reader, so the offsets still count from the start of the stream.
  LittleEndianReader in(stream.substr(0, LittleEndianReader(stream).ReadU32()));
  Header header{.goalWidth = in.Skip(20).ReadI32(), .goalHeight = in.ReadI32()};
  const int32_t scaleX = in.Skip(16).ReadI32(), scaleY = in.ReadI32();
  // A stored scale of 0 is treated as full size, so a goal of 1440 stays 1440.
  header.placement.width = Scaled(header.goalWidth, scaleX ? scaleX : kFullScale);
  header.placement.height = Scaled(header.goalHeight, scaleY ? scaleY : kFullScale);
  ReadBorders(in.Skip(16), &header.placement);
  return header;
}

std::optional<ole::StorageTree> EmbeddedObjectImporter::LoadObject(uint32_t objectNumber) const {
  ole::CStorage pool, object;
  // The conditions run from left to right, so each storage is opened only after its parent. Object
  // 12 is looked up as "_12".
  if (document_.objectLimit.IsExceeded() || !document_.storage.IsOpen() ||
      pool.Construct("ObjectPool", &document_.storage) != ole::kOk ||
      object.Construct("_" + std::to_string(objectNumber), &pool) != ole::kOk)
    return std::nullopt;
  std::optional<ole::StorageTree> tree = object.Load();
  // The streams of all nested storages count toward the document's limit. If `Count` refuses the
  // size, the object is treated like one that can't be loaded.
  return tree && document_.objectLimit.Count(GetTotalSize(*tree)) ? std::move(tree) : std::nullopt;
}

std::optional<EmbeddedObjectImporter::Picture> EmbeddedObjectImporter::ReadPicture(
    const StoredPicture& stored) const {
  // The address of the data identifies the picture, so `stored` must refer to the document's own
  // bytes and not to a temporary copy.
  const char* const source = stored.data.data();
  if (sentPictures_.contains(source)) return Picture{.source = source};
  std::optional<PictureFile> file = document_.ReadPicture(stored);
  return file ? std::optional(Picture{source, std::move(*file)}) : std::nullopt;
}

std::u16string EmbeddedObjectImporter::PlacePicture(uint32_t pictureOffset) {
  const std::optional<Header> header = ReadPictureHeader(pictureOffset);
  if (!header) return {};
  const StoredPicture& stored = header->picture;
  // A picture that was sent before has already passed these checks, so it isn't counted again and
  // can go straight to `SendPicture`.
  if (!sentPictures_.contains(stored.data.data())) {
    if (!document_.objectLimit.Count(stored.data.size())) {
      out_.Log(out_.GetMessageIds().unreadableObject);
      return {};
    }
    // This test comes before decoding, because the data of a link is a file name and not an image.
    if (const std::string name = NameOfLinked(stored); !name.empty()) {
      PlaceLinkedPicture(name, header->placement);
      return {};
    }
    std::u16string lettering = document_.GetWordArtText(stored);
    if (!lettering.empty()) return lettering;
  }
  if (const std::optional<Picture> picture = ReadPicture(stored)) SendPicture(*picture, header->placement);
  return {};
}

void EmbeddedObjectImporter::PlaceAnchoredPicture(const Picture& picture, int32_t width, int32_t height) {
  auto placement = flt::NewRecord<tagTAVXPICTURE>();
  placement.width = width;
  placement.height = height;
  SendPicture(picture, placement);
}

// Draws on two sources: the object in the pool and the picture of its character. The character's
// picture is read only if the object lacks either a picture or a header of its own.
void EmbeddedObjectImporter::PlaceEmbeddedObject(uint32_t objectNumber, std::optional<uint32_t> pictureOffset,
                                                 bool asObject) {
  std::optional<ole::StorageTree> object = LoadObject(objectNumber);
  const std::string* ownHeader = object ? object->FindStream("\3PIC") : nullptr;
  std::optional<ole::ObjectPicture> shown = object ? ole::FindWordObjectPicture(*object) : std::nullopt;
  // A failure of one source isn't worth a message while the other may still serve. If nothing can
  // be placed, one message follows at the end.
  out_.SetSuppressesMessages(true);
  const std::optional<Header> character =
      pictureOffset && !(shown && ownHeader) ? ReadPictureHeader(*pictureOffset) : std::nullopt;
  // `ownHeader` points into `object`, so it is read here, before `CacheObjectPicture` is given the
  // tree to change. Without any header, the goal sizes are 0.
  const Header header = ownHeader ? ReadObjectHeader(*ownHeader) : character.value_or(Header());

  std::optional<PictureFile> picture;
  if (shown) {
    picture = ParseMetafile(shown->bytes);
  } else if (character && document_.objectLimit.Count(character->picture.data.size())) {
    picture = document_.ReadPicture(character->picture);
    // A metafile from the character can also serve as the picture inside the object, which lets
    // the object be sent as such.
    if (picture && picture->handler == std::string_view("Metafile")) {
      shown = ole::MakeObjectPicture(ole::ObjectPicture::Kind::kMetafile, picture->bytes,
                                     TwipsToHimetric(header.goalWidth), TwipsToHimetric(header.goalHeight));
    }
  }

  out_.SetSuppressesMessages(false);

  if (object && asObject) {
    if (shown) ole::CacheObjectPicture(*shown, &*object);
    // An object without a picture isn't sent. In that case, or if the writer rejects it, control
    // goes on to the plain picture.
    if (ole::FindObjectPicture(*object) && SendObject(*object, header)) return;
  }
  if (picture)
    SendPicture({nullptr, std::move(*picture)}, header.placement);
  else
    out_.Log(out_.GetMessageIds().unreadableObject);
}

bool EmbeddedObjectImporter::SendObject(const ole::StorageTree& object, const Header& header) {
  constexpr char kShownAsIcon = 0x40;
  constexpr uint16_t kOle2 = 0x200;
  const std::optional<std::string> file = ole::WriteCompoundFile(object);
  const std::string* information = object.FindStream("\3ObjInfo");
  // The size fields are unsigned, so negative goals are raised to 0 first; -1 would otherwise
  // become 4294967295.
  const FLTOBJECTDEF block{
      .flags = information && information->starts_with(kShownAsIcon) ? FLTOBJECT_ICONIC : 0u,
      .width = static_cast<uint32_t>(std::max(header.goalWidth, 0)),
      .height = static_cast<uint32_t>(std::max(header.goalHeight, 0)),
      .version = kOle2};
  return file && DefineAndPlace(kObjectCodes, block, &*file, header.placement);
}

void EmbeddedObjectImporter::SendPicture(const Picture& picture, const tagTAVXPICTURE& placement) {
  const auto& [source, file] = picture;
  // Must come before any use of `file`, which is empty for a picture that was already sent.
  if (const auto sent = sentPictures_.find(source); sent != sentPictures_.end()) {
    return Place(kPictureCodes, sent->second, placement);
  }
  const std::optional<std::string> name = DefineAndPlace(
      kPictureCodes, {.type = file.extension, .handler = file.handler}, &file.bytes, placement);
  // A picture without a source isn't recorded, because all of them would share the null key.
  // `definedNames_` still recognizes its content.
  if (name && source) sentPictures_.emplace(source, *name);
}

bool EmbeddedObjectImporter::PlaceLinkedPicture(const std::string& name, const tagTAVXPICTURE& placement) {
  const std::string path = platform::FindForeignPath(platform::GetDir(out_.GetPath()), name);
  // With an error code as argument, `is_regular_file` returns false instead of throwing if the
  // file can't be examined.
  std::error_code unknown;
  if (path.empty() || !std::filesystem::is_regular_file(path, unknown)) {
    out_.Log(out_.GetMessageIds().pictureNotFound, {name});
    return false;
  }
  if (!out_.MayIncludeFile(path)) return false;
  // Drops the dot, so ".tif" becomes "tif".
  const std::string extension(SliceAvailable(platform::FindPathComponents(path).extension, 1));
  const bool isTaken =
      DefineAndPlace(kPictureCodes, {.file = path.c_str(), .type = extension.c_str(), .handler = "Picture"},
                     nullptr, placement)
          .has_value();
  if (isTaken) out_.AddIncludedFile(path);
  return isTaken;
}

std::optional<std::string> EmbeddedObjectImporter::DefineAndPlace(const Codes& codes,
                                                                  const FLTOBJECTDEF& block,
                                                                  const std::string* bytes,
                                                                  const tagTAVXPICTURE& placement) {
  // The name depends on the content, so equal data from different places is defined once. For a
  // linked file, only the start of the file is used.
  const std::string name = flt::MakeNameFromContent(
      codes.namePrefix, bytes ? *bytes : flt::ReadFileStart(block.file).value_or(""));
  if (!definedNames_.contains(name)) {
    if (!Define(codes, name, block, bytes)) return std::nullopt;
    // Recorded only after success, so rejected content is offered again at its next occurrence.
    definedNames_.insert(name);
  }
  Place(codes, name, placement);
  return name;
}

void EmbeddedObjectImporter::Place(const Codes& codes, const std::string& name,
                                   const tagTAVXPICTURE& placement) {
  out_.Send(codes.place, name.c_str(), &placement);
  ++placedCount_;
}

bool EmbeddedObjectImporter::Define(const Codes& codes, const std::string& name, FLTOBJECTDEF block,
                                    const std::string* bytes) {
  // The query gets a pointer to `block`, through which the writer can change the file name. The
  // original is kept so that a linked file can be restored afterwards.
  const char* const ownFile = block.file;
  const int32_t answer = out_.Send(codes.query, name.c_str(), &block);
  // Any answer but 0 ends here. One of them means that the writer has taken the object and needs
  // no data, which counts as success.
  if (answer != 0) return answer == TFERR_TAKEN_WITHOUT_DATA;
  std::string temporary;
  if (!bytes) {
    block.file = ownFile;
  } else if (flt::ToStringView(block.file).empty()) {
    if (const int error = folder_.Create()) {
      const flt::Messages& messages = out_.GetMessages();
      const std::string reason = platform::GetTempPath() + ": " + messages.FileErrorText(error);
      out_.Fail(messages.FailWithReason(TFERR_FILE, reason), out_.GetMessageIds().noTemporaryFile);
    }
    // Objects of one type share a file name, such as "object.wmf", so the writer must have
    // finished with the file when the define message returns.
    temporary = folder_.GetPath() + "/object." + (block.type ? block.type : "ole");
    block.file = temporary.c_str();
  }
  if (bytes) {
    flt::OutputFile file(out_.GetMessages());
    flt::Check(file.Open(block.file));
    file.Write(*bytes);
    // The file is closed before the define message, so that the writer finds all the data in it.
    flt::Check(file.Close());
  }
  return out_.Send(codes.define, name.c_str(), &block) == 0;
}

}  // namespace word
