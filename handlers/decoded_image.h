// A decoded picture, which can be displayed or written to another file.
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
constexpr TwipSize kHeaderlessSize{2880, 2880};  // for metafiles that don't specify their size

// Converts twips to pixels. Returns at least 1.
constexpr int64_t ToPixels(int64_t twips, int32_t pixelsPerInch = kPixelsPerInch) {
  return std::max<int64_t>((twips * pixelsPerInch + kTwipsPerInch / 2) / kTwipsPerInch, 1);
}

// Contains either a metafile or pixels. The pixels stay in the memory that their decoder allocated, and
// copies of this struct share them.
struct Image {
  static Image FromRaster(platform::Raster raster) {
    const auto owner = std::make_shared<platform::Raster>(std::move(raster));
    return {.width = owner->width, .height = owner->height, .pixels = {owner, owner->pixels.data()}};
  }

  std::string metafile;  // WMF, EMF or SVG
  int32_t width = 0;
  int32_t height = 0;
  bool opaque = false;                     // true if the picture is known to have no transparency
  std::shared_ptr<const uint32_t> pixels;  // same format as in `platform::Raster`
  // A JPEG file with the same pixels, which is used for printing and exporting. This is the original file, or
  // a new one if the original is stored sideways or in a different color space. Set only if `pixels` has the
  // full size.
  std::shared_ptr<const std::string> jpeg;
};

}  // namespace handlers
