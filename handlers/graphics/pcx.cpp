// PC Paintbrush. The file starts with a header of 128 bytes, followed by the rows of pixels. The header
// contains the following fields, with their size in bytes:
//
//    1   always 10
//    1   version; in version 3, the 16 colors below are ignored, and the default colors are used
//    1   1 if the rows are run-length encoded
//    1   bits per pixel in each plane
//    8   u16 left, top, right, bottom; the right column and the bottom row are part of the picture
//    4   resolution
//   48   16 colors, each with red, green, blue
//    1   always 0
//    1   number of planes
//    2   bytes per row in each plane
//
// Each row contains the data of all planes, one after another. A palette of 256 colors is stored at the end
// of the file, after a byte with the value 12.
#include "handlers/graphics/raster_formats.h"
#include "platform/little_endian_reader.h"

namespace handlers::graphics {
namespace {

constexpr size_t kHeaderSize = 128, kPaletteOffset = 16;
constexpr uint8_t kWithoutPalette = 3, kLargePaletteMark = 12;
constexpr uint32_t kOpaque = 0xFF000000;
constexpr uint32_t kUsualColors[] = {0x000000, 0x0000AA, 0x00AA00, 0x00AAAA, 0xAA0000, 0xAA00AA,
                                     0xAA5500, 0xAAAAAA, 0x555555, 0x5555FF, 0x55FF55, 0x55FFFF,
                                     0xFF5555, 0xFF55FF, 0xFFFF55, 0xFFFFFF};

struct Header {
  uint8_t version, depth, planes;
  bool isCoded;
  ZSIZE size;
  size_t rowSize;  // bytes per row in each plane
};

std::optional<Header> ReadHeader(std::string_view file) {
  platform::LittleEndianReader in(file);
  Header header{.version = in.Skip(1).ReadU8(), .isCoded = in.ReadU8() == 1};
  header.depth = in.ReadU8();
  const int32_t left = in.ReadU16(), top = in.ReadU16();
  header.size.width = in.ReadU16() - left + 1;
  header.size.height = in.ReadU16() - top + 1;
  header.planes = in.Skip(4 + 48 + 1).ReadU8();
  header.rowSize = in.ReadU16();
  const int bits = header.depth * header.planes;
  const bool isKnown = header.depth == 8 ? header.planes == 1 || header.planes == 3 || header.planes == 4
                                         : std::has_single_bit(header.depth) && bits >= 1 && bits <= 4;
  if (in.HasReadPastEnd() || !isKnown || !IsValidSize(header.size) ||
      header.rowSize < (size_t{1} * header.size.width * header.depth + 7) / 8)
    return std::nullopt;
  return header;
}

std::vector<uint32_t> ReadPalette(const Header& header, std::string_view file) {
  std::vector<uint32_t> palette;
  const auto read = [&](std::string_view colors) {
    for (platform::LittleEndianReader in(colors); !in.GetRemainingBytes().empty();)
      palette.push_back(kOpaque | uint32_t{in.ReadU8()} << 16 | uint32_t{in.ReadU8()} << 8 | in.ReadU8());
  };
  constexpr size_t kLargeSize = 3 * 256;
  if (header.depth * header.planes == 1) return {kOpaque, kOpaque | 0xFFFFFF};
  if (header.depth == 8) {
    const std::string_view end = file.substr(file.size() - std::min(file.size(), kLargeSize + 1));
    if (end.size() > kLargeSize && end[0] == kLargePaletteMark) read(end.substr(1));
    for (uint32_t gray = 0; palette.size() < 256; ++gray) palette.push_back(kOpaque | gray * 0x010101);
  } else if (header.version == kWithoutPalette) {
    for (const uint32_t color : kUsualColors) palette.push_back(kOpaque | color);
  } else {
    read(file.substr(kPaletteOffset, 48));
  }
  return palette;
}

// Decodes the bytes of the rows. A run of repeated bytes can continue in the next row.
class Bytes {
 public:
  Bytes(std::string_view coded, bool isCoded) : in_(coded), isCoded_(isCoded) {}

  // Returns false if the data ends before the row is full.
  bool Fill(std::vector<uint8_t>& row) {
    constexpr uint8_t kRun = 0xC0;
    for (uint8_t& byte : row) {
      if (count_ == 0) {
        count_ = 1;
        value_ = in_.ReadU8();
        if (isCoded_ && value_ >= kRun) {
          count_ = value_ - kRun;
          value_ = in_.ReadU8();
        }
      }
      if (in_.HasReadPastEnd()) return false;
      byte = value_;
      count_ -= count_ > 0;
    }
    return true;
  }

 private:
  platform::LittleEndianReader in_;
  const bool isCoded_;
  int count_ = 0;
  uint8_t value_ = 0;
};

std::optional<ZSIZE> Measure(std::string_view head) {
  const auto header = ReadHeader(head);
  return header ? std::optional(header->size) : std::nullopt;
}

std::optional<platform::Raster> Read(std::string_view file) {
  const auto header = ReadHeader(file);
  auto raster = MakeEmptyRaster(Measure(file));
  if (!raster) return std::nullopt;
  const std::vector<uint32_t> palette = ReadPalette(*header, file);
  Bytes bytes(file.substr(std::min(file.size(), kHeaderSize)), header->isCoded);
  std::vector<uint8_t> row(header->rowSize * header->planes);
  for (uint32_t* out = raster->pixels.data(); out != raster->pixels.data() + raster->pixels.size();) {
    if (!bytes.Fill(row)) break;
    if (header->planes == 1 && header->depth == 8) {
      out = std::transform(row.begin(), row.begin() + raster->width, out,
                           [&](uint8_t i) { return palette[i]; });
      continue;
    }
    for (size_t x = 0; x < static_cast<size_t>(raster->width); ++x) {
      const size_t bit = x * header->depth;
      const auto part = [&](size_t plane) -> uint32_t {
        return row[plane * header->rowSize + bit / 8] >> (8 - header->depth - bit % 8) &
               ((1 << header->depth) - 1);
      };
      if (header->depth == 8 && header->planes > 1) {
        *out++ = kOpaque | part(0) << 16 | part(1) << 8 | part(2);
        continue;
      }
      uint32_t index = 0;
      for (size_t plane = 0; plane < header->planes; ++plane) index |= part(plane) << (plane * header->depth);
      *out++ = palette[index];
    }
  }
  return raster;
}

}  // namespace

constexpr RasterFormat kPcx{"PCX", Measure, Read};

}  // namespace handlers::graphics
