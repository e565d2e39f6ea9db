// A rectangle with a border and handles around it: which part a point hits, and what dragging that part makes
// of it.
#pragma once

#include <optional>
#include <vector>

#include "stencil/editing/metrics.h"

namespace stencil {

enum class HitPart {
  kNothing = -1,
  kTopLeft,
  kTopRight,
  kBottomRight,
  kBottomLeft,
  kTop,
  kRight,
  kBottom,
  kLeft,
  kMiddle
};

ZRECT Normalized(const ZRECT& rect);

struct Grid {
  ZPOINT origin;
  ZSIZE step;
};

struct TrackingRules {
  int minSize = 2 * kHandleSize;  // of a width or height that is dragged
  bool canInvert = false;
  std::optional<Grid> grid;
};

class CTracker {
 public:
  explicit CTracker(const ZRECT& rect) : rect_(Normalized(rect)) {}

  // With the border.
  ZRECT GetTrueRect() const { return rect_.Inflated(kHandleSize, kHandleSize); }
  // A short side has no handle in its middle.
  std::vector<HitPart> GetHandles() const;
  ZRECT GetHandleRect(HitPart handle) const;
  HitPart HitTest(ZPOINT point) const;

 private:
  ZRECT rect_;
};

// One drag of a handle, or of the whole rectangle.
class DragTracker {
 public:
  DragTracker(const ZRECT& rect, HitPart handle, ZPOINT press, const TrackingRules& rules);

  void MoveTo(ZPOINT point);
  // As at the start until the pointer has moved. It may be inverted if the rules allow that.
  const ZRECT& GetRect() const { return rect_; }
  const ZRECT& GetStartRect() const { return start_; }
  ZPOINT GetStartPoint() const { return startPoint_; }

 private:
  ZRECT start_, rect_;
  HitPart handle_;
  ZPOINT startPoint_;
  TrackingRules rules_;
  bool hasMoved_ = false;
};

}  // namespace stencil
