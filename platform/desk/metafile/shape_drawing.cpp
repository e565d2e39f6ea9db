// The `Player` functions for lines, shapes and paths.
#include <numbers>

#include "platform/desk/desktop.h"
#include "platform/desk/drawing/surface.h"
#include "platform/desk/metafile/player.h"
#include "platform/desk/qt_interop.h"

namespace desk::metafile {
namespace {

// Converts lines, curves and closed shapes from logical to surface coordinates, and either paints
// them at once or, after `BeginPath`, appends them to `path_`. Functions that start at the current
// position go through `ContinueFigure`, which also decides whether the last figure of the path is
// continued. Paths are painted by `PaintPath`, which brings together the mix mode, the pending
// layer, the clip, the pixel alignment and the time limit. `StrokePath`, `FillPath` and
// `StrokeAndFillPath` paint the collected path and then empty it.
constexpr double kMaxPenWidth = 1e4;

RectF NormalizeRect(const RectF& box) {
  return {std::min(box.left, box.right), std::min(box.top, box.bottom), std::max(box.left, box.right),
          std::max(box.top, box.bottom)};
}

// Returns the angle, in degrees, at which a line from the center of the box to `point` crosses the ellipse in
// this box.
double GetAngle(const RectF& box, PointF point) {
  // Multiplying x by the height and y by the width has the same effect on the angle as scaling the
  // ellipse to a circle, but needs no division by a size that may be 0. For a box from (0, 0) to
  // (200, 100), the corner (200, 0) gives x = y = 10000, which is 45 degrees. y is flipped so that
  // angles increase counterclockwise.
  const double x = (point.x - (box.left + box.right) / 2) * box.Height();
  const double y = ((box.top + box.bottom) / 2 - point.y) * box.Width();
  return std::atan2(y, x) * 180 / std::numbers::pi;
}

Path MakeArc(const RectF& anyBox, PointF from, PointF to, bool clockwise) {
  const RectF box = NormalizeRect(anyBox);
  const double start = GetAngle(box, from);
  double sweep = GetAngle(box, to) - start;
  // The difference of the two angles can have the wrong sign for the direction. Counterclockwise
  // from 170 to -170 degrees, it is -340 and becomes 20. If both angles are equal, the result is a
  // full turn and not an empty arc.
  if (clockwise ? sweep >= 0 : sweep <= 0) sweep += clockwise ? -360 : 360;
  return Path().ArcTo(box, start, sweep);
}

bool HasOnlyAxisParallelLines(const Path& path) {
  if (std::ranges::count(path.steps, Path::Step::kCurve) > 0) return false;
  size_t next = 0, first = 0;
  for (const Path::Step step : path.steps) {
    if (step == Path::Step::kMove) first = next;
    if (step != Path::Step::kMove && next > 0) {
      // A close step has no point of its own. It is checked as a line from the last point back to
      // the first point of the figure, and doesn't advance `next`.
      const PointF from = path.points[next - 1], to = path.points[step == Path::Step::kClose ? first : next];
      if (from.x != to.x && from.y != to.y) return false;
    }
    if (step != Path::Step::kClose) ++next;
  }
  return true;
}

// If a path consists only of horizontal and vertical lines, aligns it with the device's pixels. Lines are
// then sharp, and there is no gap between adjacent rectangles. A rectangle that is thinner than a pixel would
// disappear, so it remains unchanged.
void AlignWithPixels(ZDC surface, Path* path, Pen* pen) {
  if (Draw_IsPrinter(surface) || surface->lines || !HasOnlyAxisParallelLines(*path)) return;
  const double pixel = 1 / surface->DeviceScale();
  const bool outlined = pen->color != kNoColor;
  const double pixels = outlined ? std::max(std::round(pen->width / pixel), 1.0) : 0;
  // A line that is an odd number of pixels wide is only sharp if its center is in the middle of a
  // pixel. With a device scale of 2, a pixel is 0.5. A pen of width 1.6 is then rounded to 3
  // pixels, so the points move by 0.25 and the width becomes 1.5.
  const double half = std::fmod(pixels, 2) * pixel / 2;
  std::vector<PointF> points;
  for (size_t i = 0; i < path->points.size(); ++i) {
    const PointF snapped = Draw_SnapToPixel(surface, path->points[i]);
    points.emplace_back(snapped.x + half, snapped.y + half);
    // Path and pen are still unchanged here, because the new points are collected separately.
    // Outlined shapes don't need this check, since their pen is at least one pixel wide.
    if (!outlined && i > 0 && points[i] == points[i - 1] && path->points[i] != path->points[i - 1]) return;
  }
  path->points = std::move(points);
  pen->width = pixels * pixel;
}

Picture ColorStencil(const Picture& stencil, ZCOLOR forBlack, ZCOLOR forWhite) {
  std::vector<uint32_t> pixels = stencil.Pixels();
  for (uint32_t& pixel : pixels) pixel = ToQColor(pixel & 0xFFFFFF ? forWhite : forBlack).rgba();
  return Picture::FromPixels(stencil.Size(), pixels);
}

}  // namespace

void Player::MoveTo(PointF point) {
  state.position = point;
  // No step is added to the path yet. The next line or curve starts a new figure with its own
  // move.
  figureOpen_ = false;
}

void Player::LinesTo(std::span<const PointF> points) {
  Path path = Path().MoveTo(state.position);
  for (const PointF point : points) path.LineTo(point);
  ContinueFigure(path);
}

void Player::CurvesTo(std::span<const PointF> points) {
  Path path = Path().MoveTo(state.position);
  // An incomplete group at the end is ignored. Of 7 points, the first 6 give two curves, and the
  // sixth becomes the current position.
  for (size_t i = 0; i + 3 <= points.size(); i += 3) path.CurveTo(points[i], points[i + 1], points[i + 2]);
  ContinueFigure(path);
}

void Player::DrawLines(std::span<const PointF> points) {
  Path path;
  for (const PointF point : points) path.LineTo(point);
  DrawOutline(path);
}

void Player::DrawCurves(std::span<const PointF> points) {
  if (points.empty()) return;
  Path path = Path().MoveTo(points[0]);
  for (size_t i = 1; i + 3 <= points.size(); i += 3) path.CurveTo(points[i], points[i + 1], points[i + 2]);
  DrawOutline(path);
}

// Draws lines that start at the current position. After `BeginPath`, adds them to the path instead.
// `logicalPath` must start with a move to the current position.
void Player::ContinueFigure(const Path& logicalPath) {
  Path rest = logicalPath;
  // The path already ends at the current position. Another move to it would split the figure, and
  // closing it would then only lead back to this point.
  if (inPath_ && figureOpen_) {
    rest.steps.erase(rest.steps.begin());
    rest.points.erase(rest.points.begin());
  }
  DrawOutline(rest);
  // This can't use `rest`, which may be empty by now. `figureOpen_` must be set after the call of
  // `DrawOutline`, which resets it.
  state.position = logicalPath.points.back();
  figureOpen_ = inPath_;
}

void Player::DrawOutline(const Path& logicalPath) {
  Path path = TransformPath(logicalPath, GetLogicalToSurface());
  if (!inPath_) return PaintPath(std::move(path), MakeSurfacePen(), nullptr);
  // The points are stored in surface coordinates, so later changes of the transforms don't affect
  // them. Steps take their points in order, so both lists must grow together.
  path_.steps.insert(path_.steps.end(), path.steps.begin(), path.steps.end());
  path_.points.insert(path_.points.end(), path.points.begin(), path.points.end());
  figureOpen_ = false;
}

void Player::DrawShape(Path logicalPath) {
  if (inPath_) return DrawOutline(logicalPath);
  logicalPath.winding = state.winding;
  PaintPath(TransformPath(std::move(logicalPath), GetLogicalToSurface()), MakeSurfacePen(), &state.brush);
}

void Player::DrawRectangle(const RectF& box, PointF cornerEllipse) {
  DrawShape(Path().AddRect(NormalizeRect(box), std::abs(cornerEllipse.x) / 2, std::abs(cornerEllipse.y) / 2));
}

void Player::DrawEllipse(const RectF& box) {
  DrawShape(Path().AddEllipse(NormalizeRect(box)));
}

void Player::DrawArc(ArcKind kind, const RectF& box, PointF from, PointF to) {
  Path path = MakeArc(box, from, to, state.clockwise);
  if (kind == ArcKind::kOpen) return DrawOutline(path);
  if (kind == ArcKind::kPie) path.LineTo({(box.left + box.right) / 2, (box.top + box.bottom) / 2});
  DrawShape(path.Close());
}

void Player::ArcTo(const RectF& box, PointF from, PointF to) {
  const Path arc = MakeArc(box, from, to, state.clockwise);
  // The line moves the current position to the start of the arc, where `CurvesTo` then begins. The
  // remaining points are used in groups of three.
  LinesTo(std::span(arc.points).first(1));
  CurvesTo(std::span(arc.points).subspan(1));
}

void Player::AngleArcTo(PointF center, double radius, double startDegrees, double sweepDegrees) {
  const RectF box(center.x - radius, center.y - radius, center.x + radius, center.y + radius);
  ContinueFigure(Path().MoveTo(state.position).ArcTo(box, startDegrees, sweepDegrees));
}

void Player::DrawPixel(PointF point, ZCOLOR color) {
  // This doesn't use `PaintPath`, so the mix mode has no effect, and the pixel is drawn even while
  // a path is being collected.
  if (!PrepareDrawing()) return;
  const Path dot =
      TransformPath(Path().MoveTo(point).LineTo({point.x + 1, point.y + 1}), GetLogicalToSurface());
  Draw_Fill(surface_, NormalizeRect({dot.points[0].x, dot.points[0].y, dot.points[1].x, dot.points[1].y}),
            color);
}

void Player::FillArea(const Path& logicalPath, const LogicalBrush& brush) {
  PaintPath(TransformPath(logicalPath, GetLogicalToSurface()), Pen{}, &brush);
}

void Player::DrawFrame(const Path& logicalPath, const LogicalBrush& brush, double thickness) {
  // A region consists of many adjacent rectangles. Only the outline of the whole region must be drawn, not
  // the edges between the rectangles.
  QRegion region;
  constexpr size_t kMaxCorners = 4096;
  // Each rectangle must consist of four consecutive points, of which the first and the third are
  // opposite corners. At most 1024 rectangles are used. They are clipped before the conversion to
  // integers, which very large coordinates would overflow.
  for (size_t i = 0; i + 4 <= std::min(logicalPath.points.size(), kMaxCorners); i += 4)
    region += QRectF(ToQt(logicalPath.points[i]), ToQt(logicalPath.points[i + 2]))
                  .intersected({-1e6, -1e6, 2e6, 2e6})
                  .toRect();
  const int step = static_cast<int>(std::clamp(thickness, 1.0, kMaxPenWidth));
  // A pixel is inside if the region also contains the pixels at a distance of `step` in all four
  // directions. If the region extends from 0 to 10 and `step` is 2, the part from 2 to 8 is
  // inside, and the frame is 2 wide. Where the region is too thin for this, it is filled
  // completely.
  const QRegion inner = region.translated(step, 0) & region.translated(-step, 0) &
                        region.translated(0, step) & region.translated(0, -step);
  Path frame;
  for (const QRect& rect : region - inner) frame.AddRect(FromQt(rect));
  FillArea(frame, brush);
}

void Player::BeginPath() {
  DiscardPath();
  inPath_ = true;
}

void Player::CloseFigure() {
  if (inPath_ && !path_.steps.empty()) path_.Close();
  figureOpen_ = false;
}

void Player::DiscardPath() {
  path_ = {};
  inPath_ = figureOpen_ = false;
}

void Player::StrokePath() {
  PaintPath(std::move(path_), MakeSurfacePen(), nullptr);
  DiscardPath();
}

void Player::FillPath() {
  // The fill rule is the one that is set now, not the one that was set when the shapes were added.
  path_.winding = state.winding;
  PaintPath(std::move(path_), Pen{}, &state.brush);
  DiscardPath();
}

void Player::StrokeAndFillPath() {
  CloseFigure();
  path_.winding = state.winding;
  PaintPath(std::move(path_), MakeSurfacePen(), &state.brush);
  DiscardPath();
}

Pen Player::MakeSurfacePen() const {
  Pen pen = state.pen.pen;
  const QTransform toSurface = GetLogicalToSurface();
  // This is the length of a horizontal logical unit on the surface, which stays correct if the
  // coordinates are rotated.
  const double width = pen.width * std::hypot(toSurface.m11(), toSurface.m12());
  const double thinnest =
      (surface_->isPrinter ? 1.0 * surface_->resolution / kPixelsPerInch / 4 : 1) / surface_->DeviceScale();
  // A width of 0 is passed on unchanged, and others are at least `thinnest`. On a screen with a
  // device scale of 2, this is 0.5, so a width of 0.3 becomes 0.5.
  pen.width = pen.width == 0 ? 0 : width > thinnest ? std::min(width, kMaxPenWidth) : thinnest;
  pen.color = ApplyMixMode(pen.color);
  return pen;
}

// Returns the color in which to draw a pen or brush. Printers can't combine a color with what is already on
// the page, so in most modes, the color simply replaces the background. Returns kNoColor if the background
// would remain unchanged.
ZCOLOR Player::ApplyMixMode(ZCOLOR color) const {
  enum Mix : uint32_t { kAllBlack = 1, kInverse = 4, kAnd = 9, kLeave = 11, kOr = 15, kAllWhite = 16 };
  // kNoColor must be handled first. The modes below would otherwise turn it into a visible color.
  if (color == kNoColor || state.mixMode == kLeave) return kNoColor;
  if ((state.mixMode == kAnd && color == kWhite) || (state.mixMode == kOr && color == kBlack))
    return kNoColor;
  if (state.mixMode == kInverse) return color ^ kWhite;
  return state.mixMode == kAllBlack ? kBlack : state.mixMode == kAllWhite ? kWhite : color;
}

void Player::PaintPath(Path surfacePath, const Pen& anyPen, const LogicalBrush* logical) {
  Pen pen = anyPen;
  Brush brush = logical ? logical->brush : Brush{};
  brush.color = ApplyMixMode(brush.color);
  // The stencil is colored only now, so that it follows changes of the text and background color
  // after the brush was selected.
  if (logical && logical->stencil)
    brush.pattern = ColorStencil(logical->stencil, state.textColor, state.background);
  // Because this comes before `PrepareDrawing`, an invisible shape doesn't cause the pending layer
  // to be drawn, and the layer can still be the mask for the next bitmap.
  if (surfacePath.points.empty() || (pen.color == kNoColor && brush.color == kNoColor && !brush.pattern))
    return;
  if (!PrepareDrawing()) return;
  AlignWithPixels(surface_, &surfacePath, &pen);
  const auto draw = [&](const Pen& outline, const Brush& inside) {
    if (timeLimit_.IsLimited())
      DrawPathInPieces(surface_, surfacePath, outline, inside, [this] { return !timeLimit_.IsExpired(); });
    else
      Draw_Path(surface_, surfacePath, outline, inside);
  };
  // In opaque mode, the gaps between the hatch lines show the background color, so it is painted
  // first and without an outline. The mix mode isn't applied to it.
  if (brush.hatch != Hatch::kNone && state.opaque) draw({}, {state.background});
  draw(pen, brush);
}

}  // namespace desk::metafile
