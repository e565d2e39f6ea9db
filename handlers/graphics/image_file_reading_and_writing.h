// Reads and writes the image types that this filter supports. A type is a three-letter name, such as "JPG".
#pragma once

#include <optional>

#include "handlers/image_format_plugin_interface.h"

namespace handlers::graphics {

// Thrown if a picture has more pixels than `platform::kMaxPixels`.
struct TooManyPixels {};

// `MeasureGraphic` and `Read` can throw `TooManyPixels`. For all other failures, these functions return false
// or nullopt.
bool MeasureGraphic(std::string_view type, std::string_view bytes, PICTINFO* info);
bool Read(std::string_view type, std::string_view bytes, ZSIZE minSize, PICTINFO* info);
std::optional<std::string> Write(std::string_view type, const PICTINFO& info);

// Returns Qt's name for an image type.
inline const char* GetQtFormat(std::string_view type) {
  return type == "JPG"   ? "jpeg"
         : type == "TIF" ? "tiff"
         : type == "GIF" ? "gif"
         : type == "XBM" ? "xbm"
         : type == "XPM" ? "xpm"
                         : "png";
}

}  // namespace handlers::graphics
