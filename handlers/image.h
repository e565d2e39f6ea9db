// A picture on its way between a file's bytes and the screen or another file.
#pragma once

#include <algorithm>
#include <memory>
#include <span>
#include <string>

#include "platform/bitmap.h"
#include "platform/metafile_header.h"

namespace handlers {

using platform::TwipSize;

constexpr int32_t kTwipsPerInch = 1440;
constexpr int32_t kPixelsPerInch = 96;
constexpr int32_t kTwipsPerPixel = kTwipsPerInch / kPixelsPerInch;
constexpr TwipSize kUnknownSize{360, 360};
constexpr TwipSize kHeaderlessSize{2880, 2880};  // of a metafile that states none

// At least one.
constexpr int64_t ToPixels(int64_t twips, int32_t pixelsPerInch = kPixelsPerInch) {
  return std::max<int64_t>((twips * pixelsPerInch + kTwipsPerInch / 2) / kTwipsPerInch, 1);
}

// Either a drawing or pixels. Copies share the pixels, which stay where their decoder has put them.
struct Image {
  static Image FromRaster(platform::Raster raster) {
    const auto owner = std::make_shared<platform::Raster>(std::move(raster));
    return {.width = owner->width, .height = owner->height, .pixels = {owner, owner->pixels.data()}};
  }

  std::string metafile;  // WMF, EMF or SVG
  int32_t width = 0;
  int32_t height = 0;
  bool opaque = false;                     // true: known to have no transparency
  std::shared_ptr<const uint32_t> pixels;  // as in a `platform::Raster`
  // The file in which they all stand upright, when it is one.
  std::shared_ptr<const std::string> jpeg;
};

}  // namespace handlers
