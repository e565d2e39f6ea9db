// The `Player` functions for coordinates, clipping, and the table of objects (pens, brushes, fonts and
// regions).
#include "platform/desk/metafile/player.h"

#include <QPolygonF>

#include "platform/desk/drawing/surface.h"
#include "platform/desk/metafile.h"
#include "platform/desk/qt_interop.h"
#include "platform/metafile_header.h"

namespace desk::metafile {
namespace {

// Saves beyond this number are ignored, so a metafile can't use up memory with them.
constexpr size_t kMaxSaves = 1024;
// Further shapes are left out, which makes the clip larger than requested but keeps its cost
// bounded.
constexpr qsizetype kMaxClipShapes = 64;
// If the shape of a clip has more lines and curves than this, its bounding rectangle is used instead.
constexpr size_t kMaxClipSteps = 512;
constexpr double kReach = 1e6;  // Qt is slow or makes mistakes with larger coordinates

// The time that is left for all metafiles together. Only set while a `SharedTimeLimit` exists.
std::optional<uint64_t> sharedMilliseconds;

// NaN needs its own case because `std::clamp` would return it unchanged. Infinite values end up at
// the limits.
double LimitCoordinate(double value) {
  return std::isnan(value) ? 0 : std::clamp(value, -kReach, kReach);
}

// A path without points gives an empty rectangle at (0, 0), which `CombineSurfaceClip` uses to
// hide everything.
RectF GetBounds(const Path& path) {
  QPolygonF points;
  for (const PointF point : path.points) points << ToQt(point);
  const QRectF bounds = points.boundingRect();
  return {bounds.left(), bounds.top(), bounds.right(), bounds.bottom()};
}

void Append(Path* path, const Path& more) {
  path->steps.insert(path->steps.end(), more.steps.begin(), more.steps.end());
  path->points.insert(path->points.end(), more.points.begin(), more.points.end());
}

// The first edge has to be horizontal: (0,0), (9,0), (9,5), (0,5) is accepted, but the same
// rectangle starting with a vertical edge isn't. It then stays an ordinary shape, which clips the
// same area with more work.
bool IsAxisParallelRectangle(const Path& path) {
  const std::vector<PointF>& p = path.points;
  return p.size() == 4 && path.steps.size() == 5 && p[0].y == p[1].y && p[1].x == p[2].x &&
         p[2].y == p[3].y && p[3].x == p[0].x;
}

// A missing box means no restriction, so the first rectangle becomes the box. Rectangles that
// don't overlap leave left greater than right: 0 to 10 and 20 to 30 give 20 to 10. Narrowing it
// further can't make it valid again.
void NarrowBox(Clip* clip, const RectF& rect) {
  const RectF box = clip->box.value_or(rect);
  clip->box = {std::max(box.left, rect.left), std::max(box.top, rect.top), std::min(box.right, rect.right),
               std::min(box.bottom, rect.bottom)};
}

}  // namespace

// The style packs three numbers: 0x2201 has kind 1, cap 2 (flat) and join 2 (miter). The cast for
// the kinds 0 to 4 relies on `Dashes` having the same order. Unknown kinds give a solid line, and
// unknown caps and joins are round.
LogicalPen LogicalPen::FromStyle(uint32_t style, double width, uint32_t color) {
  constexpr uint32_t kLastDashed = 4, kNull = 5, kOwnDashes = 7, kAlternate = 8;
  const uint32_t kind = style & 0xF, cap = style >> 8 & 0xF, join = style >> 12 & 0xF;
  return {{.color = kind == kNull ? kNoColor : DecodeColor(color),
           .width = std::abs(width),
           .dashes = kind <= kLastDashed  ? static_cast<Dashes>(kind)
                     : kind == kOwnDashes ? Dashes::kDash
                     : kind == kAlternate ? Dashes::kDot
                                          : Dashes::kSolid,
           .cap = cap == 1   ? LineCap::kSquare
                  : cap == 2 ? LineCap::kFlat
                             : LineCap::kRound,
           .join = join == 1   ? LineJoin::kBevel
                   : join == 2 ? LineJoin::kMiter
                               : LineJoin::kRound}};
}

// Hatches are shifted by one because 0 stands for `Hatch::kNone`. A hatch number of 6 or more, or
// any other style except the null brush, gives a plain color.
LogicalBrush LogicalBrush::FromStyle(uint32_t style, uint32_t color, uint32_t hatch) {
  constexpr uint32_t kNull = 1, kHatched = 2, kHatches = 6;
  if (style == kNull) return {Brush{}};
  return {{DecodeColor(color),
           style == kHatched && hatch < kHatches ? static_cast<Hatch>(hatch + 1) : Hatch::kNone}};
}

// Zero leaves `end_` unset, so there is no limit even while a shared one exists. Otherwise the
// shorter time counts: 1000 ms with 300 ms left in total end after 300 ms.
TimeLimit::TimeLimit(uint32_t milliseconds) : start_(platform::GetMonotonicMilliseconds()) {
  if (milliseconds) end_ = start_ + std::min<uint64_t>(milliseconds, sharedMilliseconds.value_or(UINT32_MAX));
}

// Metafiles without a limit aren't charged to the shared time.
TimeLimit::~TimeLimit() {
  if (IsLimited()) SharedTimeLimit::AddSpentTime(platform::GetMonotonicMilliseconds() - start_);
}

// Two states are saved. The outer one keeps the settings of the caller, and the inner one has just
// the area as its clip, so that returning to it removes the clip of the metafile but not the area.
Player::Player(ZDC surface, const RectF& area, const Device& device, const TimeLimit& timeLimit)
    : surface_(surface), area_(area), unitsPerInch_(device.unitsPerInch), timeLimit_(timeLimit) {
  SetFrame(device.frame);
  Draw_Save(surface_);
  // All shapes are drawn with antialiasing. If it were switched on and off for each shape, Qt would calculate
  // the clip again every time.
  surface_->painter.setRenderHint(QPainter::Antialiasing);
  Draw_Clip(surface_, area_);
  Draw_Save(surface_);  // restored each time the clip of the metafile changes
}

// The pending layer has to come first, while its clip is still in place. The two restores match
// the constructor, because `PrepareDrawing` follows its restore with a new save.
Player::~Player() {
  DrawPendingLayer();
  Draw_Restore(surface_);
  Draw_Restore(surface_);
}

void Player::Save() {
  if (saved_.size() < kMaxSaves) saved_.push_back(state);
}

// Negative numbers count back from the latest save, positive ones from the first. With three
// saves, -1 and 3 both mean the last one. Zero and numbers out of range are ignored. The restored
// state and all later ones are removed.
void Player::Restore(int32_t stateIndex) {
  const int64_t index = stateIndex < 0 ? std::ssize(saved_) + stateIndex : stateIndex - 1;
  if (index < 0 || index >= std::ssize(saved_)) return;
  // This must precede the assignment, since the pending layer still belongs to the old clip.
  OnClipChanged();
  state = saved_[index];
  saved_.resize(index);
}

// An empty frame would cause a division by zero, so the previous mapping stays. Qt applies the
// factors from left to right: with a frame from 10 to 110 and an area from 0 to 200, x = 60 moves
// to 50 and is scaled to 100.
void Player::SetFrame(const RectF& frame) {
  if (frame.Width() == 0 || frame.Height() == 0) return;
  deviceToSurface_ = QTransform::fromTranslate(-frame.left, -frame.top) *
                     QTransform::fromScale(area_.Width() / frame.Width(), area_.Height() / frame.Height()) *
                     QTransform::fromTranslate(area_.left, area_.top);
}

// The modes 2 to 6 have a fixed size and a y axis that points up, hence the negative extent. In
// mode 2, 254 units are one inch, so 127 units become 48 at 96 units per inch. The two modes after
// them keep the current extents until a record changes them.
void Player::SetMapMode(uint32_t mode) {
  constexpr double kUnitsPerInch[] = {254, 2540, 100, 1000, 1440};  // for the map modes 2 to 6
  if (mode < kPixels || mode > kAnisotropic) return;
  state.mapMode = mode;
  if (mode == kPixels) state.windowExtent = state.viewportExtent = {1, 1};
  if (mode == kPixels || mode > kTwips) return;
  const double units = kUnitsPerInch[mode - kPixels - 1];
  state.windowExtent = {units, units};
  state.viewportExtent = {unitsPerInch_.x(), -unitsPerInch_.y()};
}

// Fixed modes ignore new extents. `std::isnormal` rejects zero, infinite and NaN values, so
// `GetLogicalToDevice` can divide by the extent.
void Player::SetWindowExtent(QPointF extent) {
  if (state.mapMode >= kIsotropic && std::isnormal(extent.x() * extent.y())) state.windowExtent = extent;
}

void Player::SetViewportExtent(QPointF extent) {
  if (state.mapMode >= kIsotropic && std::isnormal(extent.x() * extent.y())) state.viewportExtent = extent;
}

QTransform Player::GetLogicalToDevice() const {
  double x = state.viewportExtent.x() / state.windowExtent.x();
  double y = state.viewportExtent.y() / state.windowExtent.y();
  if (state.mapMode == kIsotropic) {
    const double least = std::min(std::abs(x), std::abs(y));
    x = std::copysign(least, x);
    y = std::copysign(least, y);
  }
  return state.world * QTransform(x, 0, 0, y, state.viewportOrigin.x() - x * state.windowOrigin.x(),
                                  state.viewportOrigin.y() - y * state.windowOrigin.y());
}

Path Player::TransformPath(Path path, const QTransform& transform) {
  for (PointF& point : path.points) {
    const QPointF mapped = transform.map(ToQt(point));
    point = {LimitCoordinate(mapped.x()), LimitCoordinate(mapped.y())};
  }
  return path;
}

// Pens, brushes and fonts become part of the state, so later changes to the object table don't
// affect them. A region isn't kept as an object: it replaces the clip at once, using the current
// mapping.
void Player::Select(const Object& object) {
  if (const auto* pen = std::get_if<LogicalPen>(&object)) state.pen = *pen;
  if (const auto* brush = std::get_if<LogicalBrush>(&object)) state.brush = *brush;
  if (const auto* font = std::get_if<LogicalFont>(&object)) state.font = *font;
  if (const auto* region = std::get_if<Region>(&object)) CombineClip(region->shape, Combine::kReplace);
}

void Player::IntersectClip(const RectF& rect) {
  CombineClip(Path().AddRect(rect), Combine::kAnd);
}

void Player::ExcludeClip(const RectF& rect) {
  CombineClip(Path().AddRect(rect), Combine::kSubtract);
}

void Player::OffsetClip(PointF distance) {
  OnClipChanged();
  // A distance must not include the translation of the mapping, so the mapped origin is
  // subtracted. If x becomes 2x + 10, a distance of 5 gives 20 - 10 = 10.
  const QPointF moved = GetLogicalToSurface().map(ToQt(distance)) - GetLogicalToSurface().map(QPointF());
  const QTransform move = QTransform::fromTranslate(LimitCoordinate(moved.x()), LimitCoordinate(moved.y()));
  if (state.clip.box) state.clip.box = GetBounds(TransformPath(Path().AddRect(*state.clip.box), move));
  for (Path& shape : state.clip.shapes) shape = TransformPath(shape, move);
}

void Player::CombineClip(const Path& logicalPath, Combine operation) {
  CombineSurfaceClip(TransformPath(logicalPath, GetLogicalToSurface()), operation);
}

void Player::CombineDeviceClip(const Path& devicePath, Combine operation) {
  CombineSurfaceClip(TransformPath(devicePath, deviceToSurface_), operation);
}

// `path_` is already in surface coordinates and isn't transformed again. The fill rule is the one
// in effect now, not when the path was begun, and the path is used up afterwards.
void Player::ClipToPath(Combine operation) {
  path_.winding = state.winding;
  CombineSurfaceClip(path_, operation);
  DiscardPath();
}

// A clip is the intersection of one box and a list of shapes. Each operation is turned into a
// shape that can be intersected with what is left of the clip.
void Player::CombineSurfaceClip(Path shape, Combine operation) {
  OnClipChanged();
  Clip& clip = state.clip;
  if (operation == Combine::kReplace) clip = {};
  // With the alternate fill rule, a huge rectangle around the shape turns it inside out. When 30
  // to 40 is excluded, x = 35 lies in both and is hidden, while x = 50 lies in the rectangle alone
  // and stays visible.
  if (operation == Combine::kSubtract) shape.AddRect({-kReach, -kReach, kReach, kReach}).winding = false;
  if (operation == Combine::kOr || operation == Combine::kXor) {
    // If the clip is the intersection of several shapes, this is only an approximation: the new shape is
    // combined with the most recent one, and the result replaces all of them.
    Append(&shape, clip.shapes.isEmpty() ? Path().AddRect(clip.box.value_or(area_)) : clip.shapes.back());
    // For `kXor`, the alternate fill rule removes the areas that both shapes cover.
    shape.winding = operation == Combine::kOr;
    if (shape.steps.size() > kMaxClipSteps) shape = Path().AddRect(GetBounds(shape));
    // The old clip is already part of the new shape. If it stayed, the intersection below would
    // undo the extension.
    clip = {};
  }
  // Under a time limit, speed matters more than an exact outline, so the visible area may become
  // larger.
  if (timeLimit_.IsLimited() && IsSlowToDraw(surface_, shape)) shape = Path().AddRect(GetBounds(shape));
  if (shape.points.empty() || IsAxisParallelRectangle(shape))
    NarrowBox(&clip, GetBounds(shape));
  else if (clip.shapes.size() < kMaxClipShapes)
    clip.shapes.append(std::move(shape));
}

void Player::ResetClip() {
  OnClipChanged();
  state.clip = {};
}

// The result can't be widened by later clip operations, since these change `state.clip` alone. It
// is still part of the state, so `Restore` brings back an earlier one.
void Player::MakeClipPermanent() {
  if (state.clip.box) NarrowBox(&state.permanentClip, *state.clip.box);
  if (state.permanentClip.shapes.size() < kMaxClipShapes) state.permanentClip.shapes += state.clip.shapes;
  ResetClip();
}

// Call this before changing the clip, because the pending layer has to be drawn with the old one.
// The surface is updated later by `PrepareDrawing`, so several changes in a row cost one
// calculation.
void Player::OnClipChanged() {
  DrawPendingLayer();
  clipChanged_ = true;
}

// Callers must not draw if this returns false. When time runs out halfway, the surface has an
// incomplete clip that is no longer marked as changed, but the first check then stops later calls
// too.
bool Player::PrepareDrawing() {
  if (timeLimit_.IsExpired()) return false;
  DrawPendingLayer();
  if (!std::exchange(clipChanged_, false)) return true;
  // Returns to the bare area, from which the permanent clip and the current one are applied again.
  Draw_Restore(surface_);
  Draw_Save(surface_);
  for (const Clip* clip : {&state.permanentClip, &state.clip}) {
    if (clip->box) Draw_Clip(surface_, *clip->box);
    for (const Path& shape : clip->shapes) {
      Draw_Clip(surface_, shape);
      if (timeLimit_.IsExpired()) return false;
    }
  }
  return true;
}

}  // namespace desk::metafile

namespace desk {

// A nested limit changes nothing: the outermost one sets the time and removes it at the end.
SharedTimeLimit::SharedTimeLimit(uint32_t milliseconds) : isOutermost_(!metafile::sharedMilliseconds) {
  if (isOutermost_) metafile::sharedMilliseconds = milliseconds;
}

SharedTimeLimit::~SharedTimeLimit() {
  if (isOutermost_) metafile::sharedMilliseconds.reset();
}

bool SharedTimeLimit::IsExpired() {
  // An optional without a value isn't equal to 0, so without a shared limit nothing is expired.
  return metafile::sharedMilliseconds == 0U;
}

void SharedTimeLimit::AddSpentTime(uint64_t milliseconds) {
  std::optional<uint64_t>& left = metafile::sharedMilliseconds;
  // Subtracting at most what is left prevents the unsigned value from wrapping around: 5 ms left
  // and 8 ms spent give 0.
  if (left) *left -= std::min(*left, milliseconds);
}

bool Draw_Metafile(ZDC surface, std::string_view metafileBytes, const RectF& rect, ZSIZE defaultExtent,
                   uint32_t timeLimit) {
  const bool enhanced = platform::IsEnhancedMetafile(metafileBytes);
  if (!enhanced && !platform::IsWindowsMetafile(metafileBytes)) return false;
  // The result tells whether the bytes are usable, so having nowhere to draw still counts as
  // success. The negated comparison also catches NaN.
  if (!surface || !(rect.Width() > 0 && rect.Height() > 0)) return true;
  const std::string_view records = platform::SkipPlaceableHeader(metafileBytes);
  const metafile::TimeLimit limit(timeLimit);
  if (enhanced) return metafile::PlayEnhancedMetafile(surface, rect, records, limit);

  // Without a usable header, a missing extent falls back to the size of the target, so that one
  // unit is one unit of the surface.
  RectF window(0, 0, defaultExtent.width ? defaultExtent.width : rect.Width(),
               defaultExtent.height ? defaultExtent.height : rect.Height());
  // Keeps an inch at its real size on the surface: with a resolution of 96 and a window of 200
  // units drawn 100 wide, an inch has 192 units.
  QPointF unitsPerInch(Draw_Resolution(surface) * std::abs(window.Width()) / rect.Width(),
                       Draw_Resolution(surface) * std::abs(window.Height()) / rect.Height());
  const auto box = platform::ReadPlaceableHeader(metafileBytes);
  // Testing for inequality keeps mirrored boxes, whose right is less than their left, and rejects
  // just the empty ones.
  if (box && box->left != box->right && box->top != box->bottom) {
    window = RectF(box->left, box->top, box->right, box->bottom);
    if (box->unitsPerInch) unitsPerInch = QPointF(box->unitsPerInch, box->unitsPerInch);
  }
  return metafile::PlayWindowsMetafile(surface, rect, records, {window, unitsPerInch}, limit);
}

}  // namespace desk
