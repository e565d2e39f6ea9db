// Draws lines, rectangles and paths, and limits drawing to a clip.
#include <QPainterPath>
#include <numbers>

#include "platform/desk/desktop.h"
#include "platform/desk/drawing.h"
#include "platform/desk/drawing/surface.h"
#include "platform/desk/qt_interop.h"

namespace desk {
namespace {

// Walks through the steps and takes each step's points from the front of the remaining ones: one
// for a move or a line, three for a curve, none for a close. A path with the steps move, curve and
// close therefore uses up 1 + 3 + 0 = 4 points.
QPainterPath ToQt(const Path& path) {
  QPainterPath result;
  result.setFillRule(path.winding ? Qt::WindingFill : Qt::OddEvenFill);
  std::span<const PointF> points = path.points;
  for (const Path::Step step : path.steps) {
    const size_t count = step == Path::Step::kCurve ? 3 : step == Path::Step::kClose ? 0 : 1;
    // Ends the conversion at a step that lacks points, so that the indexes below can't go past the
    // end. The steps before it are kept.
    if (count > points.size()) break;
    if (step == Path::Step::kMove) result.moveTo(desk::ToQt(points[0]));
    if (step == Path::Step::kLine) result.lineTo(desk::ToQt(points[0]));
    if (step == Path::Step::kCurve)
      result.cubicTo(desk::ToQt(points[0]), desk::ToQt(points[1]), desk::ToQt(points[2]));
    if (step == Path::Step::kClose) result.closeSubpath();
    points = points.subspan(count);
  }
  return result;
}

// Returns the width of a screen pixel in device pixels. For a printer, this is more than one.
double GetScreenPixelSize(const Surface& surface) {
  // The factor 1.0 keeps the fraction of the quotient even if both values are integers.
  return surface.isPrinter ? 1.0 * surface.resolution / kPixelsPerInch : 1;
}

QPen ToQtPen(const Surface& surface, const Pen& pen) {
  if (GetOpacity(pen.color) == 0) return Qt::NoPen;
  // The numeric values of the enumerators are the indexes into these three tables. Their order
  // must match the enumerations, and a new enumerator needs an entry here.
  constexpr Qt::PenStyle kStyles[] = {Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::DashDotLine,
                                      Qt::DashDotDotLine};
  constexpr Qt::PenCapStyle kCaps[] = {Qt::FlatCap, Qt::SquareCap, Qt::RoundCap};
  constexpr Qt::PenJoinStyle kJoins[] = {Qt::MiterJoin, Qt::BevelJoin, Qt::RoundJoin};
  const double width = pen.width > 0 ? pen.width : GetScreenPixelSize(surface) / surface.DeviceScale();
  return {ToQColor(pen.color), width, kStyles[static_cast<int>(pen.dashes)], kCaps[static_cast<int>(pen.cap)],
          kJoins[static_cast<int>(pen.join)]};
}

// A pattern takes precedence over the color and the hatch, so it is used even if the color is
// fully transparent.
QBrush ToQtBrush(const Surface& surface, const Brush& brush) {
  if (brush.pattern) return ToImage(brush.pattern);
  if (GetOpacity(brush.color) == 0) return Qt::NoBrush;
  constexpr Qt::BrushStyle kStyles[] = {Qt::SolidPattern,     Qt::HorPattern,   Qt::VerPattern,
                                        Qt::FDiagPattern,     Qt::BDiagPattern, Qt::CrossPattern,
                                        Qt::DiagCrossPattern, Qt::Dense5Pattern};
  QBrush result(ToQColor(brush.color), kStyles[static_cast<int>(brush.hatch)]);
  // Enlarges the hatch on a printer, where a screen pixel covers several device pixels. On other
  // surfaces, the factor is 1.
  if (brush.hatch != Hatch::kNone)
    result.setTransform(QTransform::fromScale(GetScreenPixelSize(surface), GetScreenPixelSize(surface)));
  return result;
}

// The condition is negated so that a rectangle with a NaN size counts as empty too, just like one
// with a negative size.
bool IsEmpty(const RectF& rect) {
  return !(rect.Width() > 0 && rect.Height() > 0);
}

// Intersects with the existing clip, so the visible area can only shrink. Only a surface that has
// no clip yet takes over the path as it is.
void NarrowClip(Surface& surface, const QPainterPath& path) {
  surface.painter.setClipPath(path, surface.painter.hasClipping() ? Qt::IntersectClip : Qt::ReplaceClip);
}

// Removes the parts of a line whose coordinate on one axis is less than `min` or greater than `max`. `from`
// and `to` are the coordinates of the line's ends on this axis. Returns false if no part of the line remains.
bool CutLine(QLineF* line, double from, double to, double min, double max) {
  // A line that just touches a boundary is kept. After this check, a line with equal coordinates
  // must lie between `min` and `max`, so `end` never divides by zero for it.
  if (std::max(from, to) < min || std::min(from, to) > max) return false;
  // Keeps an end that is within the limits exactly as it is, and otherwise calculates the point
  // where the line crosses the limit. For a line from -10 to 30 and limits of 0 and 20, the new
  // ends are at (0 + 10) / 40 = 0.25 and (20 + 10) / 40 = 0.75 of its length.
  const auto end = [&](double place, QPointF point) {
    const double side = std::clamp(place, min, max);
    return side == place ? point : line->pointAt((side - from) / (to - from));
  };
  // Both ends are calculated from the original line before `setPoints` changes it.
  line->setPoints(end(from, line->p1()), end(to, line->p2()));
  return true;
}

// The second cut works on the result of the first one. If only the second one fails, the line has
// already been shortened, so callers must not use it after a result of false.
bool CutLineToRect(const QRectF& area, QLineF* line) {
  return CutLine(line, line->x1(), line->x2(), area.left(), area.right()) &&
         CutLine(line, line->y1(), line->y2(), area.top(), area.bottom());
}

// The margin is in drawing units. It moves the ends of cut lines so far outside the clip that the
// caps of moderately wide pens don't reach into it.
QRectF GetVisibleAreaWithMargin(ZDC surface) {
  constexpr double kMargin = 1000;
  return ToQt(RectF(Draw_ClipBounds(surface))).adjusted(-kMargin, -kMargin, kMargin, kMargin);
}

// Removes the parts of a dashed line that are far outside the visible area. Otherwise, Qt would calculate
// every dash there, and there may be millions.
QPainterPath RemoveFarLines(ZDC surface, const QPainterPath& shape) {
  const QRectF area = GetVisibleAreaWithMargin(surface);
  // The control points enclose all curves, so if they are inside the area, the whole shape is. It
  // then keeps its curves and the corners between its lines.
  if (area.contains(shape.controlPointRect())) return shape;
  QPainterPath rest;
  // Curves become short straight lines here. Each remaining line becomes a figure of its own,
  // because its neighbors may have been shortened or dropped.
  for (const QPolygonF& figure : shape.toSubpathPolygons()) {
    for (qsizetype i = 1; i < figure.size(); ++i) {
      QLineF line(figure[i - 1], figure[i]);
      if (!CutLineToRect(area, &line)) continue;
      rest.moveTo(line.p1());
      rest.lineTo(line.p2());
    }
  }
  return rest;
}

// Estimates the effort of drawing a shape: the total length of all visible lines. The time that Qt needs
// grows with the square of this length. Wide pens also have to draw the corners between lines, so the width
// of the pen is added for each change of direction. Lines that are only one pixel wide count much less,
// because Qt draws them quickly.
class EffortEstimate {
 public:
  // A pen width of 0 stands for filling, where lines count in full. The reduced share is for pens
  // of up to one device pixel: at a scale of 2, a pen of 0.5 units is one pixel wide, so 1000
  // units of its lines count as only 5.
  explicit EffortEstimate(ZDC surface, double penWidth = 0)
      : area_(GetVisibleAreaWithMargin(surface)),
        penWidth_(penWidth),
        share_(penWidth > 0 && penWidth * surface->DeviceScale() <= 1 ? 0.005 : 1) {}

  // Lines must be passed in the order in which they are drawn, because each is compared with the
  // direction of the one before. A turn from (1, 0) to (0, 1) has a size of 1 + 1 = 2 and so adds
  // twice the pen width. Lines outside the area add nothing, but still update the direction. A
  // line without length keeps the previous direction.
  double Estimate(QLineF line) {
    const double length = line.length();
    const QPointF direction = length > 0 ? (line.p2() - line.p1()) / length : direction_;
    const double turn = (direction - std::exchange(direction_, direction)).manhattanLength();
    return CutLineToRect(area_, &line) ? share_ * (line.length() + penWidth_ * turn) : 0;
  }
  double Estimate(const QList<QPolygonF>& figures) {
    double effort = 0;
    for (const QPolygonF& figure : figures)
      for (qsizetype i = 1; i < figure.size(); ++i) effort += Estimate({figure[i - 1], figure[i]});
    return effort;
  }

 private:
  const QRectF area_;
  const double penWidth_, share_;
  // The direction of the previous line as a vector of length 1. It is zero before the first line,
  // which therefore also counts as a turn.
  QPointF direction_;
};

constexpr size_t kFewPoints = 16;       // paths with this many points or fewer are always drawn quickly
constexpr double kMaxEffort = 100'000;  // the estimate at which drawing takes a few tenths of a second

// Collects lines until their estimate reaches the limit, strokes them, and then asks whether to go
// on. As the time grows with the square of the length, ten pieces take about a tenth of the time
// of the whole. After a stop, the pieces drawn so far remain visible. The pen is a copy because
// its dash offset changes on the way.
void StrokeInPieces(ZDC surface, const QList<QPolygonF>& figures, QPen pen,
                    const std::function<bool()>& shouldContinue) {
  EffortEstimate effort(surface, pen.widthF());
  QPainterPath piece;
  double sum = 0;
  const auto draw = [&] {
    surface->painter.strokePath(pen.style() == Qt::SolidLine ? piece : RemoveFarLines(surface, piece), pen);
    piece = {};
    sum = 0;
  };
  for (const QPolygonF& figure : figures) {
    // Each figure starts with a fresh dash pattern, but the offset applies to a whole piece. So
    // the rest of the previous figure has to be drawn before the offset is reset.
    if (pen.dashOffset() > 0) {
      draw();
      pen.setDashOffset(0);
    }
    double passed = 0;
    piece.moveTo(figure[0]);
    for (qsizetype i = 1; i < figure.size(); ++i) {
      const QLineF line(figure[i - 1], figure[i]);
      piece.lineTo(figure[i]);
      passed += line.length();
      sum += effort.Estimate(line);
      if (sum < kMaxEffort) continue;
      draw();
      if (!shouldContinue()) return;
      // Lets the next piece continue the dash pattern where this one ends. Qt measures the offset
      // in pen widths: after 300 units with a pen of width 2, it is 150.
      if (pen.style() != Qt::SolidLine) pen.setDashOffset(passed / pen.widthF());
      // The next piece starts where this one ended, or the line between them would be missing.
      piece.moveTo(figure[i]);
    }
  }
  // Draws the lines left over since the limit was last reached.
  draw();
}

// Limits a polygon to the area between the x coordinates `from` and `to`. Points outside are moved to the
// nearer of these two boundaries, so that the area in between remains the same. The result has its x and y
// coordinates swapped. To cut out a tile, call the function a second time with the y coordinates of the tile,
// which also swaps the coordinates back.
QPolygonF LimitToStrip(const QPolygonF& figure, double from, double to) {
  QPolygonF cut;
  // Starting with the last point includes the line that closes the polygon. The polygon must not
  // be empty.
  QPointF last = figure.last();
  for (const QPointF point : figure) {
    const bool isForwards = last.x() < point.x();
    // The boundaries are visited in the order in which the line crosses them, so that the added
    // points are in order too. With boundaries at 0 and 10, a line from x = -5 to x = 15 gets
    // points at 0.25 and 0.75 of its length.
    for (const double edge : {isForwards ? from : to, isForwards ? to : from}) {
      // For a line with a constant x, the division gives infinity or NaN. Neither passes the check
      // below, so no point is added.
      const double part = (edge - last.x()) / (point.x() - last.x());
      if (part > 0 && part < 1) cut << QPointF(last.y() + part * (point.y() - last.y()), edge);
    }
    cut << QPointF(point.y(), std::clamp(point.x(), from, to));
    last = point;
  }
  return cut;
}

// Cuts the figures into columns first and then each column into tiles, so that a tile only has to
// deal with the lines of its own column. `shouldContinue` is asked before each tile, and tiles
// that are already filled remain.
void FillInTiles(ZDC surface, const QList<QPolygonF>& figures, Qt::FillRule rule, const QBrush& brush,
                 const std::function<bool()>& shouldContinue) {
  constexpr double kWidth = 32, kHeight = 256;
  const RectF clip = Draw_ClipBounds(surface);
  for (double x = clip.left; x < clip.right; x += kWidth) {
    QList<QPolygonF> column;
    // Tiles must end at pixel boundaries, because with antialiasing, seams would show between them
    // otherwise. Neighbors calculate their common edge from the same coordinate, so there is
    // neither a gap nor an overlap.
    const double left = Draw_SnapToPixel(surface, {x, 0}).x,
                 right = Draw_SnapToPixel(surface, {x + kWidth, 0}).x;
    // Figures entirely beside the column would collapse into a line without any area, so they are
    // skipped.
    for (const QPolygonF& figure : figures)
      if (const QRectF box = figure.boundingRect(); box.left() < right && box.right() > left)
        column << LimitToStrip(figure, left, right);
    for (double y = clip.top; y < clip.bottom; y += kHeight) {
      if (!shouldContinue()) return;
      QPainterPath tile;
      tile.setFillRule(rule);
      for (const QPolygonF& figure : column)
        tile.addPolygon(LimitToStrip(figure, Draw_SnapToPixel(surface, {0, y}).y,
                                     Draw_SnapToPixel(surface, {0, y + kHeight}).y));
      surface->painter.fillPath(tile, brush);
    }
  }
}

}  // namespace

Path& Path::MoveTo(PointF point) {
  steps.push_back(Step::kMove);
  points.push_back(point);
  return *this;
}

// The first step of a path is turned into a move, so callers can build a path from `LineTo` alone.
Path& Path::LineTo(PointF point) {
  steps.push_back(steps.empty() ? Step::kMove : Step::kLine);
  points.push_back(point);
  return *this;
}

// Adds three points for a single step, as `ToQt` expects. Unlike `LineTo`, it doesn't begin a
// figure, so the start of the curve must already have been set.
Path& Path::CurveTo(PointF firstControl, PointF secondControl, PointF end) {
  steps.push_back(Step::kCurve);
  points.insert(points.end(), {firstControl, secondControl, end});
  return *this;
}

Path& Path::Close() {
  steps.push_back(Step::kClose);
  return *this;
}

// Approximates the arc with one cubic curve for every 90 degrees or part of them: a sweep of 100
// degrees becomes two curves of 50 degrees each. Angles start at the right end of the ellipse, and
// positive ones run counterclockwise on the screen. A sweep of zero only adds the starting point.
Path& Path::ArcTo(const RectF& box, double startDegrees, double sweepDegrees) {
  if (!std::isfinite(sweepDegrees)) return *this;
  constexpr double kRadians = std::numbers::pi / 180;
  const double sweep = std::clamp(sweepDegrees, -360.0, 360.0);
  const int pieces = static_cast<int>(std::ceil(std::abs(sweep) / 90));
  const double turn = pieces > 0 ? sweep * kRadians / pieces : 0;
  // Returns a point on the ellipse, moved along the tangent by `along`.
  const auto at = [&](double angle, double along) -> PointF {
    return {box.left + box.Width() / 2 * (1 + std::cos(angle) - along * std::sin(angle)),
            box.top + box.Height() / 2 * (1 - std::sin(angle) - along * std::cos(angle))};
  };

  double angle = startDegrees * kRadians;
  // Connects the arc to an open figure with a straight line. `AddRect` relies on this for its
  // sides.
  if (steps.empty() || steps.back() == Step::kClose)
    MoveTo(at(angle, 0));
  else
    LineTo(at(angle, 0));
  // The distance of the control points from the ends of a piece, relative to the radius. For 90
  // degrees, it is about 0.552. It is negative for a clockwise turn, so the same formula works in
  // both directions.
  const double handle = 4.0 / 3 * std::tan(turn / 4);
  for (int piece = 0; piece < pieces; ++piece, angle += turn)
    CurveTo(at(angle, handle), at(angle + turn, -handle), at(angle + turn, 0));
  return *this;
}

// The radii are limited so that opposite corners can't overlap. With a width of 40 and an
// `xRadius` of 30, the corner ellipses are min(60, 40) = 40 wide, and the arcs meet in the middle.
Path& Path::AddRect(const RectF& rect, double xRadius, double yRadius) {
  const auto [left, top, right, bottom] = rect;
  const double width = std::min(2 * xRadius, rect.Width());
  const double height = std::min(2 * yRadius, rect.Height());
  if (width <= 0 || height <= 0)
    return AddPolygon({{{left, top}, {right, top}, {right, bottom}, {left, bottom}}});
  // Runs clockwise from the left side. The straight sides aren't added here, because each `ArcTo`
  // first draws a line to its own start.
  return MoveTo({left, top + height / 2})
      .ArcTo({left, top, left + width, top + height}, 180, -90)
      .ArcTo({right - width, top, right, top + height}, 90, -90)
      .ArcTo({right - width, bottom - height, right, bottom}, 0, -90)
      .ArcTo({left, bottom - height, left + width, bottom}, 270, -90)
      .Close();
}

// The explicit move keeps `ArcTo` from connecting the ellipse to a figure that is still open.
Path& Path::AddEllipse(const RectF& box) {
  return MoveTo({box.right, box.top + box.Height() / 2}).ArcTo(box, 0, -360).Close();
}

Path& Path::AddPolygon(std::span<const PointF> corners) {
  if (corners.empty()) return *this;
  MoveTo(corners[0]);
  for (const PointF corner : corners.subspan(1)) LineTo(corner);
  return Close();
}

void Draw_Clip(ZDC surface, const RectF& rect) {
  if (!surface) return;
  QPainter& painter = surface->painter;
  const Qt::ClipOperation operation = painter.hasClipping() ? Qt::IntersectClip : Qt::ReplaceClip;
  // An empty rectangle hides everything that is drawn afterwards, instead of leaving the clip as
  // it was.
  if (IsEmpty(rect)) return painter.setClipRect(QRect(), operation);
  painter.setClipRect(surface->lines ? ToQt(rect) : surface->SnapToPixels(ToQt(rect)), operation);
}

void Draw_Clip(ZDC surface, const Path& path) {
  if (surface) NarrowClip(*surface, ToQt(path));
}

// Qt can't subtract from a clip directly. So the hole is cut out of the clip's bounds, and the
// result is intersected with the clip, which thereby keeps its exact shape.
void Draw_ExcludeFromClip(ZDC surface, const RectF& rect) {
  if (!surface || IsEmpty(rect)) return;
  QPainterPath all, hole;
  all.addRect(ToQt(Draw_ClipBounds(surface)));
  hole.addRect(surface->SnapToPixels(ToQt(rect)));
  NarrowClip(*surface, all.subtracted(hole));
}

void Draw_Fill(ZDC surface, const RectF& rect, ZCOLOR color) {
  if (!surface || IsEmpty(rect) || GetOpacity(color) == 0) return;
  if (!surface->lines) return surface->painter.fillRect(surface->SnapToPixels(ToQt(rect)), ToQColor(color));
  // Records only the part inside the clip's bounds, whereas `RecordOperation` would write the
  // corners of the whole rectangle.
  if (const QRectF part = ToQt(rect) & surface->painter.clipBoundingRect(); !part.isEmpty())
    surface->RecordOperation("fill", part, ColorName(color));
}

void Draw_Fill(ZDC surface, const RectF& rect, const Brush& brush) {
  if (!brush.pattern && brush.hatch == Hatch::kNone) return Draw_Fill(surface, rect, brush.color);
  if (!surface || IsEmpty(rect)) return;
  if (surface->RecordOperation(brush.pattern ? "pattern" : "hatch", ToQt(rect),
                               brush.pattern ? "" : ColorName(brush.color)))
    return;
  surface->painter.fillRect(surface->SnapToPixels(ToQt(rect)), ToQtBrush(*surface, brush));
}

void Draw_Frame(ZDC surface, const RectF& rect, ZCOLOR color, double thickness) {
  if (!surface || IsEmpty(rect) || surface->RecordOperation("frame", ToQt(rect), ColorName(color))) return;
  // All four sides must have the same thickness in device pixels.
  const double scale = surface->DeviceScale();
  // Rounds down unless the fraction is at least 0.75, but never below one pixel. A thickness of 1
  // is one device pixel at a scale of 1.5, and two at 1.75.
  const double bar = std::max(std::floor(thickness * scale + 0.25), 1.0) / scale;
  const QRectF box = surface->SnapToPixels(ToQt(rect));
  const double left = box.left(), top = box.top(), right = box.right(), bottom = box.bottom();
  // The bars would leave no space between them, so the frame is a filled rectangle.
  if (2 * bar >= box.width() || 2 * bar >= box.height()) return Draw_Fill(surface, rect, color);
  Draw_Fill(surface, {left, top, right, top + bar}, color);
  Draw_Fill(surface, {left, bottom - bar, right, bottom}, color);
  // The sides only fill the space between the upper and lower bar. If they overlapped, the corners
  // of a translucent frame would be painted twice.
  Draw_Fill(surface, {left, top + bar, left + bar, bottom - bar}, color);
  Draw_Fill(surface, {right - bar, top + bar, right, bottom - bar}, color);
}

void Draw_Line(ZDC surface, PointF from, PointF to, const Pen& pen) {
  if (!surface) return;
  QLineF line(ToQt(from), ToQt(to));
  if (surface->RecordOperationAt("line", QRectF(line.p1(), line.p2()), {line.p1(), line.p2()},
                                 ColorName(pen.color)))
    return;

  QPen stroke = ToQtPen(*surface, pen);
  // Horizontal and vertical lines are aligned with the pixels, because antialiasing would blur
  // their edges otherwise. Slanted lines stay where they are.
  if (from.x == to.x || from.y == to.y) {
    const double scale = surface->DeviceScale();
    const double width = std::max(std::floor(stroke.widthF() * scale + 0.25), 1.0) / scale;
    const QPointF half = from.y == to.y ? QPointF(0, width / 2) : QPointF(width / 2, 0);
    // Snaps the edge of the line rather than its center. At a scale of 1, a horizontal line at y =
    // 10 with a width of 1 has its upper edge at 9.5, which is rounded to 10. The center moves to
    // 10.5, and the line fills exactly one row of pixels.
    const auto snap = [&](QPointF point) {
      return surface->SnapToPixels(QRectF(point - half, QSizeF(1, 1))).topLeft() + half;
    };
    line = {snap(line.p1()), snap(line.p2())};
    stroke.setWidthF(width);
  }
  const PainterState state(surface->painter);
  surface->painter.setRenderHint(QPainter::Antialiasing);
  QPainterPath path(line.p1());
  path.lineTo(line.p2());
  surface->painter.strokePath(path, stroke);
}

void Draw_Path(ZDC surface, const Path& path, const Pen& pen, const Brush& brush) {
  if (!surface) return;
  const QPainterPath shape = ToQt(path);
  if (surface->lines && surface->RecordOperation("path", shape.boundingRect())) return;
  QPainter& painter = surface->painter;
  const PainterState state(painter);
  painter.setRenderHint(QPainter::Antialiasing);
  if (pen.dashes == Dashes::kSolid) {
    painter.setPen(ToQtPen(*surface, pen));
    painter.setBrush(ToQtBrush(*surface, brush));
    return painter.drawPath(shape);
  }
  // Only the outline may lose its far lines. The fill needs the complete shape, or its area would
  // change.
  painter.fillPath(shape, ToQtBrush(*surface, brush));
  painter.strokePath(RemoveFarLines(surface, shape), ToQtPen(*surface, pen));
}

// Estimates outline and fill separately, because a path may be slow in only one of them. Only the
// slow part is drawn in pieces, and `Draw_Path` draws the other. The fill comes first so that the
// outline lies on top of it.
void DrawPathInPieces(ZDC surface, const Path& path, const Pen& pen, const Brush& brush,
                      const std::function<bool()>& shouldContinue) {
  if (!surface || surface->lines || path.points.size() <= kFewPoints)
    return Draw_Path(surface, path, pen, brush);
  const QPen stroke = ToQtPen(*surface, pen);
  const QBrush fill = ToQtBrush(*surface, brush);
  const QList<QPolygonF> figures = ToQt(path).toSubpathPolygons();
  const bool isLong =
      stroke.style() != Qt::NoPen && EffortEstimate(surface, stroke.widthF()).Estimate(figures) > kMaxEffort;
  const bool isDense = fill.style() != Qt::NoBrush && EffortEstimate(surface).Estimate(figures) > kMaxEffort;
  if (!isLong && !isDense) return Draw_Path(surface, path, pen, brush);
  const PainterState state(surface->painter);
  surface->painter.setRenderHint(QPainter::Antialiasing);
  if (isDense)
    FillInTiles(surface, figures, path.winding ? Qt::WindingFill : Qt::OddEvenFill, fill, shouldContinue);
  else
    Draw_Path(surface, path, {}, brush);
  if (isLong)
    StrokeInPieces(surface, figures, stroke, shouldContinue);
  else
    Draw_Path(surface, path, pen, {});
}

// Counts all visible lines in full, as for a fill, whatever pen is used later. The limit is
// 200,000, twice the one at which `DrawPathInPieces` starts to divide a path.
bool IsSlowToDraw(ZDC surface, const Path& path) {
  return path.points.size() > kFewPoints &&
         EffortEstimate(surface).Estimate(ToQt(path).toSubpathPolygons()) > 2 * kMaxEffort;
}

}  // namespace desk
