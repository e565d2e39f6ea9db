// The pictures of the drawing layer. If a picture is inline with the text, its shape and its entry in the
// picture store follow the picture's header. If it is anchored, both are in the tables of the document.
//
//   entry     36 bytes: size at 20, offset of the picture in the main stream at 28, length of a name at 33 |
//             the name | the picture, unless it is in the main stream
//   picture   one or two identifiers of 16 bytes | a tag, or the 34-byte header of a metafile | the data
#include <zlib.h>

#include "filters/word/word.enu.h"
#include "filters/word/word97/parsed_document.h"

namespace word::modern {
namespace {

constexpr int16_t kDrawingLayer = 100;  // kind of a stored picture that belongs to the drawing layer

// Decompresses at most `size` bytes. Returns std::nullopt if the data is damaged or incomplete, or if the
// limit is exceeded.
std::optional<std::string> Inflate(std::string_view data, size_t size, flt::ImportSizeLimit& limit) {
  constexpr size_t kLargest = 256 << 20, kBestRatio = 1032;
  const size_t maxSize = std::min(size, data.size() * kBestRatio);
  if (size > kLargest || !limit.Count(maxSize)) return std::nullopt;
  std::string bytes(maxSize, '\0');
  z_stream stream{};
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
  stream.avail_in = static_cast<uInt>(data.size());
  stream.next_out = reinterpret_cast<Bytef*>(bytes.data());
  stream.avail_out = static_cast<uInt>(bytes.size());
  if (inflateInit(&stream) != Z_OK) return std::nullopt;
  const int result = inflate(&stream, Z_FINISH);
  inflateEnd(&stream);
  if (result != Z_STREAM_END && (result != Z_BUF_ERROR || stream.avail_out)) return std::nullopt;
  bytes.resize(stream.total_out);
  return bytes;
}

std::optional<std::string> TakeMetafile(LittleEndianReader& in, flt::ImportSizeLimit& limit) {
  constexpr uint8_t kNotCompressed = 0xFE;
  const uint32_t size = in.ReadU32(), storedSize = in.Skip(24).ReadU32();
  const uint8_t compression = in.ReadU8();
  const std::string_view data = in.Skip(1).ReadBytes(storedSize);
  if (in.HasReadPastEnd()) return std::nullopt;
  return compression == kNotCompressed ? std::string(data) : Inflate(data, size, limit);
}

enum Kind : uint16_t {
  kWmf = 0x216,
  kEmf = 0x3D4,
  kPict = 0x542,
  kJpeg = 0x46A,
  kCmykJpeg = 0x6E2,
  kPng = 0x6E0,
  kDib = 0x7A8
};

struct Stored {
  uint16_t kind = 0;  // 0 if there is no picture
  std::string_view data;
};

Stored FindPicture(std::string_view entry, std::string_view stream) {
  constexpr uint16_t kFirstPicture = 0xF018, kLastPicture = 0xF117;
  LittleEndianReader in(entry);
  const uint32_t size = in.Skip(20).ReadU32(), place = in.Skip(4).ReadU32();
  const size_t nameSize = in.Skip(1).ReadU8();
  in.Skip(2 + nameSize);
  if (in.GetRemainingBytes().empty()) in = LittleEndianReader(SliceAvailable(stream, place, size));
  const ShapeRecord picture = ReadShapeRecord(in);
  if (picture.type < kFirstPicture || picture.type > kLastPicture) return {};
  const size_t identifiers = picture.instance & 1 ? 2 : 1;
  return {static_cast<uint16_t>(picture.instance & ~1), SliceAvailable(picture.data, 16 * identifiers)};
}

// Unpacks a stored picture. Returns false if its kind isn't supported. If the picture is damaged or exceeds
// the limit, returns true but doesn't set `picture`.
bool Unpack(const Stored& stored, flt::ImportSizeLimit& limit, std::optional<PictureFile>* picture) {
  if (!limit.Count(stored.data.size())) return true;
  LittleEndianReader in(stored.data);
  const std::string_view bitmap = SliceAvailable(stored.data, 1);
  switch (stored.kind) {
    case kWmf:
    case kEmf:
      if (auto bytes = TakeMetafile(in, limit)) *picture = ParseMetafile(std::move(*bytes));
      return true;
    case kPict:
      if (auto bytes = TakeMetafile(in, limit)) *picture = {std::move(*bytes), "pct", "Picture"};
      return true;
    case kJpeg:
    case kCmykJpeg:
    case kPng:
      if (!bitmap.empty()) *picture = {std::string(bitmap), stored.kind == kPng ? "png" : "jpg", "Picture"};
      return true;
    case kDib:
      *picture = ParseBitmap(bitmap);
      return true;
    default:
      return false;
  }
}

// Returns a picture for a horizontal line. It is a single pixel, which is stretched to the size that the line
// has in the text.
std::optional<PictureFile> DrawLine(uint32_t color) {
  constexpr int kHeaderSize = 40, kBitsPerPixel = 24;
  std::string bitmap;
  platform::AppendLittleEndian<uint32_t>(&bitmap,
                                         {kHeaderSize, 1, 1, 1 | kBitsPerPixel << 16, 0, 0, 0, 0, 0, 0});
  for (const int shift : {16, 8, 0, 24}) bitmap += static_cast<char>(color >> shift);
  return ParseBitmap(bitmap);
}

}  // namespace

void ParsedDocument97::ReadDrawings() {
  LittleEndianReader in(GetAvailableTable(kDrawings));
  for (LittleEndianReader common(ReadShapeRecord(in).data); !common.GetRemainingBytes().empty();) {
    const ShapeRecord part = ReadShapeRecord(common);
    if (part.type != ShapeRecord::kPictureStore) continue;
    for (LittleEndianReader store(part.data); !store.GetRemainingBytes().empty();)
      pictureStore_.push_back(ReadShapeRecord(store).data);
  }
  // There is one drawing for the main text, and another one for the headers. In each drawing, the outermost
  // group contains all shapes.
  while (!in.GetRemainingBytes().empty()) {
    for (LittleEndianReader parts(ReadShapeRecord(in.Skip(1)).data); !parts.GetRemainingBytes().empty();) {
      const ShapeRecord part = ReadShapeRecord(parts);
      if (part.type != ShapeRecord::kGroup) continue;
      for (LittleEndianReader members(part.data); !members.GetRemainingBytes().empty();) {
        const std::string_view rest = members.GetRemainingBytes();
        ReadShapeRecord(members);
        std::vector<Shape> shapes =
            ReadShapes(rest.substr(0, rest.size() - members.GetRemainingBytes().size()));
        if (!shapes.empty()) drawings_.emplace(shapes[0].identifier, std::move(shapes));
      }
    }
  }
}

std::optional<StoredPicture> ParsedDocument97::GetShapePicture(const Shape& shape) const {
  if (shape.picture == 0 || shape.picture > pictureStore_.size()) return std::nullopt;
  return StoredPicture{.kind = StoredPicture::kStoreEntry, .data = pictureStore_[shape.picture - 1]};
}

std::optional<PictureFile> ParsedDocument97::ReadStoredPicture(std::string_view pictureEntry) const {
  std::optional<PictureFile> picture;
  if (!Unpack(FindPicture(pictureEntry, main_), objectLimit, &picture)) {
    out.Log(msg::kUnsupportedPicture);
  } else if (!picture) {
    out.Log(out.GetMessageIds().unreadableObject);
  }
  return picture;
}

std::optional<PictureFile> ParsedDocument97::ReadPicture(const StoredPicture& stored) const {
  constexpr int16_t kLastMappingMode = 8, kLink = 94, kLinkedFile = 102;
  const auto& [kind, device, data] = stored;
  if (kind == StoredPicture::kStoreEntry) return ReadStoredPicture(data);
  if ((kind >= 1 && kind <= kLastMappingMode) || kind == StoredPicture::kTiff ||
      kind == StoredPicture::kBitmap)
    return Document::ReadPicture(stored);
  // This is only a link to a picture file. If the file is missing, a message was already logged when the
  // field with the link was processed.
  if (kind == kLink) return std::nullopt;
  LittleEndianReader in(data);
  if (kind == kLinkedFile) in.Skip(in.ReadU8());  // skips the name of the file
  const ShapeRecord shape = ReadShapeRecord(in);
  if ((kind == kDrawingLayer || kind == kLinkedFile) && shape.type == ShapeRecord::kShape) {
    const ShapeRecord entry = ReadShapeRecord(in);
    if (entry.type == ShapeRecord::kStoreEntry) return ReadStoredPicture(entry.data);
    if (kind == kLinkedFile) return std::nullopt;
    const std::vector<Shape> shapes = ReadShapes(data);
    if (!shapes.empty() && shapes[0].isLine) return DrawLine(shapes[0].fillColor);
    if (!shapes.empty() && shapes[0].isPlaceholder) return std::nullopt;
  }
  out.Log(msg::kUnsupportedPicture);
  return std::nullopt;
}

std::u16string ParsedDocument97::GetWordArtText(const StoredPicture& stored) const {
  const std::vector<Shape> shapes =
      stored.kind == kDrawingLayer ? ReadShapes(stored.data) : std::vector<Shape>();
  return shapes.empty() ? std::u16string() : shapes[0].lettering;
}

}  // namespace word::modern
