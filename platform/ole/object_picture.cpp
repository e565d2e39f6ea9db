// The format of the streams "\2OlePres000", "\2OlePres001" and so on. All fields have 32 bits.
//
//   -1, format (3 WMF, 8 bitmap, 14 EMF); or 0 for none; or the length of a format's name, and the name
//   length of the target device's description, including this field, and the description
//   aspect (1 content, 4 icon)   -1   flags   0   width   height   length   picture
//
// The stream "\3META" begins with fields of 16 bits: mapping mode, width, height and 0. They are followed by
// a WMF.
#include "platform/ole/object_picture.h"

#include <algorithm>

#include "platform/bitmap.h"
#include "platform/metafile_header.h"
#include "platform/ole/binary_serialization.h"

namespace ole {
namespace {

using Kind = ObjectPicture::Kind;

// Any stream with this prefix is searched for a picture, but a new one is stored only under the
// first name.
constexpr std::string_view kStreamPrefix = "\2OlePres";
constexpr char kFirstStream[] = "\2OlePres000", kWordStream[] = "\3META";
constexpr uint32_t kWindowsFormat = 0xFFFFFFFF, kMacintoshFormat = 0xFFFFFFFE;
constexpr uint32_t kWmfFormat = 3, kBitmapFormat = 8, kEmfFormat = 14;
// The length of the device description counts its own field, so 4 means that there is no
// description.
constexpr uint32_t kNoDevice = 4, kContentAspect = 1, kAllPages = 0xFFFFFFFF, kPrimeFirst = 2;

// Takes 64 bits so that the lowest 32-bit value can be negated: -2147483648 becomes 2147483648 and
// is then capped at 2147483647.
int32_t Magnitude(int64_t length) {
  return static_cast<int32_t>(std::min<int64_t>(std::abs(length), INT32_MAX));
}

std::optional<ObjectPicture> ReadStream(std::string_view bytes) {
  return ReadIfIntact([&]() -> std::optional<ObjectPicture> {
    common::ByteReader reader = MakeReader(bytes);
    const uint32_t marker = reader.ReadU32();
    // A 0 or the length of a format's name ends the search in this stream, as only numbered
    // formats are understood.
    if (marker != kWindowsFormat && marker != kMacintoshFormat) return std::nullopt;
    const uint32_t format = reader.ReadU32();
    if (format != kWmfFormat && format != kBitmapFormat && format != kEmfFormat) return std::nullopt;
    // A length of 20 skips 16 more bytes. The maximum keeps a length below 4 from wrapping around
    // to a huge skip.
    reader.Skip(std::max(reader.ReadU32(), kNoDevice) - kNoDevice);
    // Passes over aspect, -1, flags and 0. The aspect isn't looked at, so an icon counts as a
    // picture too.
    reader.Skip(16);
    const auto width = static_cast<int32_t>(reader.ReadU32()),
               height = static_cast<int32_t>(reader.ReadU32());
    // WMF and EMF share one kind; MakeObjectPicture looks at the bytes themselves, not at which of
    // the two numbers the stream gave.
    return MakeObjectPicture(format == kBitmapFormat ? Kind::kBitmap : Kind::kMetafile,
                             ReadSizedBytes(reader), width, height);
  });
}

}  // namespace

std::optional<ObjectPicture> MakeObjectPicture(Kind kind, std::string_view bytes, int32_t width,
                                               int32_t height) {
  ObjectPicture picture{kind, Magnitude(width), Magnitude(height)};
  if (kind == Kind::kBitmap) {
    if (!platform::ReadBitmapHeader(bytes)) return std::nullopt;
    picture.bytes = bytes;
    return picture;
  }
  if (!platform::IsWindowsMetafile(bytes) && !platform::IsEnhancedMetafile(bytes)) return std::nullopt;
  // If either side is 0, both are replaced by the metafile's own size, converted from twips to
  // hundredths of a millimeter: 720 becomes 1270. Without a size of its own, the metafile keeps
  // the values given.
  if (const auto own = platform::GetMetafileSize(bytes); own && (width == 0 || height == 0)) {
    picture.width = Magnitude(own->width * 2540 / 1440);
    picture.height = Magnitude(own->height * 2540 / 1440);
  }
  // The placeable header is dropped last, because it states the size of a WMF and is needed above.
  picture.bytes = platform::SkipPlaceableHeader(bytes);
  return picture;
}

// Meant for metafiles only, as the kind isn't checked. An EMF is returned as it is, while a WMF
// gets a new placeable header made from the picture's size.
std::string MakeMetafileFile(const ObjectPicture& picture) {
  if (platform::IsEnhancedMetafile(picture.bytes)) return picture.bytes;
  const platform::TwipSize size = {HimetricToTwips(picture.width), HimetricToTwips(picture.height)};
  return platform::WritePlaceableHeader(platform::MakePlaceableHeader(size)) + picture.bytes;
}

std::optional<ObjectPicture> FindObjectPicture(const StorageTree& object) {
  const std::u16string prefix = ToStoredName(kStreamPrefix);
  for (const StorageTree& child : object.children) {
    // A name shorter than the prefix is compared whole and so doesn't match.
    if (CompareNames(std::u16string_view(child.name).substr(0, prefix.size()), prefix) != 0) continue;
    // A stream that is damaged or has another format is passed over, and the next one may still
    // provide the picture.
    if (std::optional<ObjectPicture> picture = ReadStream(child.bytes)) return picture;
  }
  return std::nullopt;
}

void CacheObjectPicture(const ObjectPicture& picture, StorageTree* object) {
  if (FindObjectPicture(*object)) return;
  const uint32_t format = picture.kind == Kind::kBitmap                 ? kBitmapFormat
                          : platform::IsEnhancedMetafile(picture.bytes) ? kEmfFormat
                                                                        : kWmfFormat;
  common::ByteWriter writer;
  // The order has to match what ReadStream expects: after the device length come the four fields
  // it skips, then width and height. With the length that WriteSizedBytes adds, 40 bytes precede
  // the picture.
  for (const uint32_t word : {kWindowsFormat, format, kNoDevice, kContentAspect, kAllPages, kPrimeFirst, 0u,
                              static_cast<uint32_t>(picture.width), static_cast<uint32_t>(picture.height)}) {
    writer.WriteU32(word);
  }
  WriteSizedBytes(writer, picture.bytes);
  object->SetStream(kFirstStream, ToString(writer));
}

std::optional<ObjectPicture> FindWordObjectPicture(const StorageTree& object) {
  const std::string* stream = object.FindStream(kWordStream);
  if (!stream) return std::nullopt;
  return ReadIfIntact([&] {
    common::ByteReader reader = MakeReader(*stream);
    reader.Skip(2);
    // The fields are signed: 0xFF38 is -200, which MakeObjectPicture turns into 200. If one of
    // them is 0, it uses the metafile's own size.
    const auto width = static_cast<int16_t>(reader.ReadU16()),
               height = static_cast<int16_t>(reader.ReadU16());
    reader.Skip(2);
    return MakeObjectPicture(Kind::kMetafile, ReadBytes(reader, reader.Remaining()), width, height);
  });
}

}  // namespace ole
