/*
 * Describes the BMP type by two functions: one parses just the header for the size, the other
 * extracts the packed bitmap and decodes its pixels.
 */
#include "handlers/graphics/rasters.h"

#include "platform/cursor.h"

namespace handlers::graphics {
namespace {

std::optional<ZSIZE> MeasureBitmap(std::string_view head) {
  const auto header =
      platform::ReadBitmapHeader(platform::Cursor(head).Skip(platform::kBitmapFileHeaderSize).Rest());
  return header ? std::optional(ZSIZE{header->width, header->height}) : std::nullopt;
}

std::optional<platform::Raster> ReadBitmap(std::string_view file) {
  const auto packed = platform::BitmapFromFile(file);
  return packed ? platform::DecodeBitmap(*packed) : std::nullopt;
}

}  // namespace

// The extern declaration in the header gives this constant external linkage; constexpr alone would
// keep it local to this file.
constexpr RasterFormat kBmp{"BMP", MeasureBitmap, ReadBitmap};

bool IsSensible(ZSIZE size) {
  return size.width > 0 && size.height > 0 && int64_t{size.width} * size.height <= platform::kMostPixels;
}

std::optional<platform::Raster> EmptyRaster(std::optional<ZSIZE> size) {
  // A failed measurement can be passed in directly and stays nullopt.
  if (!size) return std::nullopt;
  return platform::EmptyRaster(size->width, size->height);
}

}  // namespace handlers::graphics
