// Where the border preview draws, and which sides a click or a key selects.
#pragma once

#include <array>
#include <vector>

#include "platform/desk/types.h"
#include "reader/editing/borders/border_edit.h"

namespace reader {

struct tagBORDERRECTS {
  ZRECT area;
  std::array<ZRECT, kSideCount> lines;
  // One of each, or four in a table, row by row.
  std::vector<ZRECT> cells;      // for the sample text
  std::vector<ZRECT> textAreas;  // for the shading
  double scale = 1;
};

constexpr bool IsVertical(uint32_t side) {
  return side & (kLeftSide | kRightSide | kBetweenColumns);
}

// What the border does not give counts as absent.
tagBORDERRECTS CalcBorderRects(const tagFULLBORDER& border, BorderKind kind, const ZRECT& area);
uint32_t HitTest(const tagBORDERRECTS& rects, BorderKind kind, ZPOINT point);
// One step, 1 or -1, through the selections that the keys offer.
uint32_t GetNextSelection(uint32_t selection, BorderKind kind, int direction);

}  // namespace reader
