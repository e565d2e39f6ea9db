/*
 * Measures and decodes BMP files through the platform's bitmap functions, and gives the Targa
 * reader its size check and blank raster.
 */
#include "handlers/graphics/raster_formats.h"

#include "platform/little_endian_reader.h"

namespace handlers::graphics {
namespace {

std::optional<ZSIZE> MeasureBitmap(std::string_view head) {
  const auto header = platform::ReadBitmapHeader(
      platform::LittleEndianReader(head).Skip(platform::kBitmapFileHeaderSize).GetRemainingBytes());
  return header ? std::optional(ZSIZE{header->width, header->height}) : std::nullopt;
}

std::optional<platform::Raster> ReadBitmap(std::string_view file) {
  const auto packed = platform::ExtractPackedBitmap(file);
  return packed ? platform::DecodeBitmap(*packed) : std::nullopt;
}

}  // namespace

constexpr RasterFormat kBmp{"BMP", MeasureBitmap, ReadBitmap};

bool IsValidSize(ZSIZE size) {
  // Both sides must be positive, or -2 x -3 would pass as 6 pixels. The product is 64 bits wide
  // because 65,536 x 65,536 doesn't fit in 32.
  return size.width > 0 && size.height > 0 && int64_t{size.width} * size.height <= platform::kMaxPixels;
}

std::optional<platform::Raster> MakeEmptyRaster(std::optional<ZSIZE> size) {
  if (!size) return std::nullopt;
  return platform::MakeTransparentRaster(size->width, size->height);
}

}  // namespace handlers::graphics
