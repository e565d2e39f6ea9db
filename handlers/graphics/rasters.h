// The types of pixels that are decoded here and not by the toolkit.
#pragma once

#include <optional>

#include "handlers/image.h"
#include "platform/desk/types.h"

namespace handlers::graphics {

struct RasterFormat {
  std::string_view type;
  // From the head of the file. Like `read` it gives none when that makes no sense, or has too many pixels.
  std::optional<ZSIZE> (*measure)(std::string_view head);
  // Pixels that are cut off are transparent.
  std::optional<platform::Raster> (*read)(std::string_view file);
};

extern const RasterFormat kBmp, kPcx, kTarga;

// An empty one of this size, unless that is refused.
std::optional<platform::Raster> MakeEmptyRaster(std::optional<ZSIZE> size);
bool IsValidSize(ZSIZE size);

}  // namespace handlers::graphics
