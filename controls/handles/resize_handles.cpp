/*
 * Finds, draws and chooses the cursor for the eight handles with which a rectangle is resized. A
 * handle is a combination of edge bits, so a corner is the sum of two edges. Hit testing and
 * drawing calculate the positions separately, and must be changed together.
 */
#include "controls/handles/resize_handles.h"

#include <cstdlib>

#include "platform/desk/drawing.h"
#include "platform/desk/style.h"

namespace controls {
namespace {

struct Zone {
  uint32_t edge = 0;       // handle value of the edge near the position, or 0 if there is none
  bool hasHandles = true;  // false if the position is between the middle and an edge
};

Zone GetZone(int32_t position, int32_t start, int32_t end, int32_t size, uint32_t startEdge,
             uint32_t endEdge) {
  // With start 0, end 100 and size 10, positions up to 10 belong to the start edge, 45 to 55 to
  // the middle, and 90 and above to the end edge. The rest has no handles. In a very small
  // rectangle the zones overlap, and the start edge wins.
  if (position <= start + size) return {startEdge};
  if (std::abs(position - (start + (end - start) / 2)) <= size / 2) return {};
  if (position >= end - size) return {endEdge};
  return {0, false};
}

}  // namespace

uint32_t SizeHandles_HitTest(const ZRECT& rect, int32_t handleSize, ZPOINT point) {
  if (point.x < rect.left || point.x > rect.right || point.y < rect.top || point.y > rect.bottom) {
    return kHandleOutside;
  }
  const Zone column = GetZone(point.x, rect.left, rect.right, handleSize, kHandleLeft, kHandleRight);
  const Zone row = GetZone(point.y, rect.top, rect.bottom, handleSize, kHandleTop, kHandleBottom);
  // Without an edge in either direction the point is in the interior, even if it is level with a
  // handle.
  if (!column.edge && !row.edge) return kHandleInside;
  // In a square from 0 to 100 with handles of 10, the point (5, 50) gives the left handle, (5, 5)
  // the top left corner, and (5, 30) only the frame.
  return column.hasHandles && row.hasHandles ? column.edge | row.edge : kHandleFrame;
}

desk::Cursor SizeHandles_GetCursor(uint32_t handle) {
  using desk::Cursor;
  if (handle == kHandleTop || handle == kHandleBottom) return Cursor::kSizeNorthSouth;
  if (handle == kHandleLeft || handle == kHandleRight) return Cursor::kSizeWestEast;
  if (handle == (kHandleTop | kHandleLeft) || handle == (kHandleBottom | kHandleRight))
    return Cursor::kSizeNorthWest;
  if (handle == (kHandleTop | kHandleRight) || handle == (kHandleBottom | kHandleLeft))
    return Cursor::kSizeNorthEast;
  return Cursor::kArrow;
}

void SizeHandles_Draw(const ZRECT& rect, ZDC surface, int32_t handleSize, bool withFrame) {
  const ZCOLOR color = desk::Style_Color(desk::SystemColor::kHighlight);
  if (withFrame) desk::Draw_Frame(surface, rect, color);
  // Subtracting the handle size keeps the handles within the rectangle. With a width of 100 and a
  // size of 10, they start at 0, 45 and 90.
  const ZSIZE space = {rect.Width() - handleSize, rect.Height() - handleSize};
  for (int32_t row = 0; row <= 2; ++row) {
    for (int32_t column = 0; column <= 2; ++column) {
      if (row == 1 && column == 1) continue;
      const ZRECT handle = ZRECT::FromPositionAndSize(
          {rect.left + space.width * column / 2, rect.top + space.height * row / 2},
          {handleSize, handleSize});
      desk::Draw_Fill(surface, handle, color);
      // Leaves a border of one pixel in the highlight colour.
      desk::Draw_Fill(surface, handle.Inflated(-1, -1), desk::kWhite);
    }
  }
}

}  // namespace controls
