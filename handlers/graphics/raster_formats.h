// The bitmap types that are decoded by this library instead of by Qt.
#pragma once

#include <optional>

#include "handlers/decoded_image.h"
#include "platform/desk/types.h"

namespace handlers::graphics {

struct RasterFormat {
  std::string_view type;
  // Reads the size from the beginning of the file. `measure` and `read` return nullopt if the data is invalid
  // or the picture has too many pixels.
  std::optional<ZSIZE> (*measure)(std::string_view head);
  // If the file is truncated, the missing pixels are transparent.
  std::optional<platform::Raster> (*read)(std::string_view file);
};

extern const RasterFormat kBmp, kPcx, kTarga;

// Returns a transparent picture of this size, or nullopt if `size` is nullopt.
std::optional<platform::Raster> MakeEmptyRaster(std::optional<ZSIZE> size);
bool IsValidSize(ZSIZE size);

}  // namespace handlers::graphics
