// Calculates where the columns of a table are on the ruler, and how the table's format changes when the user
// drags the boundary of a column.
#pragma once

#include <vector>

#include "controls/ruler/scale.h"

namespace controls::ruler {

enum TableAlignment : uint32_t { kTableLeft = 0, kTableRight = 1, kTableCentered = 2 };

// All lengths are in twips (1/1440 inch).
struct TableFormat {
  bool operator==(const TableFormat&) const = default;

  std::vector<int32_t> widths;  // negative: ten-thousandths of the space not used by fixed-width columns
  uint32_t alignment = kTableLeft;
  int32_t gap = 0;  // space on each side of the text in a cell
  int32_t left = 0;
  int32_t right = 0;
};

// The positions of the columns in pixels. There are no boundaries if there is no table.
struct TableColumns {
  int32_t Count() const { return boundaries.empty() ? 0 : static_cast<int32_t>(boundaries.size()) - 1; }
  int32_t Width(int32_t column) const { return boundaries[column + 1] - boundaries[column]; }

  std::vector<int32_t> boundaries;
  int32_t gap = 0;
  int32_t available = 0;  // width for the table and its indents
};

// Calculates the columns in the same way as the document window. `textWidth` is the width of the text in
// pixels.
TableColumns LayOutColumns(const TableFormat& format, int32_t count, int32_t textWidth, const Scale& scale);

// Moves a boundary as close to `x` as the neighboring boundaries allow. The other boundaries don't move,
// except for the opposite edge of a centered table. Afterward, the format contains a width for every column.
void MoveBoundary(int32_t index, int32_t x, const Scale& scale, TableColumns* columns, TableFormat* format);

}  // namespace controls::ruler
