/*
 * Finds the handles around a rectangle and computes the new rectangle while one of them is
 * dragged. A table splits each handle into a side across and a side down, so that the same
 * one-dimensional helpers serve both directions. A drag is always computed from the starting
 * rectangle and the total mouse movement, so rounding to the grid doesn't add up over many calls.
 */
#include "template_editor/editing/tracker.h"

#include <algorithm>
#include <cstdlib>

namespace template_editor {
namespace {

// The position of a handle in one direction: at the left or top edge, between the edges, or at the right or
// bottom edge. Dragging a handle moves the edge on which it is located.
enum Side { kNear, kBetween, kFar };

struct Sides {
  Side across, down;
};

// The position of each handle, in the order of `HitPart`
constexpr Sides kHandles[] = {{kNear, kNear},    {kFar, kNear},    {kFar, kFar},     {kNear, kFar},
                              {kBetween, kNear}, {kFar, kBetween}, {kBetween, kFar}, {kNear, kBetween}};

struct Span {
  int near, far;
};

// The grid in one direction
struct Axis {
  int origin = 0, step = 1;
  // Division drops the remainder, so an edge moves towards the origin from either side. With
  // origin 6 and step 10, 59 becomes 56 and -9 becomes -4. The default values leave the edge
  // unchanged. `step` must not be 0.
  int Snap(int edge) const { return origin + step * ((edge - origin) / step); }
};

int HandleStart(Span span, Side side) {
  const int room = span.far - span.near - kHandleSize;
  // For a span from 4 to 39 and a handle of 6, `room` is 29, so the middle handle starts at 4 + 14
  // = 18.
  return span.near + (side == kNear ? 0 : side == kFar ? room : room / 2);
}

Span DragEdge(Span span, Side side, int by, Axis axis, const TrackingRules& rules) {
  if (side == kBetween) return span;
  int& edge = side == kNear ? span.near : span.far;
  edge = axis.Snap(edge + by);
  const int length = span.far - span.near;
  // The minimum size takes precedence over the grid, and only the dragged edge gives way. If 50 to
  // 100 is dragged at its far edge by -53, the length is -3. With a minimum of 12, the edge ends
  // at 38 if inverting is allowed, and at 62 otherwise.
  if ((rules.canInvert ? std::abs(length) : length) < rules.minSize) {
    const int least = rules.canInvert && length < 0 ? -rules.minSize : rules.minSize;
    edge = side == kNear ? span.far - least : span.near + least;
  }
  return span;
}

}  // namespace

ZRECT Normalized(const ZRECT& rect) {
  return {std::min(rect.left, rect.right), std::min(rect.top, rect.bottom), std::max(rect.left, rect.right),
          std::max(rect.top, rect.bottom)};
}

std::vector<HitPart> CTracker::GetHandles() const {
  constexpr int kMinSide = 3 * kHandleSize + 5;
  std::vector<HitPart> handles;
  for (int code = 0; code < std::ssize(kHandles); ++code) {
    if ((kHandles[code].across != kBetween || rect_.Width() >= kMinSide) &&
        (kHandles[code].down != kBetween || rect_.Height() >= kMinSide))
      handles.push_back(static_cast<HitPart>(code));
  }
  return handles;
}

ZRECT CTracker::GetHandleRect(HitPart handle) const {
  const ZRECT outer = GetTrueRect();
  // Only the eight handles have an entry in the table; `kNothing` and `kMiddle` must not be
  // passed.
  const Sides sides = kHandles[static_cast<int>(handle)];
  return ZRECT::FromPositionAndSize({HandleStart({outer.left, outer.right}, sides.across),
                                     HandleStart({outer.top, outer.bottom}, sides.down)},
                                    {kHandleSize, kHandleSize});
}

HitPart CTracker::HitTest(ZPOINT point) const {
  if (!GetTrueRect().Contains(point)) return HitPart::kNothing;
  for (const HitPart handle : GetHandles()) {
    if (GetHandleRect(handle).Contains(point)) return handle;
  }
  // The border between the handles counts as the middle, too, so dragging it moves the whole
  // rectangle.
  return HitPart::kMiddle;
}

DragTracker::DragTracker(const ZRECT& rect, HitPart handle, ZPOINT press, const TrackingRules& rules)
    : start_(rect), rect_(rect), handle_(handle), startPoint_(press), rules_(rules) {}

void DragTracker::MoveTo(ZPOINT point) {
  // Once set, this stays set, so returning to the starting point still counts as a movement.
  hasMoved_ = hasMoved_ || point != startPoint_;
  if (!hasMoved_) return;  // a click without movement must not move the control to the grid
  const ZPOINT by = point - startPoint_;
  Axis across, down;
  if (const auto& grid = rules_.grid) {
    across = {grid->origin.x, grid->step.width};
    down = {grid->origin.y, grid->step.height};
  }
  // This case must come before the table lookup, as `kMiddle` has no entry there. Only the top
  // left corner is snapped; the size is kept.
  if (handle_ == HitPart::kMiddle) {
    rect_ = ZRECT::FromPositionAndSize({across.Snap(start_.left + by.x), down.Snap(start_.top + by.y)},
                                       start_.Size());
    return;
  }
  const Sides sides = kHandles[static_cast<int>(handle_)];
  const Span x = DragEdge({start_.left, start_.right}, sides.across, by.x, across, rules_);
  const Span y = DragEdge({start_.top, start_.bottom}, sides.down, by.y, down, rules_);
  rect_ = {x.near, y.near, x.far, y.far};
}

}  // namespace template_editor
