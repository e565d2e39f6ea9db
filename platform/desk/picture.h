// Pictures: pixels with transparency, or SVG, which is sharp at every scale and takes the palette's colours.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/types.h"

namespace desk {

struct PictureData;

// A small value that never changes; copies share their data. What cannot be read gives an empty picture,
// which draws nothing.
class DESK_EXPORT Picture {
 public:
  Picture() = default;
  explicit Picture(std::shared_ptr<const PictureData> data) : data_(std::move(data)) {}

  // Rows from the top, each pixel 0xAARRGGBB with the colours not multiplied by the opacity.
  static Picture FromPixels(ZSIZE size, std::span<const uint32_t> pixels);
  // The bytes of an SVG or PNG file of the program's own. In an SVG, #232629 stands for the palette's text
  // colour and #3daee9 for its highlight.
  static Picture FromBytes(std::string_view bytes);
  // "icons/breeze/actions/22/NAME.svg" in the desktop's data folders, or the same of the theme's other kinds.
  static Picture FromTheme(std::string_view name);
  // Up to three characters in the text colour, on the theme's grid of 22.
  static Picture FromInitials(std::string_view initials);

  // The same with a small picture in its lower right corner, for which room is cleared.
  Picture WithBadge(const Picture& badge) const;

  explicit operator bool() const { return data_ != nullptr; }
  bool operator==(const Picture&) const = default;  // the very same one
  ZSIZE Size() const;
  std::vector<uint32_t> Pixels() const;  // as `FromPixels` takes them
  std::string ToPng() const;

  const PictureData* Data() const { return data_.get(); }

 private:
  std::shared_ptr<const PictureData> data_;
};

}  // namespace desk
