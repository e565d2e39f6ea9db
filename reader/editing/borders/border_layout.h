// Calculates the positions of the parts of the border preview, and which sides the user selects with a click
// or a key.
#pragma once

#include <array>
#include <vector>

#include "platform/desk/types.h"
#include "reader/editing/borders/border_edit.h"

namespace reader {

struct tagBORDERRECTS {
  ZRECT area;
  std::array<ZRECT, kSideCount> lines;
  // The areas that contain sample text, and the same areas with the space around the text. For a table, these
  // lists contain four cells, row by row, otherwise only one.
  std::vector<ZRECT> textAreas;
  std::vector<ZRECT> shadedAreas;
  double scale = 1;
};

constexpr bool IsVertical(uint32_t side) {
  return side & (kLeftSide | kRightSide | kBetweenColumns);
}

// Calculates the layout of the preview. Widths and spaces that aren't specified in `border` are treated as 0,
// and lines without a width as absent.
tagBORDERRECTS CalcBorderRects(const tagFULLBORDER& border, BorderKind kind, const ZRECT& area);
uint32_t HitTest(const tagBORDERRECTS& rects, BorderKind kind, ZPOINT point);
// Returns the sides that are selected after the user presses an arrow key. `direction` is 1 or -1. The keys
// go through a fixed list of selections.
uint32_t GetNextSelectedSides(uint32_t selectedSides, BorderKind kind, int direction);

}  // namespace reader
