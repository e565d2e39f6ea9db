// Reads and writes Windows and OS/2 bitmaps. In a "packed" bitmap, the header, color masks, color table and
// pixel data are stored one after another, without gaps. Infobases, metafiles and embedded objects contain
// packed bitmaps. A bitmap file begins with 14 additional bytes.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// Images with more pixels are rejected before any memory is allocated for them.
constexpr int64_t kMaxPixels = 100'000'000;

// An uncompressed image. The rows are stored from top to bottom. Each pixel is 0xAARRGGBB, and its colors are
// not premultiplied by the opacity.
struct Raster {
  int32_t width = 0;
  int32_t height = 0;
  std::vector<uint32_t> pixels;

  bool operator==(const Raster&) const = default;
};

Raster MakeTransparentRaster(int32_t width, int32_t height);

// The header of a packed bitmap, and the positions of the parts that follow it.
struct BitmapHeader {
  int32_t width = 0;
  int32_t height = 0;  // never negative
  bool topDown = false;
  uint16_t depth = 0;
  uint32_t compression = 0;
  uint32_t colors = 0;     // number of colors in the color table
  size_t tableOffset = 0;  // start of the color table, after the header and the masks
  size_t bitsOffset = 0;   // start of the pixel data, after the color table
};

constexpr size_t kBitmapFileHeaderSize = 14;
constexpr size_t kMaxBitmapHeaderSize = 140;  // `ReadBitmapHeader` never needs more bytes than this

// Returns std::nullopt if the header is truncated or invalid, or if the image is too large.
std::optional<BitmapHeader> ReadBitmapHeader(std::string_view packedBitmap);

// Decodes bitmaps with 1, 2, 4, 8, 16, 24 or 32 bits per pixel, with or without run-length encoding and color
// masks. The fourth byte of a 32-bit pixel is its opacity only if the header contains a mask for the opacity.
// Pixels that are missing in the data, or that follow damaged data, become transparent. Returns std::nullopt
// if `ReadBitmapHeader` rejects the header.
std::optional<Raster> DecodeBitmap(std::string_view packedBitmap);
// Decodes a bitmap whose pixel data is stored separately from its header and color table.
std::optional<Raster> DecodeBitmap(std::string_view headerAndTable, std::string_view bits);

// Creates a packed bitmap with 24 bits per pixel. Transparent areas become white.
std::string EncodeBitmap(const Raster& raster);

// Returns the packed bitmap that a bitmap file contains. Removes any gap before the pixel data, pads an
// incomplete color table with zeros, and ignores a pixel data offset that points into the header or past the
// end of the file. Returns std::nullopt if this is not a bitmap file.
std::optional<std::string> ExtractPackedBitmap(std::string_view bitmapFile);
// Creates a bitmap file from a packed bitmap. Returns std::nullopt if `ReadBitmapHeader` rejects the header.
std::optional<std::string> MakeBitmapFile(std::string_view packedBitmap);

// Describes the pixels of a device-dependent bitmap, which has no color table. The rows are stored from top
// to bottom. If `stride` is 0, each row is padded to an even number of bytes.
struct DeviceBitmap {
  int32_t width = 0, height = 0;
  int32_t depth = 1;
  int32_t stride = 0;
};
// Creates a bitmap file from the pixels of a device-dependent bitmap. 4-bit pixels use the 16 standard
// colors, and 8-bit pixels are shades of gray. Returns std::nullopt if the description is invalid or `bits`
// is too short for it.
std::optional<std::string> MakeBitmapFile(const DeviceBitmap& bitmap, std::string_view bits);

// Returns the opaque color that results from drawing this pixel on a white background.
uint32_t BlendOnWhite(uint32_t pixel);

}  // namespace platform
