// What the head of a Windows metafile (WMF) or an enhanced one (EMF) says. Playing them is the window
// layer's.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// A WMF may begin with this box, and so may an EMF that an infobase holds.
struct PlaceableHeader {
  int16_t left = 0;
  int16_t top = 0;
  int16_t right = 0;
  int16_t bottom = 0;
  uint16_t unitsPerInch = 0;
};

constexpr size_t kPlaceableHeaderSize = 22;
constexpr size_t kMaxMetafileHeaderSize = kPlaceableHeaderSize + 88;  // no more is looked at to measure

// None when the bytes do not begin with one. Its check sum is not tested.
std::optional<PlaceableHeader> ReadPlaceableHeader(std::string_view bytes);
std::string WritePlaceableHeader(const PlaceableHeader& header);
// The bytes behind the placeable header, or all when there is none.
std::string_view SkipPlaceableHeader(std::string_view bytes);

// Each with or without a placeable header.
bool IsWindowsMetafile(std::string_view bytes);
bool IsEnhancedMetafile(std::string_view bytes);

struct TwipSize {
  int64_t width = 0;
  int64_t height = 0;

  bool operator==(const TwipSize&) const = default;
};

// The frame of an EMF, else the placeable header's box; never negative. None when it has neither.
std::optional<TwipSize> GetMetafileSize(std::string_view bytes);
// A header from (0, 0), at `unitsPerInch` or as many fewer as make the box fit.
PlaceableHeader MakePlaceableHeader(TwipSize size, uint16_t unitsPerInch = 1440);

// For a WMF that has none and sets no window, and so counts in pixels: the box that its lines and texts
// roughly fill. None for any other.
std::optional<PlaceableHeader> EstimatePlaceableHeader(std::string_view bytes);

// A WMF behind a new placeable header of that size. The box of its old one stays its window.
std::string ResizeMetafile(std::string_view bytes, TwipSize size);
// A placeable WMF that shows a packed bitmap. None when that has no header, or a side above 32767 pixels.
std::optional<std::string> MakeBitmapMetafile(std::string_view packed, TwipSize size);

}  // namespace platform
