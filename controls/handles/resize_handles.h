// The eight resize handles of a selected object. They are inside its rectangle, at the corners and in the
// middle of each edge.
#pragma once

#include "platform/desk/window.h"

namespace controls {

// Position of a point relative to a rectangle with handles. The value for a corner handle combines the values
// of both edges.
enum : uint32_t {
  kHandleOutside = 0,
  kHandleTop = 1,
  kHandleBottom = 2,
  kHandleLeft = 4,
  kHandleRight = 8,
  kHandleFrame = 16,  // along an edge, between the handles
  kHandleInside = 32,
};

// Returns the position of the point as a kHandle value or, for a corner, a combination of two. The right and
// bottom edges are part of the rectangle.
uint32_t SizeHandles_HitTest(const ZRECT& rect, int32_t handleSize, ZPOINT point);
// Returns the resize cursor for a handle, or the arrow for kHandleOutside, kHandleFrame and kHandleInside.
desk::Cursor SizeHandles_GetCursor(uint32_t handle);
// Draws the handles so that they are visible on any background. If `withFrame` is true, also draws the
// outline of the rectangle.
void SizeHandles_Draw(const ZRECT& rect, ZDC surface, int32_t handleSize, bool withFrame);

}  // namespace controls
