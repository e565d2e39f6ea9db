// Paints pictures, and caches them. If a picture is displayed at a reduced size, the cache contains the
// reduced pixels. Otherwise, it contains the original pixels, and the visible part is enlarged each time it
// is painted. Metafiles are cached as pixels, unless they are displayed at a very large size. Transparent
// pixels stay transparent, because the window has already painted its background.
#include "handlers/painting/caching_picture_painter.h"

#include <QPainter>
#include <QSvgRenderer>

#include "handlers/qt_image_conversion.h"
#include "platform/clock.h"
#include "platform/desk/desktop.h"
#include "platform/desk/drawing.h"
#include "platform/desk/metafile.h"
#include "platform/desk/printing.h"
#include "platform/desk/qt_interop.h"

namespace handlers {
namespace {

constexpr double kMaxCachedPixels = 32e6;
constexpr ZSIZE kHeaderlessWindow{kHeaderlessSize.width, kHeaderlessSize.height};

desk::RectF GetRect(ZDC surface, const View::Placement& place) {
  const int32_t resolution = desk::Draw_Resolution(surface);
  const desk::PointF corner = place.corner;
  return {corner.x, corner.y, corner.x + ToPixels(place.size.width, resolution),
          corner.y + ToPixels(place.size.height, resolution)};
}

void DrawDrawing(ZDC surface, std::string_view drawing, const desk::RectF& rect, uint32_t timeLimit) {
  if (!drawing.starts_with("<svg")) {
    const auto box = platform::EstimatePlaceableHeader(drawing);
    return void(desk::Draw_Metafile(surface, drawing, rect,
                                    box ? ZSIZE{box->right, box->bottom} : kHeaderlessWindow, timeLimit));
  }
  if (timeLimit && desk::SharedTimeLimit::IsExpired()) return;
  const uint64_t start = platform::GetMonotonicMilliseconds();
  const desk::SavedState saved(surface);
  desk::Draw_Clip(surface, rect);
  QSvgRenderer(QByteArray::fromRawData(drawing.data(), std::ssize(drawing)))
      .render(desk::Draw_Painter(surface), desk::ToQt(rect));
  if (timeLimit) desk::SharedTimeLimit::AddSpentTime(platform::GetMonotonicMilliseconds() - start);
}

// If an image is much larger than `size`, reduces it to at least twice this size, so that Qt has fewer pixels
// to scale. Each new pixel is the mean of the pixels that it replaces. Qt's smooth scaling is slower for
// large pictures, because it copies the entire picture first.
QImage Thinned(const QImage& image, QSize size) {
  // Minimum width and height of the result. In a smaller result, each pixel could replace so many others that
  // their sum doesn't fit in 32 bits.
  constexpr int kLeast = 64;
  const int width = std::min(std::max(2 * size.width(), kLeast), image.width());
  const int height = std::min(std::max(2 * size.height(), kLeast), image.height());
  if (int64_t{4} * width * height > int64_t{image.width()} * image.height()) return image;
  std::vector<int> ends(static_cast<size_t>(width));
  for (int x = 0; x < width; ++x) ends[x] = static_cast<int>((x + int64_t{1}) * image.width() / width);
  QImage thinned(width, height, QImage::Format_ARGB32_Premultiplied);
  std::vector<std::array<uint32_t, 4>> sums;
  for (int y = 0, row = 0; y < height; ++y) {
    const int first = row, end = static_cast<int>((y + int64_t{1}) * image.height() / height);
    sums.assign(static_cast<size_t>(width), {});
    for (; row < end; ++row) {
      const auto* pixel = reinterpret_cast<const QRgb*>(image.constScanLine(row));
      int done = 0;
      for (int x = 0; x < width; ++x) {
        std::array<uint32_t, 4> sum = sums[x];
        for (; done < ends[x]; ++done, ++pixel) {
          const QRgb color = qAlpha(*pixel) == 255 ? *pixel : qPremultiply(*pixel);
          for (int part = 0; part < 4; ++part) sum[part] += color >> 8 * part & 0xFF;
        }
        sums[x] = sum;
      }
    }
    auto* out = reinterpret_cast<QRgb*>(thinned.scanLine(y));
    for (int x = 0; x < width; ++x) {
      const uint32_t count = static_cast<uint32_t>((ends[x] - (x ? ends[x - 1] : 0)) * (end - first));
      out[x] = 0;
      for (int part = 0; part < 4; ++part) out[x] |= (sums[x][part] + count / 2) / count << 8 * part;
    }
  }
  return thinned;
}

// Contains either a metafile or a decoded picture.
struct Drawable {
  void Draw(ZDC surface, const View::Placement& place, uint32_t timeLimit) const {
    const desk::SavedState saved(surface);
    if (place.clip) desk::Draw_Clip(surface, *place.clip);
    if (jpeg && desk::Print_DrawJpeg(surface, GetRect(surface, place), *jpeg)) return;
    if (picture)
      desk::Draw_Picture(surface, picture, GetRect(surface, place));
    else
      DrawDrawing(surface, metafile, GetRect(surface, place), timeLimit);
  }

  std::string metafile;
  desk::Picture picture;
  std::shared_ptr<const std::string> jpeg;  // original JPEG file, used only for printing
};

class CachingPicturePainter : public View {
 public:
  bool Paint(ZDC surface, const Placement& place, const Loader& load) override {
    const QSizeF size =
        desk::Draw_Painter(surface)->deviceTransform().mapRect(desk::ToQt(GetRect(surface, place))).size();
    if (size != madeFor_ && !Remake(size, load)) return false;
    kept_.Draw(surface, place, desk::kScreenTimeLimit);
    return true;
  }

  bool Print(ZDC surface, const Placement& place, const Loader& load) override {
    const std::optional<Image> image = load({});
    if (image) Drawable{image->metafile, desk::FromQt(ToQImage(*image)), image->jpeg}.Draw(surface, place, 0);
    return image.has_value();
  }

 private:
  bool Remake(QSizeF size, const Loader& load) {
    const desk::WaitCursor waiting;

    const bool fits = std::max(size.width(), 1.0) * std::max(size.height(), 1.0) <= kMaxCachedPixels;
    const QSize whole = fits ? size.toSize().expandedTo({1, 1}) : QSize();
    const std::optional<Image> image = load(desk::FromQt(whole));
    if (!image) return false;
    QImage pixels = ToQImage(*image);
    const QSize shown = whole.boundedTo(pixels.size());
    if (fits && !pixels.isNull() && shown != pixels.size())
      pixels = Thinned(pixels, shown).scaled(shown, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);

    kept_ = {{},
             fits && pixels.isNull()
                 ? DrawMetafile(image->metafile, desk::FromQt(whole), desk::kScreenTimeLimit)
                 : desk::FromQt(pixels)};
    if (!kept_.picture) kept_.metafile = image->metafile;
    const bool isMissing = pixels.isNull() && desk::SharedTimeLimit::IsExpired();
    madeFor_ = isMissing ? QSizeF() : size;
    return true;
  }

  Drawable kept_;
  QSizeF madeFor_;  // the size that `kept_` was made for, in device pixels
};

}  // namespace

std::unique_ptr<View> MakeCachedView() {
  return std::make_unique<CachingPicturePainter>();
}

desk::Picture DrawMetafile(std::string_view metafile, ZSIZE size, uint32_t timeLimit) {
  const desk::Canvas canvas(size);
  DrawDrawing(canvas.GetSurface(), metafile, ZRECT::FromPositionAndSize({}, size), timeLimit);
  return canvas.ToPicture();
}

}  // namespace handlers
