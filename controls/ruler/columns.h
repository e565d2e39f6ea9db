// A table's columns on the ruler, and what dragging one of their boundaries makes of its format.
#pragma once

#include <vector>

#include "controls/ruler/scale.h"

namespace controls::ruler {

enum TableAlignment : uint32_t { kTableLeft = 0, kTableRight = 1, kTableCentered = 2 };

// In twips.
struct TableFormat {
  bool operator==(const TableFormat&) const = default;

  std::vector<int32_t> widths;  // below 0: ten-thousandths of what the others leave
  uint32_t alignment = kTableLeft;
  int32_t gap = 0;  // on either side of a cell's text
  int32_t left = 0;
  int32_t right = 0;
};

// In pixels. Without a table there are no boundaries.
struct Columns {
  int32_t Count() const { return boundaries.empty() ? 0 : static_cast<int32_t>(boundaries.size()) - 1; }
  int32_t Width(int32_t column) const { return boundaries[column + 1] - boundaries[column]; }

  std::vector<int32_t> boundaries;
  int32_t gap = 0;
  int32_t available = 0;  // for the table and its indents
};

// As the document window lays them out in a text that is so many pixels wide.
Columns LayOutColumns(const TableFormat& format, int32_t count, int32_t textWidth, const Scale& scale);

// Moves a boundary as near to `x` as its neighbours allow. The others stay, but for the opposite edge of a
// centred table. The format gets a width for every column.
void MoveBoundary(int32_t index, int32_t x, const Scale& scale, Columns* columns, TableFormat* format);

}  // namespace controls::ruler
