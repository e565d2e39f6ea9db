// Pictures. They consist either of pixels with transparency, or of an SVG drawing, which is sharp at any size
// and uses the colors of the palette.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/types.h"

namespace desk {

struct PictureData;

// A small, immutable object. Copies are cheap, because they share their data. If a picture can't be read, the
// object is empty and draws nothing.
class DESK_EXPORT Picture {
 public:
  Picture() = default;
  explicit Picture(std::shared_ptr<const PictureData> data) : data_(std::move(data)) {}

  // The first row is at the top. Each pixel has the form 0xAARRGGBB, where AA is the opacity. The colors are
  // not premultiplied by the opacity.
  static Picture FromPixels(ZSIZE size, std::span<const uint32_t> pixels);
  // Reads an SVG or PNG file that belongs to the program. In an SVG file, #232629 is replaced with the
  // palette's text color, and #3daee9 with its highlight color.
  static Picture FromBytes(std::string_view bytes);
  // Loads a theme icon from "icons/breeze/actions/22/NAME.svg" in the desktop's data folders. If there is
  // none, tries other categories than "actions".
  static Picture FromTheme(std::string_view name);
  // Creates an icon that displays up to three characters in the text color. It has the usual size of theme
  // icons, 22 pixels.
  static Picture FromInitials(std::string_view initials);

  // Returns a copy with a small picture in the lower right corner, where the original picture is erased.
  Picture WithBadge(const Picture& badge) const;

  explicit operator bool() const { return data_ != nullptr; }
  bool operator==(const Picture&) const = default;  // true only if they share their data
  ZSIZE Size() const;
  std::vector<uint32_t> Pixels() const;  // in the format of `FromPixels`
  std::string ToPng() const;

  const PictureData* Data() const { return data_.get(); }

 private:
  std::shared_ptr<const PictureData> data_;
};

}  // namespace desk
