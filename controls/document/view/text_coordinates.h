// Converts between positions in the text and points in the window.
#pragma once

#include "controls/document/view/document_view_model.h"

namespace document {

enum class Zone {
  kText,
  kLink,
  kNote,  // in the margin, next to a paragraph with a note
  kObject,
  kAfterLine,  // to the right of a line, or below and to the right of the text in a cell
  kBlank,      // to the left of, above or below the text
  kFrozenRows,
  kFrozenColumns,
  kLeftOfView,
  kAboveView,
  kRightOfView,
  kBelowView
};

struct PointInfo {
  Zone zone = Zone::kBlank;
  Position nearest;     // where a click would place the caret
  Position character;   // the character at the point; for kNote, the start of the paragraph
  int64_t textTop = 0;  // for kFrozenRows: where the text below these rows starts in the window
};

// Returns what is at a point in the window. If the point is outside the window, returns the nearest position
// inside it. If frozen headers are at the point, returns a position in these headers.
PointInfo GetPointInfo(DocumentViewModel& view, int64_t x, int64_t y);
// Returns the position in a line that is nearest to `x`, which is measured from the left edge of the text
// area.
Position FindNearestPosition(DocumentViewModel& view, uint32_t record, const LineBox& line, int64_t x);

// Returns the visible part of a caret at this position, or nothing if it isn't visible.
std::optional<ZRECT> GetCaretRect(DocumentViewModel& view, Position position);
// Returns the smallest rectangle around the text between two positions. Records that are out of view are
// ignored.
ZRECT GetRangeBounds(DocumentViewModel& view, Position from, Position to);

struct ObjectRects {
  ZRECT frame;
  ZRECT picture;
  ZSIZE twips;
};
// Returns the rectangles of the object at this position. Returns nothing if there is no object, or if its
// record is out of view.
std::optional<ObjectRects> GetObjectRects(DocumentViewModel& view, Position position);

}  // namespace document
