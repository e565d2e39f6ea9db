// Truevision Targa:
//
//    1   the length of a note that stands before the colour map
//    1   1: there is a colour map
//    1   what a pixel is: 1 a place in that map, 2 a colour, 3 a grey; 8 more when they are run-length coded
//    5   the map's first place u16, its colours u16, and the bits of each
//    4   place
//    4   u16 width, height
//    1   bits of a pixel
//    1   bits 0 to 3: how many of them are opacity; 0x10 right to left, 0x20 top row first
//        note, colour map, pixels; colours are blue, green, red, opacity
#include "handlers/graphics/rasters.h"
#include "platform/cursor.h"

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

std::optional<Header> ReadHeader(platform::Cursor& in) {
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
  if (in.HasOverrun() || !isKnown || (header.hasMap && !IsColorDepth(header.mapDepth)) ||
      !IsValidSize(header.size))
    return std::nullopt;
  return header;
}

uint32_t ReadColor(platform::Cursor& in, uint8_t depth) {
  if (depth <= 16) {
    const uint32_t bits = in.ReadU16();
    const auto part = [&](int shift) { return ((bits >> shift & 31) * 255 + 15) / 31; };
    return kOpaque | part(10) << 16 | part(5) << 8 | part(0);
  }
  const uint32_t color = in.ReadU16() | uint32_t{in.ReadU8()} << 16;
  return color | (depth == 32 ? uint32_t{in.ReadU8()} << 24 : kOpaque);
}

std::optional<ZSIZE> Measure(std::string_view head) {
  platform::Cursor in(head);
  const auto header = ReadHeader(in);
  return header ? std::optional(header->size) : std::nullopt;
}

std::optional<platform::Raster> Read(std::string_view file) {
  platform::Cursor in(file);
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
    if (in.HasOverrun()) break;
    const size_t x = header->fromRight ? width - 1 - i % width : i % width;
    const size_t y = header->fromTop ? i / width : raster->height - 1 - i / width;
    raster->pixels[y * width + x] = pixel;
  }
  // Some writers promise an opacity and then leave it out.
  if (std::ranges::all_of(raster->pixels, [](uint32_t color) { return color >> 24 == 0; }))
    for (uint32_t& color : raster->pixels) color |= kOpaque;
  return raster;
}

}  // namespace

constexpr RasterFormat kTarga{"TGA", Measure, Read};

}  // namespace handlers::graphics
