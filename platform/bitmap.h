// Windows and OS/2 bitmaps. A "packed" one is header, masks, colour table and bits without a gap, as
// infobases, metafiles and embedded objects hold it; a file has 14 more bytes in front.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// No picture may have more: it is refused before memory is taken.
constexpr int64_t kMaxPixels = 100'000'000;

// Rows from the top, each pixel 0xAARRGGBB with the colours not multiplied by the opacity.
struct Raster {
  int32_t width = 0;
  int32_t height = 0;
  std::vector<uint32_t> pixels;

  bool operator==(const Raster&) const = default;
};

// All of it transparent.
Raster MakeTransparentRaster(int32_t width, int32_t height);

// What the header of a packed bitmap says.
struct BitmapHeader {
  int32_t width = 0;
  int32_t height = 0;  // never negative
  bool topDown = false;
  uint16_t depth = 0;
  uint32_t compression = 0;
  uint32_t colors = 0;     // in the table
  size_t tableOffset = 0;  // behind header and masks
  size_t bitsOffset = 0;   // behind the table
};

constexpr size_t kBitmapFileHeaderSize = 14;
constexpr size_t kMaxBitmapHeaderSize = 140;  // `ReadBitmapHeader` looks at no more bytes than these

// None when the header is cut short or makes no sense, or the picture is too large.
std::optional<BitmapHeader> ReadBitmapHeader(std::string_view packed);

// 1, 2, 4, 8, 16, 24 and 32 bits, both run-length forms, masks. The fourth byte is transparency only where a
// mask says so. Pixels that the bits leave out, or that lie behind damage, are transparent. None when
// `ReadBitmapHeader` gives none.
std::optional<Raster> DecodeBitmap(std::string_view packed);
// The same, where the bits lie apart from header and table.
std::optional<Raster> DecodeBitmap(std::string_view headerAndTable, std::string_view bits);

// A packed bitmap of 24 bits, with white behind what is transparent.
std::string EncodeBitmap(const Raster& raster);

// The packed bitmap of a file: a gap before the bits is dropped, a short table is filled with zeros, and an
// offset that points into the header is ignored. None when it is no bitmap file.
std::optional<std::string> ExtractPackedBitmap(std::string_view file);
// None when `ReadBitmapHeader` gives none.
std::optional<std::string> MakeBitmapFile(std::string_view packed);

// How a device keeps its bitmap, without a palette: rows from the top, each filled up to an even number of
// bytes unless their length is given.
struct DeviceBitmap {
  int32_t width = 0, height = 0;
  int32_t depth = 1;
  int32_t stride = 0;
};
// 16 colours are the standard ones, 256 are taken as greys. None when the bits are no such bitmap.
std::optional<std::string> MakeBitmapFile(const DeviceBitmap& bitmap, std::string_view bits);

// The opaque colour that a pixel has on white.
uint32_t BlendOnWhite(uint32_t pixel);

}  // namespace platform
