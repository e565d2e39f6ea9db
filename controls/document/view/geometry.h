// From places in the text to points of the window, and back.
#pragma once

#include "controls/document/view/view.h"

namespace document {

enum class Zone {
  kText,
  kLink,
  kNote,  // left of a paragraph that has one
  kObject,
  kBlank,  // beside, above or below the text
  kFrozenRows,
  kFrozenColumns,
  kLeftOfView,
  kAboveView,
  kRightOfView,
  kBelowView
};

struct PointInfo {
  Zone zone = Zone::kBlank;
  Position nearest;     // where a caret would go
  Position character;   // under the point, for text, a link or an object; a note's paragraph
  int64_t textTop = 0;  // in the window, where text goes on below frozen rows
};

// A point outside the view finds the nearest one inside. On a frozen band it finds the header.
PointInfo GetPointInfo(View& view, int64_t x, int64_t y);
// The place in a line that is nearest to `x`, which counts from the left of the text area.
Position FindNearestPosition(View& view, uint32_t record, const LineBox& line, int64_t x);

// As much of it as shows; nothing when that is nothing.
std::optional<ZRECT> GetCaretRect(View& view, Position position);
// The bounds of a range, as far as its records are in view.
ZRECT GetRangeBounds(View& view, Position from, Position to);

struct ObjectRects {
  ZRECT frame;
  ZRECT picture;
  ZSIZE twips;
};
// Nothing when there is no object, or its record is out of view.
std::optional<ObjectRects> GetObjectRects(View& view, Position position);

}  // namespace document
