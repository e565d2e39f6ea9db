// The headers of metafiles:
//
//   placeable header  u32 0x9AC6CDD7, u16 0, i16 left, top, right, bottom, u16 units per inch, u32 0,
//                     u16 checksum (the exclusive or of the ten 16-bit words before it)
//   WMF header        u16 1 or 2, u16 9, u16 version, u32 size in 16-bit words, u16 number of objects,
//                     u32 size of the longest record, u16 0
//   EMF header        u32 1, u32 size, 4 x i32 bounds, 4 x i32 frame in hundredths of a millimeter,
//                     " EMF", ...
#include "platform/metafile_header.h"

#include <algorithm>

#include "platform/bitmap.h"
#include "platform/little_endian_reader.h"

namespace platform {
namespace {

constexpr uint32_t kKey = 0x9AC6CDD7;
constexpr int64_t kTwipsPerInch = 1440;
constexpr int64_t kFrameUnitsPerInch = 2540;

// Swapped edges still give a positive distance, because only the absolute difference counts.
// Adding half a unit before the division rounds to the nearest twip: 0 to 100 at 96 units per inch
// gives (144000 + 48) / 96 = 1500. The 64-bit types hold the full span of two 32-bit coordinates.
// `unitsPerInch` must not be zero.
int64_t ToTwips(int64_t from, int64_t to, int64_t unitsPerInch) {
  return (std::abs(to - from) * kTwipsPerInch + unitsPerInch / 2) / unitsPerInch;
}

constexpr size_t kHeaderSize = 18;
constexpr size_t kSizeOffset = 6;

// Returns the metafile records that set the origin and the extent of the drawing's coordinate system.
std::string MakeWindowRecords(int left, int top, int width, int height) {
  // A record's size counts everything in it: two words for the size itself, one for the kind and
  // two parameters. Parameters are stored in reverse order, so top comes before left and height
  // before width.
  constexpr int kWords = 5, kSetOrigin = 0x020B, kSetExtent = 0x020C;
  std::string records;
  AppendLittleEndian<uint16_t>(&records,
                               {kWords, 0, kSetOrigin, top, left, kWords, 0, kSetExtent, height, width});
  return records;
}

// Call this after the last change to the length. The size covers the WMF header and its records
// but not a placeable header, so `metafile` must not contain one yet.
void SetSizeWord(std::string* metafile) {
  std::string words;
  AppendLittleEndian<uint32_t>(&words, {std::ssize(*metafile) / 2});
  metafile->replace(kSizeOffset, words.size(), words);
}

}  // namespace

std::optional<PlaceableHeader> ReadPlaceableHeader(std::string_view bytes) {
  LittleEndianReader in(bytes);
  // The length is checked first, so none of the reads below can run past the end.
  if (bytes.size() < kPlaceableHeaderSize || in.ReadU32() != kKey) return std::nullopt;
  in.Skip(2);
  // The braces guarantee evaluation from left to right, so the reads follow the order of the
  // fields in the file. A call with parentheses would not guarantee this.
  return PlaceableHeader{in.ReadI16(), in.ReadI16(), in.ReadI16(), in.ReadI16(), in.ReadU16()};
}

std::string WritePlaceableHeader(const PlaceableHeader& header) {
  std::string bytes;
  AppendLittleEndian<uint32_t>(&bytes, {kKey});
  AppendLittleEndian<uint16_t>(
      &bytes, {0, header.left, header.top, header.right, header.bottom, header.unitsPerInch, 0, 0});
  uint16_t sum = 0;
  // At this point `bytes` holds exactly the ten words that the checksum covers: two of the key and
  // eight from the list above.
  for (LittleEndianReader in(bytes); !in.GetRemainingBytes().empty();) sum ^= in.ReadU16();
  AppendLittleEndian<uint16_t>(&bytes, {sum});
  return bytes;
}

std::string_view SkipPlaceableHeader(std::string_view bytes) {
  return ReadPlaceableHeader(bytes) ? bytes.substr(kPlaceableHeaderSize) : bytes;
}

bool IsWindowsMetafile(std::string_view bytes) {
  LittleEndianReader in(SkipPlaceableHeader(bytes));
  const uint16_t type = in.ReadU16();
  // Two bytes of type plus 16 skipped bytes make up the complete 18-byte header. An EMF begins
  // with a 32-bit 1, whose lower half looks like WMF type 1, so it has to be excluded explicitly.
  return (type == 1 || type == 2) && !in.Skip(16).HasReadPastEnd() && !IsEnhancedMetafile(bytes);
}

bool IsEnhancedMetafile(std::string_view bytes) {
  LittleEndianReader in(SkipPlaceableHeader(bytes));
  // The signature is at offset 40, after the type, the size and two rectangles of 16 bytes: 4 +
  // 36.
  return in.ReadU32() == 1 && in.Skip(36).ReadBytes(4) == " EMF";
}

std::optional<TwipSize> GetMetafileSize(std::string_view bytes) {
  if (IsEnhancedMetafile(bytes)) {
    LittleEndianReader in(SkipPlaceableHeader(bytes));
    // Skips the type, the size and the bounds. The frame that follows is present, because the
    // signature behind it has already been found.
    in.Skip(24);
    const int64_t left = in.ReadI32(), top = in.ReadI32(), right = in.ReadI32(), bottom = in.ReadI32();
    return TwipSize{ToTwips(left, right, kFrameUnitsPerInch), ToTwips(top, bottom, kFrameUnitsPerInch)};
  }
  const auto box = ReadPlaceableHeader(bytes);
  // Zero units per inch would make `ToTwips` divide by zero.
  if (!box || box->unitsPerInch == 0) return std::nullopt;
  return TwipSize{ToTwips(box->left, box->right, box->unitsPerInch),
                  ToTwips(box->top, box->bottom, box->unitsPerInch)};
}

PlaceableHeader MakePlaceableHeader(TwipSize size, uint16_t unitsPerInch) {
  // The lower limit of 1 prevents a division by zero for an empty size.
  const int64_t longer = std::max({size.width, size.height, int64_t{1}});
  // Chooses the finest resolution at which the longer side still fits into 16 signed bits. With
  // 1440 requested units and a side of 65534 twips, 32767 * 1440 / 65534 gives 720 units per inch,
  // and the side becomes 32767 units.
  const int64_t units =
      std::max<int64_t>(std::min<int64_t>(INT16_MAX * kTwipsPerInch / longer, unitsPerInch), 1);
  const auto scaled = [&](int64_t twips) {
    // An empty side becomes one unit, so that the box keeps an area. The upper limit matters for
    // sizes that don't fit even at one unit per inch.
    return static_cast<int16_t>(
        std::clamp<int64_t>((twips * units + kTwipsPerInch / 2) / kTwipsPerInch, 1, INT16_MAX));
  };
  return {0, 0, scaled(size.width), scaled(size.height), static_cast<uint16_t>(units)};
}

std::optional<PlaceableHeader> EstimatePlaceableHeader(std::string_view bytes) {
  enum : uint16_t {
    kSetMapMode = 0x0103,
    kSetWindowExtent = 0x020C,
    kLineTo = 0x0213,
    kMoveTo = 0x0214,
    kCreateFont = 0x02FB,
    kPolygon = 0x0324,
    kPolyline = 0x0325,
    kEllipse = 0x0418,
    kRectangle = 0x041B,
    kText = 0x0521,
    kPlacedText = 0x0A32
  };
  constexpr uint16_t kPixelsPerInch = 96;
  if (!IsWindowsMetafile(bytes) || ReadPlaceableHeader(bytes)) return std::nullopt;
  int right = 0, bottom = 0, lineHeight = 16;
  // The box begins at (0, 0), so only its right and bottom edges grow, and points at negative
  // coordinates have no effect. A pixel at x = 9 needs a width of 10.
  const auto extendTo = [&](int x, int y) {
    right = std::max(right, x + 1);
    bottom = std::max(bottom, y + 1);
  };
  for (LittleEndianReader in(bytes.substr(kHeaderSize)); !in.GetRemainingBytes().empty();) {
    const uint64_t words = in.ReadU32();
    const uint16_t kind = in.ReadU16();
    // The size and the kind take up three words, so a record of this length has no parameters, as
    // is the case for the last record. Smaller values would make the subtraction below wrap
    // around.
    if (words <= 3) break;
    // The record gets its own reader. This moves `in` to the next record, however many parameters
    // are read, and keeps a wrong count from reaching into the following records.
    LittleEndianReader data(in.ReadBytes(2 * (words - 3)));
    if (kind == kSetWindowExtent || (kind == kSetMapMode && data.ReadU16() != 1)) return std::nullopt;
    if (kind == kCreateFont) lineHeight = std::max(std::abs(data.ReadI16()), 1);
    if (kind == kLineTo || kind == kMoveTo || kind == kEllipse || kind == kRectangle) {
      // y is stored before x, so it has to be read first. For ellipses and rectangles, this first
      // pair is the bottom right corner.
      const int y = data.ReadI16();
      extendTo(data.ReadI16(), y);
    } else if (kind == kPolygon || kind == kPolyline) {
      // Unlike parameters, points are stored with x first. The loop also ends when the record is
      // shorter than its count of points claims.
      for (int points = data.ReadI16(); points > 0 && !data.HasReadPastEnd(); --points) {
        const int x = data.ReadI16();
        extendTo(x, data.ReadI16());
      }
    } else if (kind == kText || kind == kPlacedText) {
      int length = 0, y = 0;
      if (kind == kText) {
        length = data.ReadU16();
        // The text is padded to complete words, so five characters take up six bytes. The position
        // follows it.
        y = data.Skip((length + 1) & ~1).ReadI16();
      } else {
        y = data.ReadI16();
      }
      const int x = data.ReadI16();
      // Here the length comes after the position, so it can only be read now.
      if (kind == kPlacedText) length = data.ReadU16();
      // Assumes that a character is half as wide as the line is high: ten characters at height 16
      // add 80 pixels.
      extendTo(x + length * lineHeight / 2, y + lineHeight);
    }
  }
  if (!right || !bottom) return std::nullopt;
  return PlaceableHeader{0, 0, static_cast<int16_t>(std::min<int>(right, INT16_MAX)),
                         static_cast<int16_t>(std::min<int>(bottom, INT16_MAX)), kPixelsPerInch};
}

std::string ResizeMetafile(std::string_view bytes, TwipSize size) {
  std::string metafile(SkipPlaceableHeader(bytes));
  // An EMF may also have a placeable header, but it consists of other records, so only its header
  // is replaced.
  if (const auto box = ReadPlaceableHeader(bytes); box && IsWindowsMetafile(bytes)) {
    // The records go directly after the WMF header, so that the old box is the coordinate system
    // before anything is drawn. Differences keep their sign, so a mirrored box stays mirrored.
    metafile.insert(kHeaderSize,
                    MakeWindowRecords(box->left, box->top, box->right - box->left, box->bottom - box->top));
    SetSizeWord(&metafile);
  }
  return WritePlaceableHeader(MakePlaceableHeader(size)) + metafile;
}

std::optional<std::string> MakeBitmapMetafile(std::string_view packedBitmap, TwipSize size) {
  constexpr int kVersion = 0x0300, kStretchBits = 0x0F43, kCopy = 0x00CC0020, kPixelsPerInch = 96;
  const auto header = ReadBitmapHeader(packedBitmap);
  if (!header || std::max(header->width, header->height) > INT16_MAX) return std::nullopt;
  const int width = header->width, height = header->height;
  // 14 words precede the bitmap in its record: three for size and kind, two for the raster
  // operation and nine for the other parameters. An odd bitmap is rounded up, so 41 bytes give 14
  // + 21 = 35 words, which matches the zero byte appended below.
  const int64_t words = 14 + (std::ssize(packedBitmap) + 1) / 2;

  std::string metafile;
  // The two zeros after the version reserve the size, which `SetSizeWord` fills in at the end. The
  // bitmap record is longer than all others, so its size is also that of the longest record.
  AppendLittleEndian<uint16_t>(&metafile, {1, kHeaderSize / 2, kVersion, 0, 0, 0, words, words >> 16, 0});
  metafile += MakeWindowRecords(0, 0, width, height);
  AppendLittleEndian<uint16_t>(&metafile, {words, words >> 16, kStretchBits, kCopy, kCopy >> 16, 0, height,
                                           width, 0, 0, height, width, 0, 0});
  metafile.append(packedBitmap).append(packedBitmap.size() % 2, '\0');
  AppendLittleEndian<uint16_t>(&metafile, {3, 0, 0});  // the last record
  SetSizeWord(&metafile);
  return WritePlaceableHeader(MakePlaceableHeader(size, kPixelsPerInch)) + metafile;
}

}  // namespace platform
