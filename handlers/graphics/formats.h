// Reading and writing the types of file that this filter knows, by their three-letter names.
#pragma once

#include <optional>

#include "handlers/graphics_filter.h"

namespace handlers::graphics {

// Each answers false when it fails.
bool Measure(std::string_view type, std::string_view bytes, PICTINFO* info);
bool Read(std::string_view type, std::string_view bytes, ZSIZE minSize, PICTINFO* info);
std::optional<std::string> Write(std::string_view type, const PICTINFO& info);

// What the toolkit calls "JPG", "TIF" and the like.
inline const char* GetQtFormat(std::string_view type) {
  return type == "JPG"   ? "jpeg"
         : type == "TIF" ? "tiff"
         : type == "GIF" ? "gif"
         : type == "XBM" ? "xbm"
         : type == "XPM" ? "xpm"
                         : "png";
}

}  // namespace handlers::graphics
