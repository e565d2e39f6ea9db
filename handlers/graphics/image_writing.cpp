/*
 * Encodes a picture as a file of the requested type. `Write` first looks for bytes that it can
 * reuse, such as a Windows metafile or a stored JPEG file. Otherwise it gets pixels, drawing a
 * metafile if there are none, and passes them to giflib, to Qt or to the platform and WordPerfect
 * encoders. GIF, JPG and WPG can't store partial opacity, so their pixels are blended on white
 * first. Failures are passed up as nullopt.
 */
#include <gif_lib.h>

#include <QBuffer>
#include <QImageWriter>

#include "handlers/graphics/color_reduction.h"
#include "handlers/graphics/image_file_reading_and_writing.h"
#include "handlers/graphics/wordperfect_graphics.h"
#include "handlers/picture_painting_interface.h"
#include "handlers/qt_image_conversion.h"

namespace handlers::graphics {
namespace {

constexpr int kJpegQuality = 90;
constexpr int kLzw = 1;
constexpr size_t kGifColors = 256;
constexpr int32_t kPrintResolution = 300;
constexpr double kMaxDrawnPixels = 32e6;
constexpr double kMetresPerInch = 0.0254;

// Returns the picture's pixels. Metafiles are drawn at this resolution, or at a lower one if the result would
// have too many pixels.
Image GetPixels(const PICTINFO& info, int32_t resolution) {
  if (info.picture.pixels) return info.picture;
  const TwipSize size = info.Size();
  const double width = ToPixels(size.width, resolution), height = ToPixels(size.height, resolution);
  // The square root is needed because the scale applies to both sides. A drawing of 40 by 40
  // inches at 300 pixels per inch would have 12000 by 12000 pixels, or 144 million. The scale
  // becomes sqrt(32 / 144), about 0.471, which gives 5656 pixels per side. The last term keeps the
  // longer side within 32767 pixels.
  const double scale =
      std::min({1.0, std::sqrt(kMaxDrawnPixels / (width * height)), INT16_MAX / std::max(width, height)});
  // Rounding down could turn the short side of a very narrow drawing into 0, hence the minimum of
  // 1.
  const auto scaled = [&](double side) { return std::max(static_cast<int32_t>(side * scale), 1); };
  const Painting* painting = LoadPainting();
  return painting ? painting->Rasterize(info.picture.metafile, {scaled(width), scaled(height)}) : Image();
}

// Copies the pixels, so callers can change the result without affecting `image`. The pixels must
// not be null.
platform::Raster RasterOf(const Image& image) {
  const uint32_t* first = image.pixels.get();
  return {image.width, image.height, {first, first + static_cast<size_t>(image.width) * image.height}};
}

Image OnWhite(const Image& image) {
  if (image.opaque) return image;
  platform::Raster raster = RasterOf(image);
  for (uint32_t& pixel : raster.pixels) pixel = platform::BlendOnWhite(pixel);
  Image result = Image::FromRaster(std::move(raster));
  result.opaque = true;
  return result;
}

// Reduces the picture to 256 colors. If it has pixels that are more than half transparent, the last color is
// reserved for them, and `transparentIndex` is set to the index of this color.
QImage Indexed(const Image& image, int* transparentIndex) {
  const std::span pixels(image.pixels.get(), static_cast<size_t>(image.width) * image.height);
  // An opacity of 127 counts as clear, and 128 as visible.
  const auto isClear = [](uint32_t pixel) { return qAlpha(pixel) < 128; };
  // `transparentIndex` stays untouched here, so the GIF keeps `NO_TRANSPARENT_COLOR`.
  if (image.opaque || std::ranges::none_of(pixels, isClear)) return ReduceColors(OnWhite(image), kGifColors);
  // With at most 255 colors, the picture uses the indexes 0 to 254, which leaves 255 free for
  // clear pixels.
  QImage indexed = ReduceColors(OnWhite(image), kGifColors - 1);
  *transparentIndex = kGifColors - 1;
  for (int y = 0; y < indexed.height(); ++y) {
    uchar* row = indexed.scanLine(y);
    for (size_t x = 0; x < static_cast<size_t>(image.width); ++x)
      if (isClear(pixels[static_cast<size_t>(y) * image.width + x])) row[x] = kGifColors - 1;
  }
  return indexed;
}

std::optional<std::string> WriteGif(const Image& image) {
  GraphicsControlBlock control{DISPOSAL_UNSPECIFIED, false, 0, NO_TRANSPARENT_COLOR};
  QImage indexed = Indexed(image, &control.TransparentColor);
  // GIF stores width and height in 16 bits each.
  if (indexed.isNull() || std::max(image.width, image.height) > UINT16_MAX) return std::nullopt;
  // The color map has 256 entries even if the picture uses fewer, so the rest are filled with
  // zeros.
  GifColorType colors[kGifColors] = {};
  const ColorMapObject map{kGifColors, 8, false, colors};
  for (int i = 0; i < indexed.colorCount(); ++i) {
    const QColor color(indexed.color(i));
    colors[i] = {GifByteType(color.red()), GifByteType(color.green()), GifByteType(color.blue())};
  }
  GifByteType extension[4];
  EGifGCBToExtension(&control, extension);

  QBuffer out;
  out.open(QBuffer::WriteOnly);
  // giflib hands back the pointer given to `EGifOpen` as `UserData`, which is how this function
  // finds `out`.
  const auto put = [](GifFileType* file, const GifByteType* bytes, int count) {
    return static_cast<int>(
        static_cast<QBuffer*>(file->UserData)->write(reinterpret_cast<const char*>(bytes), count));
  };
  GifFileType* file = EGifOpen(&out, put, nullptr);
  if (!file) return std::nullopt;
  // Graphics control extensions belong to GIF89a. The version must be chosen before the screen
  // descriptor, because that call also writes the file's signature.
  EGifSetGifVersion(file, true);
  // The extension must come before the image descriptor, since it applies to the image that
  // follows it.
  bool good = EGifPutScreenDesc(file, image.width, image.height, 8, 0, &map) &&
              EGifPutExtension(file, GRAPHICS_EXT_FUNC_CODE, sizeof extension, extension) &&
              EGifPutImageDesc(file, 0, 0, image.width, image.height, false, nullptr);
  for (int y = 0; good && y < image.height; ++y) good = EGifPutLine(file, indexed.scanLine(y), image.width);
  // The file is closed first, even after a failure, so that giflib frees it. Closing also writes
  // the end mark, so `out` is complete only after this line.
  if (!EGifCloseFile(file, nullptr) || !good) return std::nullopt;
  return out.data().toStdString();
}

std::optional<std::string> WriteWithToolkit(std::string_view type, const Image& image, TwipSize size) {
  QImage pixels = ToQImage(type == "JPG" ? OnWhite(image) : image);
  // Always write the physical size of the picture to the file, so that a scanned page keeps its size.
  // Otherwise, Qt would write the resolution of the screen.
  const auto perMetre = [](int32_t count, int64_t twips) {
    // For example, 850 pixels across 12240 twips (8.5 inches) are 100 per inch, or 3937 per metre.
    // The clamp also catches a size of 0 twips, where the division yields infinity, which must not
    // be converted to int.
    return static_cast<int>(
        std::clamp(std::round(1.0 * count * kTwipsPerInch / twips / kMetresPerInch), 1.0, 1e6));
  };
  pixels.setDotsPerMeterX(perMetre(image.width, size.width));
  pixels.setDotsPerMeterY(perMetre(image.height, size.height));
  QBuffer out;
  QImageWriter writer(&out, GetQtFormat(type));
  if (type == "JPG") writer.setQuality(kJpegQuality);
  if (type == "TIF") writer.setCompression(kLzw);
  if (!writer.write(pixels)) return std::nullopt;
  return out.data().toStdString();
}

}  // namespace

std::optional<std::string> Write(std::string_view type, const PICTINFO& info) {
  const std::string& metafile = info.picture.metafile;
  // Only Windows metafiles take this path. An enhanced metafile is drawn below and stored as a
  // bitmap inside a WMF file.
  if (type == "WMF" && platform::IsWindowsMetafile(metafile))
    return platform::GetMetafileSize(metafile) == info.Size()
               ? metafile
               : platform::ResizeMetafile(metafile, info.Size());

  // Reusing the stored file avoids the loss of compressing the picture again.
  if (type == "JPG" && info.picture.jpeg) return *info.picture.jpeg;

  // The resolution matters only if a metafile must be drawn; existing pixels are used as they are.
  const Image image = GetPixels(info, type == "WMF" || type == "WPG" ? kPrintResolution : kPixelsPerInch);
  if (!image.pixels) return std::nullopt;
  if (type == "WMF")
    return platform::MakeBitmapMetafile(platform::EncodeBitmap(RasterOf(image)), info.Size());
  if (type == "BMP") return platform::MakeBitmapFile(platform::EncodeBitmap(RasterOf(image)));
  if (type == "WPG") return WriteWpg(OnWhite(image), info.Size());
  return type == "GIF" ? WriteGif(image) : WriteWithToolkit(type, image, info.Size());
}

}  // namespace handlers::graphics
