#include "reader/shell/toolbars/toolbar_layout.h"

#include <algorithm>
#include <optional>

namespace reader::shell {
namespace {

using Items = std::span<const BarItem>;

constexpr ZSIZE kBorder{2, 3};

// Finds the end of a row that is too long because item `last` doesn't fit. The row ends with its last
// separator. If it has no separator, it ends with the last button before `last`.
std::optional<size_t> FindBreak(Items items, size_t first, size_t last) {
  for (size_t i = last + 1; i-- > first;) {
    if (items[i].kind == BarItem::kSeparator) return i;
  }
  for (size_t i = last; i-- > first;) {
    if (items[i].kind != BarItem::kControl) return i;
  }
  return std::nullopt;
}

std::vector<bool> WrapToolBar(Items items, int32_t width) {
  std::vector<bool> endsRow(items.size());
  int32_t used = 0;
  for (size_t first = 0, i = 0; i < items.size(); ++i) {
    used += items[i].width;
    const std::optional<size_t> end = used > width ? FindBreak(items, first, i) : std::nullopt;
    if (!end) continue;
    endsRow[*end] = true;
    i = *end;
    first = i + 1;
    used = 0;
  }
  return endsRow;
}

ToolbarLayout LayOut(Items items, int32_t width) {
  if (items.empty()) return {.size = kButtonSize};
  ToolbarLayout layout{.endsRow = WrapToolBar(items, width)};
  int32_t widest = kButtonSize.width;
  ZPOINT at{kBorder.width / 2, kBorder.height / 2};
  for (size_t i = 0; i < items.size(); ++i) {
    if (layout.endsRow[i] && items[i].kind == BarItem::kSeparator) {
      layout.itemRects.push_back(
          ZRECT::FromPositionAndSize({0, at.y + kButtonSize.height}, {0, items[i].width * 2 / 3}));
    } else {
      layout.itemRects.push_back(ZRECT::FromPositionAndSize(at, {items[i].width, kButtonSize.height}));
      at.x += items[i].width;
      widest = std::max(widest, at.x - kBorder.width / 2);
    }
    if (layout.endsRow[i]) at = {kBorder.width / 2, layout.itemRects.back().bottom};
  }
  layout.size = {widest + kBorder.width, at.y - kBorder.height / 2 + kButtonSize.height + kBorder.height};
  for (ZRECT& rect : layout.itemRects) {
    if (rect.Width() == 0) rect.right = layout.size.width;
  }
  return layout;
}

auto CountRows(Items items, int32_t width) {
  const std::vector<bool> endsRow = WrapToolBar(items, width);
  return 1 + std::count(endsRow.begin(), endsRow.end(), true);
}

// Returns the smallest width up to `maxWidth` for which `isGood` returns true. If there is none, returns
// `maxWidth`.
template <class IsGood>
int32_t FindMinWidth(int32_t maxWidth, IsGood isGood) {
  for (int32_t minWidth = 0; minWidth < maxWidth;) {
    const int32_t middle = (minWidth + maxWidth) / 2;
    if (isGood(middle)) {
      maxWidth = middle;
    } else {
      minWidth = middle + 1;
    }
  }
  return maxWidth;
}

ToolbarLayout SizeToolBar(Items items, int32_t width) {
  const auto rows = CountRows(items, width);
  return LayOut(items, FindMinWidth(width, [&](int32_t tried) { return CountRows(items, tried) <= rows; }));
}

}  // namespace

ToolbarLayout LayOutItemsForWidth(Items items, int32_t width) {
  // The resulting layout can be narrower than `width`, and the settings store only its actual width. When the
  // reader starts again, this stored width must result in the same rows. So repeat the calculation until the
  // width no longer changes.
  ToolbarLayout layout = SizeToolBar(items, width);
  for (size_t round = 0; round < items.size() && layout.size.width != width; ++round) {
    width = layout.size.width;
    layout = SizeToolBar(items, width);
  }
  return layout;
}

ToolbarLayout LayOutItemsForHeight(Items items, int32_t height) {
  return LayOutItemsForWidth(items, FindMinWidth(kSingleRow, [&](int32_t tried) {
                               return LayOut(items, tried).size.height <= height;
                             }));
}

size_t PointToIndex(const ToolbarLayout& layout, ZPOINT point, bool isVertical) {
  for (size_t i = 0; i < layout.itemRects.size(); ++i) {
    const ZRECT& rect = layout.itemRects[i];
    const bool inLastRow = rect.top == layout.itemRects.back().top;
    if (rect.bottom <= point.y && (isVertical || !inLastRow)) continue;
    if (isVertical || rect.right > point.x || layout.endsRow[i]) return i;
  }
  return layout.itemRects.size();
}

}  // namespace reader::shell
