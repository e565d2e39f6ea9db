// Arranges the buttons, controls and separators of a toolbar in rows. All lengths are in bar units (see
// toolbar_units.h).
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/desk/types.h"

namespace reader::shell {

constexpr ZSIZE kButtonSize{23, 21};
constexpr int32_t kSeparatorWidth = 8;
// For these widths, `LayOutItemsForWidth` arranges the items in a single row or a single column.
constexpr int32_t kSingleRow = 32767, kSingleColumn = 0;

struct BarItem {
  enum Kind { kButton, kSeparator, kControl };

  Kind kind = kButton;
  int32_t width = kButtonSize.width;

  bool operator==(const BarItem&) const = default;
};

struct ToolbarLayout {
  ZSIZE size;
  std::vector<ZRECT> itemRects;  // a separator that ends a row is drawn horizontally below the row
  std::vector<bool> endsRow;

  bool operator==(const ToolbarLayout&) const = default;
};

// Arranges the items in as many rows as necessary for this width. The rows become as equal in width as
// possible.
ToolbarLayout LayOutItemsForWidth(std::span<const BarItem> items, int32_t width);
// Returns the narrowest layout that isn't taller than `height`.
ToolbarLayout LayOutItemsForHeight(std::span<const BarItem> items, int32_t height);

// Returns the index of the item before which a button is inserted if the user drops it at this point.
size_t PointToIndex(const ToolbarLayout& layout, ZPOINT point, bool isVertical);

}  // namespace reader::shell
