// Manages the clip and the transform of surfaces. Also contains the surfaces that draw into memory and those
// that record what is drawn.
#include "platform/desk/drawing/surface.h"

#include <QRegularExpression>

#include "platform/desk/desktop.h"
#include "platform/desk/drawing.h"
#include "platform/desk/qt_interop.h"

namespace desk {
namespace {

// 268,435,456 pixels. At four bytes per pixel, such an image takes up 1 GiB.
constexpr int64_t kMaxCanvasPixels = int64_t{1} << 28;

// Keeps at most two decimals and no trailing zeros, so 2.499 becomes "2.5". Adding 0.0 turns a
// negative zero into a normal one. Otherwise, -0.001 would become "-0".
std::string FormatNumber(double value) {
  return QString::number(std::round(value * 100) / 100 + 0.0, 'g', 12).toStdString();
}

// Rounds to the nearest integer. Unlike Qt's function, this one always rounds halves up, even for negative
// numbers, and can't overflow.
double RoundHalfUp(double value) {
  return std::floor(value + 0.5);
}

}  // namespace

QRectF Surface::SnapToPixels(const QRectF& rect) const {
  const QTransform& toDevice = painter.deviceTransform();
  // The edges of a rotated or sheared rectangle don't run along the pixels, so there is nothing to
  // snap to.
  if (toDevice.type() > QTransform::TxScale) return rect;
  // `QPainter` calculates with 32-bit coordinates, and doesn't draw rectangles that extend too far. So the
  // rectangle is cut off at this distance from the origin, in pixels.
  constexpr double kReach = 1 << 22;
  const QRectF whole = toDevice.mapRect(rect);
  const auto limited = [&](QPointF point) {
    return QPointF(std::clamp(point.x(), -kReach, kReach), std::clamp(point.y(), -kReach, kReach));
  };
  const QRectF device(limited(whole.topLeft()), limited(whole.bottomRight()));
  // Rounds the edges and derives the size from them. Rectangles with a common edge thus still
  // touch afterwards: 0 to 10.5 and 10.5 to 20 both get an edge at 11. If both edges of a narrow
  // rectangle are rounded to the same pixel, the size becomes 1.
  const QPointF corner(RoundHalfUp(device.left()), RoundHalfUp(device.top()));
  const QSizeF size(std::max(RoundHalfUp(device.right()) - corner.x(), 1.0),
                    std::max(RoundHalfUp(device.bottom()) - corner.y(), 1.0));
  return toDevice.inverted().mapRect(QRectF(corner, size));
}

double Surface::DeviceScale() const {
  // The determinant is the factor by which areas grow, so its root is the mean scale of both axes:
  // 4 for scales of 2 and 8. Rotation and mirroring don't affect it.
  return std::sqrt(std::abs(painter.deviceTransform().determinant()));
}

bool Surface::RecordOperation(std::string_view operationKind, const QRectF& bounds, std::string_view detail) {
  return RecordOperationAt(operationKind, bounds, {bounds.topLeft(), bounds.bottomRight()}, detail);
}

bool Surface::RecordOperationAt(std::string_view operationKind, const QRectF& bounds,
                                std::initializer_list<QPointF> positions, std::string_view detail) {
  if (!lines) return false;
  // This is added to a width or height of zero, because an empty rectangle doesn't intersect anything.
  constexpr double kMinExtent = 0.001;
  const QRectF reach =
      bounds.normalized().adjusted(0, 0, bounds.width() ? 0 : kMinExtent, bounds.height() ? 0 : kMinExtent);
  // Nothing of the operation would be visible, so no line is added. The result is still true,
  // because the caller must not draw on a recording.
  if (!painter.clipBoundingRect().intersects(reach)) return true;

  std::string line(operationKind);
  for (const QPointF& place : positions) {
    // Positions are written in the coordinates of the whole recording, not in those of the
    // caller's current transform.
    const QPointF point = painter.worldTransform().map(place);
    line +=
        (&place == positions.begin() ? " " : ",") + FormatNumber(point.x()) + "," + FormatNumber(point.y());
  }
  if (!detail.empty()) line += " " + std::string(detail);
  lines->push_back(std::move(line));
  return true;
}

std::string ColorName(ZCOLOR color) {
  const std::string name = ToQColor(color).name().toStdString();
  // The opacity comes last and always has two digits: a half transparent red is "#ff000080".
  return GetOpacity(color) == 255 ? name : name + QString::asprintf("%02x", GetOpacity(color)).toStdString();
}

QPainter* Draw_Painter(ZDC surface) {
  return surface ? &surface->painter : nullptr;
}

// The painter belongs to the caller and gets its state back at the end. Saves that `draw` left
// open are undone first. Otherwise, the destructor of `state` would restore one of those instead
// of the caller's state.
void Draw_WithPainter(QPainter& painter, const std::function<void(ZDC)>& draw) {
  const PainterState state(painter);
  Surface surface(painter, kPixelsPerInch);
  draw(&surface);
  while (surface.saveCount > 0) Draw_Restore(&surface);
}

int32_t Draw_Resolution(ZDC surface) {
  return surface ? surface->resolution : kPixelsPerInch;
}

bool Draw_IsPrinter(ZDC surface) {
  return surface && surface->isPrinter;
}

// Unlike `SnapToPixels`, this also rounds under a rotation, because a single point has no edges
// that would have to stay parallel to the pixels.
PointF Draw_SnapToPixel(ZDC surface, PointF point) {
  if (!surface) return point;
  const QPointF device = surface->painter.deviceTransform().map(ToQt(point));
  const QPointF snapped = surface->painter.deviceTransform().inverted().map(
      QPointF(RoundHalfUp(device.x()), RoundHalfUp(device.y())));
  return {snapped.x(), snapped.y()};
}

void Draw_Save(ZDC surface) {
  if (!surface) return;
  surface->painter.save();
  ++surface->saveCount;
}

// Ignores calls without a matching `Draw_Save`, so that a surface can't undo states that others
// saved on the same painter.
void Draw_Restore(ZDC surface) {
  if (!surface || surface->saveCount == 0) return;
  surface->painter.restore();
  --surface->saveCount;
}

void Draw_Translate(ZDC surface, double dx, double dy) {
  if (surface) surface->painter.translate(dx, dy);
}

void Draw_Scale(ZDC surface, double x, double y) {
  if (surface) surface->painter.scale(x, y);
}

void Draw_Rotate(ZDC surface, double degrees) {
  if (surface) surface->painter.rotate(degrees);
}

void Draw_Transform(ZDC surface, const Transform& t) {
  // The last argument combines the new transform with the current one instead of replacing it.
  if (surface) surface->painter.setWorldTransform(QTransform(t.xx, t.xy, t.yx, t.yy, t.dx, t.dy), true);
}

ZRECT Draw_ClipBounds(ZDC surface) {
  if (!surface) return {};
  const QPainter& painter = surface->painter;
  const QRectF device(0, 0, painter.device()->width(), painter.device()->height());
  // Without a clip, the bounds are the whole device, converted to drawing coordinates.
  const QRectF bounds = painter.hasClipping() ? painter.clipBoundingRect()
                                              : painter.worldTransform().inverted().mapRect(device);
  // Allows for rounding errors, because the coordinates have been transformed and then transformed back.
  constexpr double kNoise = 1e-6;
  // `toAlignedRect` rounds outwards, so an edge at 10.0000000001 would become 11 without the small
  // reduction.
  return bounds.isEmpty() ? ZRECT{}
                          : FromQt(bounds.adjusted(kNoise, kNoise, -kNoise, -kNoise).toAlignedRect());
}

// The order matters: members are destroyed from last to first, so the surface goes before the
// painter it refers to, and the painter before its image.
struct Canvas::Parts {
  QImage image;
  QPainter painter;
  std::optional<Surface> surface;
};

Canvas::Canvas(ZSIZE size, ZCOLOR backgroundColor, int32_t resolution) : parts_(std::make_unique<Parts>()) {
  Desk_InitializeToolkit();
  // If the image is too large or can't be created, the canvas has no surface. `GetSurface` then
  // returns null, which the drawing functions ignore. The product is calculated with 64 bits so
  // that it can't overflow.
  if (int64_t{size.width} * size.height > kMaxCanvasPixels) return;
  parts_->image = QImage(ToQt(size), QImage::Format_ARGB32_Premultiplied);
  if (parts_->image.isNull()) return;
  parts_->image.fill(ToQColor(backgroundColor));
  parts_->painter.begin(&parts_->image);
  parts_->surface.emplace(parts_->painter, resolution);
}

Canvas::~Canvas() {
  while (GetSurface() && GetSurface()->saveCount > 0) Draw_Restore(GetSurface());
}

ZDC Canvas::GetSurface() const {
  return parts_->surface ? &*parts_->surface : nullptr;
}

Picture Canvas::ToPicture() const {
  // Copies the pixels, so that later drawing on the canvas doesn't change the picture.
  return FromQt(parts_->image.copy());
}

// The canvas is only needed because its painter stores the clip and the transform. A recorder never draws
// anything into it.
struct DrawingRecorder::Parts {
  Canvas canvas;
  std::vector<std::string> lines;
};

DrawingRecorder::DrawingRecorder(ZSIZE size, int32_t resolution)
    : parts_(new Parts{Canvas({1, 1}, kNoColor, resolution)}) {
  GetSurface()->lines = &parts_->lines;
  GetSurface()->recordedSize = size;
  // The clip stands in for the real size, as the canvas itself has only one pixel.
  // `Draw_ClipBounds` reports it, and operations outside it aren't recorded.
  GetSurface()->painter.setClipRect(QRect({}, ToQt(size)));
}

DrawingRecorder::~DrawingRecorder() = default;

ZDC DrawingRecorder::GetSurface() const {
  return parts_->canvas.GetSurface();
}

const std::vector<std::string>& DrawingRecorder::Lines() const {
  return parts_->lines;
}

// Compares the first word of each line and returns what follows the blank after it. The limit on
// the start of `substr` is for lines that consist of the kind alone.
std::vector<std::string> DrawingRecorder::GetLinesOfKind(std::string_view kind) const {
  std::vector<std::string> lines;
  for (const std::string& line : parts_->lines)
    if (line.substr(0, line.find(' ')) == kind)
      lines.push_back(line.substr(std::min(kind.size() + 1, line.size())));
  return lines;
}

// Removes the style that `DescribeStyle` adds, such as " [bold #ff0000]". The position in front of
// the text remains, as in "10,20 Total".
std::vector<std::string> DrawingRecorder::GetTexts() const {
  static const QRegularExpression kLooks(R"( \[((bold|italic|underline|strikeout|#[0-9a-f]{6,8}) ?)+\]$)");
  std::vector<std::string> texts = GetLinesOfKind("text");
  for (std::string& text : texts) text = FromQt(ToQt(text).remove(kLooks));
  return texts;
}

void DrawingRecorder::Clear() {
  parts_->lines.clear();
}

}  // namespace desk
