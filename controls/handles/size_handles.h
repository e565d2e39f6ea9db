// The eight handles of a selected object, inside its rectangle: at the corners and in the middle of each
// edge.
#pragma once

#include "platform/desk/window.h"

namespace controls {

// Where a point lies. A corner's handle is both of its edges.
enum : uint32_t {
  kHandleOutside = 0,
  kHandleTop = 1,
  kHandleBottom = 2,
  kHandleLeft = 4,
  kHandleRight = 8,
  kHandleFrame = 16,  // along an edge, between the handles
  kHandleInside = 32,
};

// The right and bottom edges belong to the rectangle.
uint32_t SizeHandles_HitTest(const ZRECT& rect, int32_t size, ZPOINT point);
// The arrow where there is no handle.
desk::Cursor SizeHandles_Cursor(uint32_t handle);
// So that they show on any ground; with `frame` also a line between them.
void SizeHandles_Draw(const ZRECT& rect, ZDC surface, int32_t size, bool withFrame);

}  // namespace controls
