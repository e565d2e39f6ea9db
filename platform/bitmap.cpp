// Bitmap formats. All numbers are little-endian.
//
//   file         "BM", u32 size, u32 0, u32 offset of the pixel data; then the packed bitmap
//   core header  u32 12, u16 width, u16 height, u16 planes, u16 bits per pixel;
//                colors are stored as blue, green, red
//   full header  u32 size (40 or more), i32 width, i32 height (negative: the top row is stored first),
//                u16 planes, u16 bits per pixel, u32 compression, u32 size of the pixel data,
//                2 x u32 resolution, u32 number of colors used, u32 number of important colors;
//                from byte 40 on, the masks for red, green, blue and opacity. They are part of the header,
//                or follow it if its size is 40. Colors are stored as blue, green, red, 0
//   pixel data   rows from bottom to top, each padded to a multiple of four bytes
#include "platform/bitmap.h"

#include <algorithm>
#include <array>

#include "platform/little_endian_reader.h"
#include "platform/process_memory_limits.h"

namespace platform {
namespace {

constexpr uint32_t kCoreSize = 12;
constexpr uint32_t kFullSize = 40;
constexpr uint32_t kMaxHeaderSize = 4096;
constexpr uint32_t kMaxColors = 1 << 16;
constexpr uint32_t kOpaque = 0xFF000000;
enum Compression : uint32_t { kUncompressed, kRuns8, kRuns4, kMasks, kMasksWithOpacity = 6 };

using Palette = std::array<uint32_t, 256>;

bool IsDepthSupported(uint32_t compression, uint16_t depth) {
  switch (compression) {
    case kUncompressed:
      return depth == 24 || (std::has_single_bit(depth) && depth <= 32);
    case kRuns8:
      return depth == 8;
    case kRuns4:
      return depth == 4;
    case kMasks:
    case kMasksWithOpacity:
      return depth == 16 || depth == 32;
  }
  return false;
}

size_t RowSize(int32_t width, uint16_t depth) {
  return (static_cast<size_t>(width) * depth + 31) / 32 * 4;
}

Palette ReadPalette(const BitmapHeader& header, std::string_view info) {
  Palette palette;
  palette.fill(kOpaque);
  LittleEndianReader in(info);
  in.Skip(header.tableOffset);
  for (size_t i = 0; i < std::min<size_t>(header.colors, palette.size()); ++i) {
    palette[i] |= in.ReadU16();
    palette[i] |= uint32_t{in.ReadU8()} << 16;
    if (header.tableOffset != kCoreSize) in.Skip(1);
  }
  return palette;
}

// Extracts one color component from a pixel. The mask selects the bits of the component.
class Channel {
 public:
  explicit Channel(uint32_t mask = 0) : shift_(mask ? std::countr_zero(mask) : 0), max_(mask >> shift_) {}
  uint32_t Extract(uint32_t pixel, uint32_t defaultValue = 0) const {
    const uint64_t value = pixel >> shift_ & max_;
    if (max_ == 255) return static_cast<uint32_t>(value);
    return max_ ? static_cast<uint32_t>((value * 255 + max_ / 2) / max_) : defaultValue;
  }

 private:
  int shift_;
  uint32_t max_;
};

using Channels = std::array<Channel, 4>;  // red, green, blue, opacity

Channels ReadChannels(const BitmapHeader& header, std::string_view info) {
  if (header.compression == kUncompressed)
    return header.depth == 16 ? Channels{Channel(0x7C00), Channel(0x3E0), Channel(0x1F), Channel()}
                              : Channels{Channel(0xFF0000), Channel(0xFF00), Channel(0xFF), Channel()};
  LittleEndianReader in(info.substr(0, header.tableOffset));
  in.Skip(kFullSize);
  return {Channel(in.ReadU32()), Channel(in.ReadU32()), Channel(in.ReadU32()), Channel(in.ReadU32())};
}

uint32_t* GetRow(Raster& raster, const BitmapHeader& header, int32_t storedRow) {
  const size_t row = header.topDown ? storedRow : header.height - 1 - storedRow;
  return raster.pixels.data() + row * header.width;
}

// Returns the color index of a pixel in a row with 8 or fewer bits per pixel. In each byte, the first pixel
// is stored in the highest bits.
uint8_t IndexAt(std::string_view bytes, size_t pixel, uint16_t depth) {
  const size_t bit = pixel * depth;
  return static_cast<uint8_t>(bytes[bit / 8]) >> (8 - depth - bit % 8) & ((1 << depth) - 1);
}

void DecodeRows(const BitmapHeader& header, std::string_view info, std::string_view bits, Raster& raster) {
  const Palette palette = ReadPalette(header, info);
  const auto [red, green, blue, opacity] = ReadChannels(header, info);
  const size_t step = header.depth / 8;
  for (int32_t y = 0; y < header.height && !bits.empty(); ++y) {
    const std::string_view row = bits.substr(0, RowSize(header.width, header.depth));
    bits.remove_prefix(row.size());
    uint32_t* out = GetRow(raster, header, y);
    const size_t count = std::min<size_t>(header.width, row.size() * 8 / header.depth);
    if (header.depth <= 8) {
      for (size_t x = 0; x < count; ++x) out[x] = palette[IndexAt(row, x, header.depth)];
      continue;
    }
    for (size_t x = 0; x < count; ++x) {
      uint32_t pixel = 0;
      for (size_t i = 0; i < step; ++i) pixel |= uint32_t{static_cast<uint8_t>(row[x * step + i])} << (8 * i);
      out[x] = opacity.Extract(pixel, 255) << 24 | red.Extract(pixel) << 16 | green.Extract(pixel) << 8 |
               blue.Extract(pixel);
    }
  }
}

// Decodes run-length encoded pixels. They are stored as pairs of bytes: a count, and the value to repeat. If
// the count is 0, the second byte is a command: 0 ends the row, 1 ends the image, and 2 moves the position by
// the next two bytes (first to the right, then to later rows). Any other value is the number of uncompressed
// pixels that follow, padded to an even number of bytes.
void DecodeRuns(const BitmapHeader& header, const Palette& palette, std::string_view bits, Raster& raster) {
  enum Escape { kEndOfRow, kEndOfPicture, kMove };
  const size_t perByte = 8 / header.depth;
  LittleEndianReader in(bits);
  int64_t x = 0;
  for (int32_t y = 0; y < header.height && in.GetRemainingBytes().size() >= 2;) {
    const auto put = [&](uint8_t index) {
      if (x < header.width) GetRow(raster, header, y)[x++] = palette[index];
    };
    const uint8_t count = in.ReadU8();
    const std::string_view value = in.ReadBytes(1);
    const auto escape = static_cast<uint8_t>(value[0]);
    if (count > 0) {
      for (size_t i = 0; i < count; ++i) put(IndexAt(value, i % perByte, header.depth));
    } else if (escape == kEndOfRow) {
      x = 0;
      ++y;
    } else if (escape == kEndOfPicture) {
      return;
    } else if (escape == kMove) {
      x += in.ReadU8();
      y += in.ReadU8();
    } else {
      const std::string_view plain = in.ReadBytes((escape * header.depth + 15) / 16 * 2);
      for (size_t i = 0; i < escape && !plain.empty(); ++i) put(IndexAt(plain, i, header.depth));
    }
  }
}

uint32_t DevicePixel(std::string_view row, size_t x, int32_t depth) {
  constexpr uint32_t kStandard[] = {0x000000, 0x800000, 0x008000, 0x808000, 0x000080, 0x800080,
                                    0x008080, 0x808080, 0xC0C0C0, 0xFF0000, 0x00FF00, 0xFFFF00,
                                    0x0000FF, 0xFF00FF, 0x00FFFF, 0xFFFFFF};
  const auto byte = [&](size_t further) -> uint32_t {
    return static_cast<uint8_t>(row[x * depth / 8 + further]);
  };
  switch (depth) {
    case 1:
      return byte(0) & 0x80 >> x % 8 ? 0xFFFFFF : 0;
    case 4:
      return kStandard[x % 2 ? byte(0) & 0xF : byte(0) >> 4];
    case 8:
      return byte(0) * 0x010101;
    default:
      return byte(0) | byte(1) << 8 | byte(2) << 16;
  }
}

}  // namespace

std::optional<BitmapHeader> ReadBitmapHeader(std::string_view packedBitmap) {
  LittleEndianReader in(packedBitmap);
  const uint32_t size = in.ReadU32();
  const bool core = size == kCoreSize;
  if (!core && (size < kFullSize || size > kMaxHeaderSize)) return std::nullopt;

  BitmapHeader header;
  const int64_t width = core ? in.ReadU16() : in.ReadI32();
  const int64_t height = core ? in.ReadU16() : in.ReadI32();
  header.depth = in.Skip(2).ReadU16();
  if (!core) {
    header.compression = in.ReadU32();
    header.colors = in.Skip(12).ReadU32();
    in.Skip(4);
  }
  if (in.HasReadPastEnd() || width <= 0 || height == 0 || width * std::abs(height) > kMaxPixels ||
      !IsDepthSupported(header.compression, header.depth) || header.colors > kMaxColors)
    return std::nullopt;

  header.width = static_cast<int32_t>(width);
  header.height = static_cast<int32_t>(std::abs(height));
  header.topDown = height < 0;
  if (header.colors == 0 && header.depth <= 8) header.colors = 1 << header.depth;
  const size_t masks = header.compression == kMasks ? 3 : header.compression == kMasksWithOpacity ? 4 : 0;
  header.tableOffset = size == kFullSize ? size + 4 * masks : size;
  header.bitsOffset = header.tableOffset + header.colors * (core ? 3 : 4);
  return header;
}

Raster MakeTransparentRaster(int32_t width, int32_t height) {
  Raster raster{width, height, {}};
  const size_t count = static_cast<size_t>(width) * height;
  raster.pixels.reserve(count);
  UseLargePages(raster.pixels.data(), count * sizeof(uint32_t));
  raster.pixels.resize(count);
  return raster;
}

std::optional<Raster> DecodeBitmap(std::string_view packedBitmap) {
  const auto header = ReadBitmapHeader(packedBitmap);
  if (!header) return std::nullopt;
  return DecodeBitmap(packedBitmap,
                      LittleEndianReader(packedBitmap).Skip(header->bitsOffset).GetRemainingBytes());
}

std::optional<Raster> DecodeBitmap(std::string_view headerAndTable, std::string_view bits) {
  const auto header = ReadBitmapHeader(headerAndTable);
  if (!header) return std::nullopt;
  Raster raster = MakeTransparentRaster(header->width, header->height);
  if (header->compression == kRuns8 || header->compression == kRuns4)
    DecodeRuns(*header, ReadPalette(*header, headerAndTable), bits, raster);
  else
    DecodeRows(*header, headerAndTable, bits, raster);
  return raster;
}

uint32_t BlendOnWhite(uint32_t pixel) {
  const uint32_t opacity = pixel >> 24;
  if (opacity == 255) return pixel;
  uint32_t result = kOpaque;
  for (const int shift : {0, 8, 16})
    result |= (((pixel >> shift & 255) * opacity + 127) / 255 + 255 - opacity) << shift;
  return result;
}

std::string EncodeBitmap(const Raster& raster) {
  constexpr uint16_t kDepth = 24;
  constexpr int kPixelsPerMeter = 3780;  // 96 pixels per inch
  const size_t rowSize = RowSize(raster.width, kDepth);
  const auto size = static_cast<int64_t>(rowSize * raster.height);
  std::string packed;
  AppendLittleEndian<uint32_t>(&packed, {kFullSize, raster.width, raster.height});
  AppendLittleEndian<uint16_t>(&packed, {1, kDepth});
  AppendLittleEndian<uint32_t>(&packed, {kUncompressed, size, kPixelsPerMeter, kPixelsPerMeter, 0, 0});
  packed.resize(kFullSize + size);
  const uint32_t* in = raster.pixels.data();
  for (size_t y = raster.height; y-- > 0;) {
    char* out = &packed[kFullSize + y * rowSize];
    for (int32_t x = 0; x < raster.width; ++x) {
      const uint32_t pixel = BlendOnWhite(*in++);
      for (const int shift : {0, 8, 16}) *out++ = static_cast<char>(pixel >> shift);
    }
  }
  return packed;
}

std::optional<std::string> ExtractPackedBitmap(std::string_view bitmapFile) {
  LittleEndianReader in(bitmapFile);
  if (in.ReadBytes(2) != "BM") return std::nullopt;
  const size_t storedOffset = in.Skip(8).ReadU32();
  const std::string_view rest = in.GetRemainingBytes();
  const auto header = ReadBitmapHeader(rest);
  if (!header || header->tableOffset > rest.size()) return std::nullopt;

  const bool isValidOffset =
      storedOffset >= kBitmapFileHeaderSize + header->tableOffset && storedOffset <= bitmapFile.size();
  const size_t bits =
      isValidOffset ? storedOffset - kBitmapFileHeaderSize : std::min(header->bitsOffset, rest.size());
  std::string packed(rest.substr(0, std::min(bits, header->bitsOffset)));
  packed.resize(header->bitsOffset);
  packed += rest.substr(bits);
  return packed;
}

std::optional<std::string> MakeBitmapFile(std::string_view packedBitmap) {
  const auto header = ReadBitmapHeader(packedBitmap);
  if (!header) return std::nullopt;
  std::string file = "BM";
  AppendLittleEndian<uint32_t>(&file, {static_cast<int64_t>(kBitmapFileHeaderSize + packedBitmap.size()), 0,
                                       static_cast<int64_t>(kBitmapFileHeaderSize + header->bitsOffset)});
  file += packedBitmap;
  return file;
}

std::optional<std::string> MakeBitmapFile(const DeviceBitmap& bitmap, std::string_view bits) {
  constexpr int32_t kDepths[] = {1, 4, 8, 24, 32};
  const auto [width, height, depth, given] = bitmap;
  if (std::ranges::find(kDepths, depth) == std::end(kDepths) || width <= 0 || height <= 0)
    return std::nullopt;
  const int64_t used = (int64_t{width} * depth + 7) / 8, stride = given ? given : used + used % 2;
  if (int64_t{width} * height > kMaxPixels || stride < used || stride * height > std::ssize(bits))
    return std::nullopt;
  Raster raster{width, height, {}};
  for (int64_t y = 0; y < height; ++y)
    for (int64_t x = 0; x < width; ++x)
      raster.pixels.push_back(kOpaque | DevicePixel(bits.substr(y * stride), x, depth));
  return MakeBitmapFile(EncodeBitmap(raster));
}

}  // namespace platform
