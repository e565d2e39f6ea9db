// The pictures of the drawing layer. Behind the picture's header lie records, each with a head of 8 bytes
// (version and instance, type, length):
//
//   shape | entry of the picture store: 36 bytes, a name, and as a record of its own the picture:
//           one or two identifiers of 16 bytes | a tag, or a metafile's header of 34 bytes | the data
#include <zlib.h>

#include "filters/word/word97/document.h"

namespace word::modern {
namespace {

struct Record {
  uint16_t instance, type;
  uint32_t length;
};

Record TakeHead(Cursor& in) {
  return {static_cast<uint16_t>(in.U16() >> 4), in.U16(), in.U32()};
}

// No more than `size` bytes; none when the data is damaged or ends too early.
std::optional<std::string> Inflate(std::string_view data, size_t size) {
  constexpr size_t kLargest = 256 << 20, kBestRatio = 1032;
  if (size > kLargest) return std::nullopt;
  std::string bytes(std::min(size, data.size() * kBestRatio), '\0');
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

std::optional<std::string> TakeMetafile(Cursor& in) {
  constexpr uint8_t kNotCompressed = 0xFE;
  const uint32_t size = in.U32(), storedSize = in.Skip(24).U32();
  const uint8_t compression = in.U8();
  const std::string_view data = in.Skip(1).Take(storedSize);
  if (in.Overrun()) return std::nullopt;
  return compression == kNotCompressed ? std::string(data) : Inflate(data, size);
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
  uint16_t kind = 0;  // 0 when there is no picture
  std::string_view data;
};

Stored FindPicture(std::string_view records) {
  constexpr uint16_t kShape = 0xF004, kStoreEntry = 0xF007, kFirstPicture = 0xF018, kLastPicture = 0xF117;
  Cursor in(records);
  const Record shape = TakeHead(in), entry = TakeHead(in.Skip(shape.length));
  const size_t nameSize = in.Skip(33).U8();
  const Record picture = TakeHead(in.Skip(2 + nameSize));
  if (shape.type != kShape || entry.type != kStoreEntry || picture.type < kFirstPicture ||
      picture.type > kLastPicture)
    return {};
  const size_t identifiers = picture.instance & 1 ? 2 : 1;
  return {static_cast<uint16_t>(picture.instance & ~1),
          SliceOrLess(in.Take(picture.length), 16 * identifiers)};
}

// False when the kind is not known.
bool Unpack(const Stored& stored, std::optional<PictureFile>* picture) {
  Cursor in(stored.data);
  const std::string_view bitmap = SliceOrLess(stored.data, 1);
  switch (stored.kind) {
    case kWmf:
    case kEmf:
      if (auto bytes = TakeMetafile(in)) *picture = AsMetafile(std::move(*bytes));
      return true;
    case kPict:
      if (auto bytes = TakeMetafile(in)) *picture = {std::move(*bytes), "pct", "Picture"};
      return true;
    case kJpeg:
    case kCmykJpeg:
    case kPng:
      if (!bitmap.empty()) *picture = {std::string(bitmap), stored.kind == kPng ? "png" : "jpg", "Picture"};
      return true;
    case kDib:
      *picture = AsBitmap(bitmap);
      return true;
    default:
      return false;
  }
}

}  // namespace

std::optional<PictureFile> Document97::ReadPicture(int16_t kind, std::string_view data) const {
  constexpr int16_t kLastMappingMode = 8, kTiff = 98, kBitmap = 99, kDrawingLayer = 100;
  if ((kind >= 1 && kind <= kLastMappingMode) || kind == kTiff || kind == kBitmap)
    return Document::ReadPicture(kind, data);
  std::optional<PictureFile> picture;
  if (kind != kDrawingLayer || !Unpack(FindPicture(data), &picture)) {
    out.Log(5407);
  } else if (!picture) {
    out.Log(out.GetTexts().unreadableObject);
  }
  return picture;
}

}  // namespace word::modern
