// How a toolbar's buttons, controls and separators fall into rows. All lengths are bar units.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/desk/types.h"

namespace reader::shell {

constexpr ZSIZE kButtonSize{23, 21};
constexpr int32_t kSeparatorWidth = 8;
constexpr int32_t kSingleRow = 32767, kSingleColumn = 0;  // widths to wrap to

struct BarItem {
  enum Kind { kButton, kSeparator, kControl };

  Kind kind = kButton;
  int32_t width = kButtonSize.width;

  bool operator==(const BarItem&) const = default;
};

struct BarLayout {
  ZSIZE size;
  std::vector<ZRECT> itemRects;  // a separator that ends a row lies across, below it
  std::vector<bool> endsRow;

  bool operator==(const BarLayout&) const = default;
};

// With as many rows as this width needs, and those as even as they can be.
BarLayout LayOutForWidth(std::span<const BarItem> items, int32_t width);
// The narrowest that is no higher.
BarLayout LayOutForHeight(std::span<const BarItem> items, int32_t height);

// Before which item a button goes that is dropped at this point.
size_t PointToIndex(const BarLayout& layout, ZPOINT point, bool isVertical);

}  // namespace reader::shell
