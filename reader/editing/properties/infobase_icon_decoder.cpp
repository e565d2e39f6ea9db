/*
 * Decodes an icon as a bitmap of twice its height, keeps the lower half and makes the pixels
 * transparent that the mask marks.
 */
#include "reader/editing/properties/infobase_icon_decoder.h"

namespace reader {
namespace {

constexpr int32_t kMaxSide = 256;
constexpr size_t kHeaderSize = 40;

// Rounds up to whole groups of 32 bits: 9 pixels with 4 bits each need 36 bits, which gives 8
// bytes.
size_t GetRowSize(int32_t width, uint32_t depth) {
  return (static_cast<size_t>(width) * depth + 31) / 32 * 4;
}

}  // namespace

std::optional<platform::Raster> DecodeIcon(std::string_view bytes) {
  const std::optional<platform::BitmapHeader> header = platform::ReadBitmapHeader(bytes);
  if (!header || header->tableOffset < kHeaderSize || header->compression != 0 || header->topDown)
    return std::nullopt;
  const int32_t width = header->width, height = header->height / 2;
  // Checked before the sizes are calculated, so that the products below stay small.
  if (width > kMaxSide || height > kMaxSide || height == 0) return std::nullopt;
  const size_t maskRow = GetRowSize(width, 1),
               mask = header->bitsOffset + GetRowSize(width, header->depth) * height;
  if (bytes.size() < mask + maskRow * height) return std::nullopt;

  // Decodes the icon as a bitmap with twice its height. The lower half of this bitmap contains the colors.
  std::optional<platform::Raster> icon = platform::DecodeBitmap(bytes.substr(0, mask));
  if (!icon) return std::nullopt;
  // Removes the upper half, which was decoded from the mask's place in the doubled height.
  icon->pixels.erase(icon->pixels.begin(), icon->pixels.end() - width * height);
  icon->height = height;
  for (int32_t y = 0; y < height; ++y) {
    // The mask starts with the bottom row, but the raster with the top one.
    const std::string_view row = bytes.substr(mask + maskRow * (height - 1 - y));
    for (int32_t x = 0; x < width; ++x) {
      // The highest bit belongs to the leftmost pixel.
      if (row[x / 8] & 0x80 >> x % 8) icon->pixels[y * width + x] = 0;
    }
  }
  return icon;
}

}  // namespace reader
