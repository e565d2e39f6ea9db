// Truevision Targa. The first column is the size in bytes:
//
//    1   length of the comment, which comes before the color map
//    1   1 if there is a color map
//    1   type of pixels: 1 index into the color map, 2 color, 3 gray; plus 8 if they are run-length encoded
//    5   color map: u16 index of its first color, u16 number of colors, u8 bits per color
//    4   position on the screen
//    4   u16 width, height
//    1   bits per pixel
//    1   bits 0 to 3: number of opacity bits in a pixel; bit 4: the rows run from right to left;
//        bit 5: the top row comes first
//        comment, color map, pixels; a color is stored as blue, green, red, opacity
#include "handlers/graphics/raster_formats.h"
#include "platform/little_endian_reader.h"

namespace handlers::graphics {
namespace {

constexpr uint32_t kOpaque = 0xFF000000;
enum Kind : uint8_t { kMapped = 1, kColored, kGrey, kCoded = 8 };

struct Header {
  uint8_t noteSize;
  uint8_t kind;
  bool hasMap, isCoded, hasOpacity, fromRight, fromTop;
  uint16_t mapFirst, mapCount;
  uint8_t mapDepth, depth;
  ZSIZE size;
};

bool IsColorDepth(uint8_t depth) {
  return depth == 15 || depth == 16 || depth == 24 || depth == 32;
}

std::optional<Header> ReadHeader(platform::LittleEndianReader& in) {
  Header header{.noteSize = in.ReadU8()};
  header.hasMap = in.ReadU8() == 1;
  const uint8_t kind = in.ReadU8();
  header.kind = kind & ~kCoded;
  header.isCoded = kind & kCoded;
  header.mapFirst = in.ReadU16();
  header.mapCount = in.ReadU16();
  header.mapDepth = in.ReadU8();
  header.size.width = in.Skip(4).ReadU16();
  header.size.height = in.ReadU16();
  header.depth = in.ReadU8();
  const uint8_t flags = in.ReadU8();
  header.hasOpacity = (flags & 0xF) == 8 && header.depth == 32;
  header.fromRight = flags & 0x10;
  header.fromTop = flags & 0x20;
  const bool isKnown = header.kind == kMapped ? header.hasMap && header.depth == 8
                                              : (header.kind == kColored && IsColorDepth(header.depth)) ||
                                                    (header.kind == kGrey && header.depth == 8);
  if (in.HasReadPastEnd() || !isKnown || (header.hasMap && !IsColorDepth(header.mapDepth)) ||
      !IsValidSize(header.size))
    return std::nullopt;
  return header;
}

uint32_t ReadColor(platform::LittleEndianReader& in, uint8_t depth) {
  if (depth <= 16) {
    const uint32_t bits = in.ReadU16();
    const auto part = [&](int shift) { return ((bits >> shift & 31) * 255 + 15) / 31; };
    return kOpaque | part(10) << 16 | part(5) << 8 | part(0);
  }
  const uint32_t color = in.ReadU16() | uint32_t{in.ReadU8()} << 16;
  return color | (depth == 32 ? uint32_t{in.ReadU8()} << 24 : kOpaque);
}

std::optional<ZSIZE> Measure(std::string_view head) {
  platform::LittleEndianReader in(head);
  const auto header = ReadHeader(in);
  return header ? std::optional(header->size) : std::nullopt;
}

std::optional<platform::Raster> Read(std::string_view file) {
  platform::LittleEndianReader in(file);
  const auto header = ReadHeader(in);
  auto raster = MakeEmptyRaster(Measure(file));
  if (!raster) return std::nullopt;
  in.Skip(header->noteSize);
  std::vector<uint32_t> map(header->mapFirst);
  for (size_t i = 0; header->hasMap && i < header->mapCount; ++i)
    map.push_back(kOpaque | ReadColor(in, header->mapDepth));

  const auto readPixel = [&]() -> uint32_t {
    if (header->kind == kColored) return ReadColor(in, header->depth) | (header->hasOpacity ? 0 : kOpaque);
    const uint8_t value = in.ReadU8();
    if (header->kind == kGrey) return kOpaque | value * 0x010101u;
    return value < map.size() ? map[value] : kOpaque;
  };
  uint32_t pixel = 0;
  int count = 0;
  bool repeats = false;
  const size_t width = raster->width, all = raster->pixels.size();
  for (size_t i = 0; i < all; ++i, --count) {
    if (count == 0) {
      const uint8_t packet = header->isCoded ? in.ReadU8() : 0;
      count = (packet & 0x7F) + 1;
      repeats = packet & 0x80;
      pixel = readPixel();
    } else if (!repeats) {
      pixel = readPixel();
    }
    if (in.HasReadPastEnd()) break;
    const size_t x = header->fromRight ? width - 1 - i % width : i % width;
    const size_t y = header->fromTop ? i / width : raster->height - 1 - i / width;
    raster->pixels[y * width + x] = pixel;
  }
  // Some programs announce opacity values, but set all of them to 0. Such pictures are opaque.
  if (std::ranges::all_of(raster->pixels, [](uint32_t color) { return color >> 24 == 0; }))
    for (uint32_t& color : raster->pixels) color |= kOpaque;
  return raster;
}

}  // namespace

constexpr RasterFormat kTarga{"TGA", Measure, Read};

}  // namespace handlers::graphics
