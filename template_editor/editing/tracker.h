// A rectangle with a border and handles around it. Determines which part is at a point, and how the rectangle
// changes when that part is dragged.
#pragma once

#include <optional>
#include <vector>

#include "template_editor/editing/coordinate_converter.h"

namespace template_editor {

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
  int minSize = 2 * kHandleSize;  // minimum width or height after dragging, in pixels
  bool canInvert = false;
  std::optional<Grid> grid;
};

class CTracker {
 public:
  explicit CTracker(const ZRECT& rect) : rect_(Normalized(rect)) {}

  // Returns the rectangle including its border.
  ZRECT GetTrueRect() const { return rect_.Inflated(kHandleSize, kHandleSize); }
  // Returns the handles around the rectangle. If a side is short, the handle in its middle is left out.
  std::vector<HitPart> GetHandles() const;
  ZRECT GetHandleRect(HitPart handle) const;
  HitPart HitTest(ZPOINT point) const;

 private:
  ZRECT rect_;
};

// Follows the mouse while the user drags a handle or the whole rectangle.
class DragTracker {
 public:
  DragTracker(const ZRECT& rect, HitPart handle, ZPOINT press, const TrackingRules& rules);

  void MoveTo(ZPOINT point);
  // Returns the original rectangle until the mouse has moved. The rectangle may be inverted (left > right or
  // top > bottom) if the rules allow this.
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

}  // namespace template_editor
