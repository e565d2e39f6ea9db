// Pixels are kept as the screen shows them when that is smaller than they are, and else as they are: they are
// enlarged while they are drawn, as far as they are in view. A metafile is kept drawn, unless that is too
// large. What is kept stays transparent, since the window has painted its ground already.
#include "handlers/painting/view.h"

#include <QPainter>
#include <QSvgRenderer>

#include "handlers/qt_image.h"
#include "platform/desk/desktop.h"
#include "platform/desk/drawing.h"
#include "platform/desk/metafile.h"
#include "platform/desk/toolkit.h"

namespace handlers {
namespace {

constexpr double kMostCachedPixels = 32e6;
constexpr ZSIZE kHeaderlessWindow{kHeaderlessSize.width, kHeaderlessSize.height};

desk::RectF RectOf(ZDC surface, const View::Place& place) {
  const int32_t resolution = desk::Draw_Resolution(surface);
  const desk::PointF corner = place.corner;
  return {corner.x, corner.y, corner.x + ToPixels(place.size.width, resolution),
          corner.y + ToPixels(place.size.height, resolution)};
}

void DrawDrawing(ZDC surface, std::string_view drawing, const desk::RectF& rect) {
  if (!drawing.starts_with("<svg")) {
    const auto box = platform::MeasurePixels(drawing);
    return void(desk::Draw_Metafile(surface, drawing, rect,
                                    box ? ZSIZE{box->right, box->bottom} : kHeaderlessWindow));
  }
  const desk::SavedState saved(surface);
  desk::Draw_Clip(surface, rect);
  QSvgRenderer(QByteArray::fromRawData(drawing.data(), std::ssize(drawing)))
      .render(desk::Draw_Painter(surface), desk::ToQt(rect));
}

// Either a metafile or a picture.
struct Drawable {
  void Draw(ZDC surface, const View::Place& place) const {
    const desk::SavedState saved(surface);
    if (place.clip) desk::Draw_Clip(surface, *place.clip);
    if (picture)
      desk::Draw_Picture(surface, picture, RectOf(surface, place));
    else
      DrawDrawing(surface, metafile, RectOf(surface, place));
  }

  std::string metafile;
  desk::Picture picture;
};

class CachedView : public View {
 public:
  bool Paint(ZDC surface, const Place& place, const Loader& load) override {
    const QSizeF size =
        desk::Draw_Painter(surface)->deviceTransform().mapRect(desk::ToQt(RectOf(surface, place))).size();
    if (size != made_for_ && !Remake(size, load)) return false;
    kept_.Draw(surface, place);
    return true;
  }

  bool Print(ZDC surface, const Place& place, const Loader& load) override {
    const std::optional<Image> image = load({});
    if (image) Drawable{image->metafile, desk::FromQt(ToQImage(*image))}.Draw(surface, place);
    return image.has_value();
  }

 private:
  bool Remake(QSizeF size, const Loader& load) {
    const desk::WaitCursor waiting;

    const bool fits = std::max(size.width(), 1.0) * std::max(size.height(), 1.0) <= kMostCachedPixels;
    const QSize whole = fits ? size.toSize().expandedTo({1, 1}) : QSize();
    const std::optional<Image> image = load(desk::FromQt(whole));
    if (!image) return false;
    QImage pixels = ToQImage(*image);
    if (fits && !pixels.isNull() && whole.boundedTo(pixels.size()) != pixels.size())
      pixels = pixels.scaled(whole.boundedTo(pixels.size()), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);

    kept_ = {
        {},
        fits && pixels.isNull() ? DrawnMetafile(image->metafile, desk::FromQt(whole)) : desk::FromQt(pixels)};
    if (!kept_.picture) kept_.metafile = image->metafile;
    made_for_ = size;
    return true;
  }

  Drawable kept_;
  QSizeF made_for_;  // in the device's pixels
};

}  // namespace

std::unique_ptr<View> MakeCachedView() {
  return std::make_unique<CachedView>();
}

desk::Picture DrawnMetafile(std::string_view metafile, ZSIZE size) {
  const desk::Canvas canvas(size);
  DrawDrawing(canvas.Dc(), metafile, ZRECT::At({}, size));
  return canvas.ToPicture();
}

}  // namespace handlers
