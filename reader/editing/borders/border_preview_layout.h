// Calculates the layout of the border preview, and determines which sides the user selects with a click or a
// key.
#pragma once

#include <array>
#include <vector>

#include "platform/desk/types.h"
#include "reader/editing/borders/border_changes.h"

namespace reader {

struct tagBORDERRECTS {
  ZRECT area;
  std::array<ZRECT, kSideCount> lines;
  // `textAreas` contains the areas with sample text. `shadedAreas` contains the same areas including the
  // space around the text. For a table, each list contains four cells, row by row. Otherwise, it contains a
  // single area.
  std::vector<ZRECT> textAreas;
  std::vector<ZRECT> shadedAreas;
  double scale = 1;
};

constexpr bool IsVertical(uint32_t side) {
  return side & (kLeftSide | kRightSide | kBetweenColumns);
}

// Calculates the layout of the preview. Widths and spaces that aren't specified in `border` are treated as 0,
// and lines without a width are left out.
tagBORDERRECTS CalcBorderRects(const tagFULLBORDER& border, BorderKind kind, const ZRECT& area);
uint32_t HitTest(const tagBORDERRECTS& rects, BorderKind kind, ZPOINT point);
// Returns the sides that are selected after the user presses an arrow key. `direction` is 1 or -1. The arrow
// keys cycle through a fixed list of selections.
uint32_t GetNextSelectedSides(uint32_t selectedSides, BorderKind kind, int direction);

}  // namespace reader
