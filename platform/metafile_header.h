// Reads and writes the headers of Windows metafiles (WMF) and enhanced metafiles (EMF). The code that draws
// metafiles is in `platform/desk`.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// The bounding box that may precede a WMF file. In infobases, it may also precede an EMF file.
struct PlaceableHeader {
  int16_t left = 0;
  int16_t top = 0;
  int16_t right = 0;
  int16_t bottom = 0;
  uint16_t unitsPerInch = 0;
};

constexpr size_t kPlaceableHeaderSize = 22;
// `GetMetafileSize` needs at most this many bytes from the beginning of a file.
constexpr size_t kMaxMetafileHeaderSize = kPlaceableHeaderSize + 88;

// Returns std::nullopt if the data doesn't begin with a placeable header. Does not verify its checksum.
std::optional<PlaceableHeader> ReadPlaceableHeader(std::string_view bytes);
std::string WritePlaceableHeader(const PlaceableHeader& header);
// Returns the data after the placeable header, or all data if there is no such header.
std::string_view SkipPlaceableHeader(std::string_view bytes);

// Both functions accept metafiles with and without a placeable header.
bool IsWindowsMetafile(std::string_view bytes);
bool IsEnhancedMetafile(std::string_view bytes);

struct TwipSize {
  int64_t width = 0;
  int64_t height = 0;

  bool operator==(const TwipSize&) const = default;
};

// Returns the size of an EMF's frame, or else the size of the placeable header's box. It is never negative.
// Returns std::nullopt if the metafile has neither.
std::optional<TwipSize> GetMetafileSize(std::string_view bytes);
// Creates a header for a box that begins at (0, 0). If the box would be too large with `unitsPerInch`, uses
// fewer units per inch.
PlaceableHeader MakePlaceableHeader(TwipSize size, uint16_t unitsPerInch = 1440);

// Estimates the size of a WMF file without a placeable header from the area that its lines and texts cover.
// Only works if the file doesn't set a coordinate system, so that its units are pixels. Returns std::nullopt
// for all other files.
std::optional<PlaceableHeader> EstimatePlaceableHeader(std::string_view bytes);

// Returns a WMF file with a placeable header for this size. If the file already has such a header, the
// drawing is scaled from the old size to the new one.
std::string ResizeMetafile(std::string_view bytes, TwipSize size);
// Creates a WMF file that displays a packed bitmap and starts with a placeable header. Returns std::nullopt
// if the bitmap has no valid header, or if its width or height exceeds 32,767 pixels.
std::optional<std::string> MakeBitmapMetafile(std::string_view packedBitmap, TwipSize size);

}  // namespace platform
