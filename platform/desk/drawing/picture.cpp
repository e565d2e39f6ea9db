/*
 * Implements pictures that consist either of pixels or of a function that paints them at any size,
 * and draws them on surfaces, as icons and as tiles. The factory functions end in `FromQt` for
 * pixels or in `FromVector` for SVG files, initials and badges. `Render` turns both kinds into an
 * image of a requested size and keeps recent results in the shared `PictureData`. `Draw_Picture`,
 * `IconEngine` and `ToImage` all get their images from it. Vector pictures take their colors from
 * the theme when they are rendered, not when they are created.
 */
#include "platform/desk/picture.h"

#include <QApplication>
#include <QBuffer>
#include <QFile>
#include <QIconEngine>
#include <QStandardPaths>
#include <QSvgRenderer>

#include "platform/desk/desktop.h"
#include "platform/desk/drawing.h"
#include "platform/desk/drawing/surface.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/style.h"

namespace desk {

struct PictureData {
  // The natural size. The source rectangle in `Draw_Picture` refers to it, even if the image is
  // rendered at another size.
  QSize size;
  // A picture has either pixels or a function that draws it at any size.
  QImage pixels;
  std::function<void(QPainter&, const QRectF&, QColor textColor)> vector;

  // Recently rendered images. The key consists of the width, height, text color and highlight color, and of
  // whether the picture is disabled.
  mutable std::map<std::tuple<int, int, ZCOLOR, ZCOLOR, bool>, QImage> rendered;
};

namespace {

constexpr int kGrid = 22;
// Limits the memory for vector pictures at a high zoom: 4096 x 4096 pixels of 4 bytes are 64 MiB.
// Beyond this, the painter enlarges the image.
constexpr int kMaxRenderedSide = 4096;
constexpr double kDisabledOpacity = 0.4;
// A badge takes 12 of 22 units per side, so on a picture of 44 x 44 it is 24 x 24.
constexpr double kBadgeShare = 12.0 / kGrid;

Picture FromVector(QSize size, std::function<void(QPainter&, const QRectF&, QColor)> paint) {
  return Picture(std::make_shared<PictureData>(PictureData{size, {}, std::move(paint)}));
}

// Returns an empty picture if the data isn't valid SVG or has no size. The text is kept and parsed
// again for each rendering, because the two colors that are replaced in it depend on the theme and
// on the text color.
Picture FromSvg(const QByteArray& svg) {
  const QSvgRenderer probe(svg);
  if (!probe.isValid() || probe.defaultSize().isEmpty()) return {};
  return FromVector(probe.defaultSize(), [svg](QPainter& painter, const QRectF& rect, QColor textColor) {
    const QColor highlight = ToQColor(Style_Color(SystemColor::kHighlight));
    QString text = QString::fromUtf8(svg);
    text.replace("#3daee9", highlight.name(), Qt::CaseInsensitive).replace("#232629", textColor.name());
    QSvgRenderer(text.toUtf8()).render(&painter, rect);
  });
}

// Calls the picture's function directly, without the cache in `Render`. `WithBadge` uses this to
// nest pictures. The functions change the transformation and the composition mode, hence the
// `PainterState`.
void Paint(QPainter& painter, const PictureData& data, const QRectF& rect, QColor textColor) {
  const PainterState state(painter);
  painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
  if (data.vector)
    data.vector(painter, rect, textColor);
  else
    painter.drawImage(rect, data.pixels);
}

QImage RenderVector(const PictureData& data, QSize size, ZCOLOR textColor, bool disabled) {
  QImage image(size, QImage::Format_ARGB32_Premultiplied);
  image.fill(Qt::transparent);
  QPainter painter(&image);
  Paint(painter, data, image.rect(), ToQColor(textColor));
  if (disabled) {
    // `SourceIn` keeps the alpha of what has been painted and replaces its color, so a disabled
    // vector picture becomes a silhouette in one color.
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    painter.fillRect(image.rect(), ToQColor(Style_Color(SystemColor::kDisabledText)));
  }
  return image;
}

QImage RenderPixels(const PictureData& data, QSize size, bool disabled) {
  QImage image = data.pixels.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  if (!disabled) return image;
  image.convertTo(QImage::Format_ARGB32_Premultiplied);
  QPainter painter(&image);
  // `DestinationIn` multiplies the image by the alpha of the fill and ignores its color. An opaque
  // pixel goes from 255 to 0.4 * 255 = 102. `QImage` copies shared data before it changes, so the
  // original pixels remain as they are.
  painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
  painter.fillRect(image.rect(), QColor::fromRgbF(0, 0, 0, kDisabledOpacity));
  return image;
}

// Returns the picture as an image of this size. Keeps the most recent images, because SVG pictures are slow
// to render. Pictures that consist of pixels are scaled here too, because the result looks poor if `QPainter`
// scales them down.
QImage Render(const PictureData& data, QSize size, ZCOLOR textColor, bool disabled) {
  if (size.isEmpty()) return {};
  if (!data.vector && size == data.size && !disabled) return data.pixels;
  // Must come before the key is built, so that the default color and the same color given
  // explicitly share an entry.
  if (textColor == kNoColor) textColor = Style_Color(SystemColor::kFaceText);
  // The highlight color is part of the key because SVG pictures contain it. After a change of the
  // theme, the old images no longer match.
  const auto key =
      std::tuple(size.width(), size.height(), textColor, Style_Color(SystemColor::kHighlight), disabled);
  if (const auto found = data.rendered.find(key); found != data.rendered.end()) return found->second;
  // The cache is emptied completely when it is full. For a vector picture, the ninth different key
  // removes the previous eight images.
  if (data.rendered.size() >= (data.vector ? 8u : 2u)) data.rendered.clear();
  return data.rendered[key] =
             data.vector ? RenderVector(data, size, textColor, disabled) : RenderPixels(data, size, disabled);
}

// Lets Qt request a picture in the size and mode it needs. The picture must not be empty, because
// its data is used without a check; `ToIcon` ensures this.
class IconEngine : public QIconEngine {
 public:
  explicit IconEngine(Picture picture) : picture_(std::move(picture)) {}

  QIconEngine* clone() const override { return new IconEngine(picture_); }

  QSize actualSize(const QSize& size, QIcon::Mode, QIcon::State) override {
    // A square picture in a space of 32 x 16 gets 16 x 16.
    return picture_.Data()->size.scaled(size, Qt::KeepAspectRatio);
  }

  QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override {
    const ZCOLOR textColor = mode == QIcon::Selected ? Style_Color(SystemColor::kHighlightText) : kNoColor;
    return QPixmap::fromImage(
        Render(*picture_.Data(), actualSize(size, mode, state), textColor, mode == QIcon::Disabled));
  }

  void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override {
    // The size is converted to device pixels: for 16 x 16 at a ratio of 2, an image for 32 x 32 is
    // requested, so that the icon is sharp.
    painter->drawPixmap(rect, pixmap(rect.size() * painter->device()->devicePixelRatio(), mode, state));
  }

  // The desktop requests window icons in these sizes.
  QList<QSize> availableSizes(QIcon::Mode, QIcon::State) override {
    return {{16, 16}, {32, 32}, {48, 48}, {128, 128}};
  }

 private:
  Picture picture_;
};

}  // namespace

Picture Picture::FromPixels(ZSIZE size, std::span<const uint32_t> pixels) {
  // Rejects sizes that need more pixels than there are. For 3 x 2 with 5 pixels, 5 / 3 = 1 is less
  // than 2. The division avoids a product of width and height that could overflow.
  if (size.width <= 0 || size.height <= 0 || pixels.size() / size.width < static_cast<size_t>(size.height))
    return {};
  // This `QImage` only refers to the caller's memory. The copy makes the picture independent of
  // it.
  return FromQt(
      QImage(reinterpret_cast<const uchar*>(pixels.data()), size.width, size.height, QImage::Format_ARGB32)
          .copy());
}

Picture Picture::FromBytes(std::string_view bytes) {
  Desk_InitializeToolkit();
  const QByteArray data(bytes.data(), static_cast<qsizetype>(bytes.size()));
  if (data.isEmpty()) return {};
  return data.startsWith("\x89PNG") ? FromQt(QImage::fromData(data, "PNG")) : FromSvg(data);
}

Picture Picture::FromTheme(std::string_view name) {
  static auto* known = new std::map<std::string, Picture, std::less<>>;
  if (const auto found = known->find(name); found != known->end()) return found->second;
  // The entry is created before the search, so a name without a file remains as an empty picture
  // and the disk isn't searched again. Call this only after the theme's files are in place.
  Picture& picture = (*known)[std::string(name)];
  // The folder with size 64 comes before the one with size 22, because the theme's icons for errors, warnings
  // and other messages are only colored at size 64.
  for (const char* folder :
       {"actions/22", "places/22", "status/64", "status/22", "devices/22", "mimetypes/22", "emblems/22"}) {
    QFile file(QStandardPaths::locate(QStandardPaths::GenericDataLocation,
                                      QString("icons/breeze/%1/%2.svg").arg(folder, ToQt(name))));
    if (!file.fileName().isEmpty() && file.open(QFile::ReadOnly))
      return picture = FromBytes(file.readAll().toStdString());
  }
  return picture;
}

Picture Picture::FromInitials(std::string_view initials) {
  Desk_InitializeToolkit();
  return FromVector({kGrid, kGrid},
                    [text = ToQt(initials).left(3)](QPainter& painter, const QRectF& rect, QColor textColor) {
                      constexpr int kSizes[] = {16, 16, 12, 9};  // font sizes for 0 to 3 characters
                      QFont font = QApplication::font();
                      font.setPixelSize(kSizes[text.size()]);
                      font.setBold(true);
                      painter.translate(rect.topLeft());
                      // From here on, one unit is 1/22 of the rectangle. At 44 x 44, the font size
                      // 16 thus becomes 32 pixels.
                      painter.scale(rect.width() / kGrid, rect.height() / kGrid);
                      painter.setFont(font);
                      painter.setPen(textColor);
                      painter.drawText(QRectF(0, 0, kGrid, kGrid), Qt::AlignCenter | Qt::TextDontClip, text);
                    });
}

// The result shares the data of both pictures, so they may be destroyed before it. If either is
// empty, the picture is returned without a badge.
Picture Picture::WithBadge(const Picture& badge) const {
  if (!data_ || !badge) return *this;
  return FromVector(data_->size, [base = data_, badge = badge.data_](QPainter& painter, const QRectF& rect,
                                                                     QColor textColor) {
    QRectF corner({}, rect.size() * kBadgeShare);
    corner.moveBottomRight(rect.bottomRight());
    Paint(painter, *base, rect, textColor);
    // Cuts a transparent hole for the badge, so that the base doesn't show through its gaps. The
    // black has no effect in this mode. This needs a target with an alpha channel, such as the
    // image in `RenderVector`.
    painter.setCompositionMode(QPainter::CompositionMode_Clear);
    painter.fillRect(corner.toRect(), Qt::black);
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    Paint(painter, *badge, corner, textColor);
  });
}

ZSIZE Picture::Size() const {
  return data_ ? FromQt(data_->size) : ZSIZE{};
}

std::vector<uint32_t> Picture::Pixels() const {
  const QImage image = ToImage(*this).convertToFormat(QImage::Format_ARGB32);
  const auto* first = reinterpret_cast<const uint32_t*>(image.constBits());
  // Lines of 4-byte pixels have no padding, so the whole image can be copied as one block. An
  // empty picture gives an empty vector.
  return {first, first + image.sizeInBytes() / sizeof *first};
}

// Returns an empty string for an empty picture or if encoding fails.
std::string Picture::ToPng() const {
  QBuffer buffer;
  return data_ && ToImage(*this).save(&buffer, "PNG") ? buffer.data().toStdString() : std::string();
}

QIcon ToIcon(const Picture& picture) {
  return picture ? QIcon(new IconEngine(picture)) : QIcon();
}

QImage ToImage(const Picture& picture) {
  return picture ? Render(*picture.Data(), picture.Data()->size, kNoColor, false) : QImage();
}

Picture FromQt(const QImage& image) {
  if (image.isNull()) return {};
  QImage pixels = image;
  // With a ratio of 1, the image's size in pixels is also its logical size.
  pixels.setDevicePixelRatio(1);
  return Picture(std::make_shared<PictureData>(PictureData{pixels.size(), pixels}));
}

void Draw_Picture(ZDC surface, const Picture& picture, const RectF& rect, const PictureLook& look) {
  if (!surface || !picture || !(rect.Width() > 0 && rect.Height() > 0)) return;
  if (surface->RecordOperation("picture", ToQt(rect), look.disabled ? "disabled" : "")) return;
  const PictureData& data = *picture.Data();
  const QRectF source = ToQt(look.source).isEmpty() ? QRectF(QPointF(), data.size) : ToQt(look.source);
  const QRectF target = surface->SnapToPixels(ToQt(rect));

  // Pictures that consist of pixels are scaled down to the required size before they are drawn, but never
  // scaled up. Printers receive all pixels.
  const QSizeF onDevice = surface->painter.deviceTransform().mapRect(target).size();
  // The size the whole picture would need if its source part filled the target. If the left half
  // of a 100 x 100 picture goes to 25 x 50 device pixels, the whole becomes 50 x 50.
  const QSizeF whole(onDevice.width() * data.size.width() / source.width(),
                     onDevice.height() * data.size.height() / source.height());
  const QSize most = data.vector ? QSize(kMaxRenderedSide, kMaxRenderedSide) : data.size;
  // The minimum of 1 x 1 prevents an empty image if the target is smaller than a pixel.
  const QSize size =
      surface->isPrinter && !data.vector ? most : whole.boundedTo(most).toSize().expandedTo({1, 1});
  const QImage image = surface->GetSharedImage(Render(
      data, size, look.textColor == kNoColor && surface->isPrinter ? kBlack : look.textColor, look.disabled));

  // Converts the source to the rendered size. In the example above, the factor is 0.5, and the
  // source of 50 x 100 becomes 25 x 50.
  const QTransform toImage =
      QTransform::fromScale(1.0 * size.width() / data.size.width(), 1.0 * size.height() / data.size.height());
  surface->painter.setRenderHint(QPainter::SmoothPixmapTransform);
  surface->painter.drawImage(target, image, toImage.mapRect(source));
}

void Draw_Tiles(ZDC surface, const Picture& picture, const RectF& rect, PointF origin) {
  if (!surface || !picture || ToQt(rect).isEmpty() || surface->RecordOperation("tiles", ToQt(rect))) return;
  QBrush tiles(ToImage(picture));
  // Tiles are aligned to the origin, not to the rectangle, so areas filled separately with the
  // same origin fit together.
  tiles.setTransform(QTransform::fromTranslate(origin.x, origin.y));
  surface->painter.fillRect(surface->SnapToPixels(ToQt(rect)), tiles);
}

}  // namespace desk
