#include "reader/shell/toolbars/toolbar_docking.h"

#include <algorithm>
#include <utility>

#include "reader/shell/toolbars/toolbar_layout.h"

namespace reader::shell {
namespace {

// On the left and right side, rows of toolbars are vertical. For these sides, this function swaps x and y, so
// that x is always the direction along the rows. Calling the function twice returns the original point.
ZPOINT SwapForVertical(DockSide side, ZPOINT point) {
  return IsVertical(side) ? ZPOINT{point.y, point.x} : point;
}

ZPOINT AddMargins(DockSide side, ZSIZE size) {
  return SwapForVertical(side, {size.width + 2 * kBarMargin.x, size.height + 2 * kBarMargin.y});
}

}  // namespace

void CDockBar::Dock(CControlBar* bar, DockSide side, ZPOINT point) {
  std::vector<DockedBar>& bars = bars_[side];
  const ZPOINT target = SwapForVertical(side, point);
  DockedBar docked{bar, 0, target.x, bar->LayOutForSide(side), {}, 0};
  // Find the row before removing the toolbar from its old position. While the user was dragging the toolbar,
  // it was still displayed there, so `point` refers to the old rows.
  if (target.y < 0) {
    for (DockedBar& other : bars) ++other.row;
  } else {
    for (int32_t end = 0; CalcDockSpacing(side, docked.row) > 0; ++docked.row) {
      end += CalcDockSpacing(side, docked.row);
      if (end > target.y) break;
    }
  }
  if (std::erase_if(bars, [&](const DockedBar& other) { return other.bar == bar; }) == 0) Remove(bar);
  bar->side = side;
  bar->visible = true;
  const auto next = std::ranges::find_if(bars, [&](const DockedBar& other) {
    return other.row > docked.row ||
           (other.row == docked.row && docked.offset != 0 && other.offset > docked.offset);
  });
  bars.insert(next, docked);
  RepositionBars(side);
}

void CDockBar::Remove(CControlBar* bar) {
  bar->visible = false;
  for (const DockSide side : kDockSides) {
    if (std::erase_if(bars_[side], [&](const DockedBar& docked) { return docked.bar == bar; }))
      RepositionBars(side);
  }
}

void CDockBar::RepositionBars(DockSide side) {
  UpdateDockOfs(side);
  MoveOverflowingBarsToNewRows(side);
  UpdateDockOfs(side);
  int32_t across = SwapForVertical(side, kBarMargin).y, row = 0;
  for (const DockedBar& docked : bars_[side]) {
    if (docked.row != row) across += CalcDockSpacing(side, row++);
    docked.bar->position = SwapForVertical(side, {docked.offset, across});
  }
  LayOutAllStrips();
}

void CDockBar::ConvertLinesToRows(DockSide side) {
  for (DockedBar& docked : bars_[side]) {
    docked.row = docked.line;
    docked.offset = SwapForVertical(side, docked.position).x;
  }
}

void CDockBar::SetFrameArea(ZSIZE area) {
  area_ = area;
  LayOutAllStrips();
}

void CDockBar::LayOutAllStrips() {
  // Begin with the top and bottom strips, because the strips on the left and right only get the space between
  // them.
  for (const DockSide side : {kTop, kBottom, kLeft, kRight}) LayOutStrip(side);
}

void CDockBar::LayOutStrip(DockSide side) {
  const ZPOINT margin = SwapForVertical(side, kBarMargin);
  const int32_t length = GetStripLength(side);
  int32_t row = -1, line = -1, across = 0, spacing = 0, back = 0;
  for (DockedBar& docked : bars_[side]) {
    const ZPOINT extent = AddMargins(side, docked.size);
    const bool isFirst = std::exchange(row, docked.row) != docked.row;
    if (isFirst) back = 0;
    const int32_t last = std::max(margin.x, length - extent.x + margin.x);
    const bool isCut = length > 0 && docked.offset - back > last;
    if (isCut) back = docked.offset - (isFirst ? last : margin.x);
    if (isFirst || isCut) {
      ++line;
      across += std::exchange(spacing, 0);
    }
    spacing = std::max(spacing, extent.y);
    docked.line = line;
    docked.position = SwapForVertical(side, {docked.offset - back, across + margin.y});
  }
  thickness_[side] = across + spacing;
}

// Updates the sizes of the toolbars, and moves toolbars that would overlap. Also renumbers the rows, so that
// no row number is missing.
void CDockBar::UpdateDockOfs(DockSide side) {
  int32_t row = -1, formerRow = -1, start = 0;
  for (DockedBar& docked : bars_[side]) {
    if (std::exchange(formerRow, docked.row) != docked.row) {
      ++row;
      start = SwapForVertical(side, kBarMargin).x;
    }
    docked.row = row;
    docked.size = docked.bar->LayOutForSide(side);
    docked.offset = std::max(docked.offset, start);
    start = docked.offset + AddMargins(side, docked.size).x;
  }
}

void CDockBar::MoveOverflowingBarsToNewRows(DockSide side) {
  const int32_t length = GetStripLength(side);
  if (length <= 0) return;
  std::vector<DockedBar>& bars = bars_[side];
  for (size_t i = bars.size(); i-- > 0;) {
    if (bars[i].offset <= length) continue;
    bars[i].offset = SwapForVertical(side, kBarMargin).x;
    for (size_t after = i; after < bars.size(); ++after) ++bars[after].row;
  }
}

int32_t CDockBar::CalcDockSpacing(DockSide side, int32_t row) const {
  int32_t spacing = 0;
  for (const DockedBar& docked : bars_[side]) {
    if (docked.row == row) spacing = std::max(spacing, AddMargins(side, docked.size).y);
  }
  return spacing;
}

int32_t CDockBar::GetStripLength(DockSide side) const {
  const ZRECT strip = GetStripRect(side);
  return IsVertical(side) ? strip.Height() : strip.Width();
}

ZRECT CDockBar::GetClientRect() const {
  return {thickness_[kLeft], thickness_[kTop], area_.width - thickness_[kRight],
          area_.height - thickness_[kBottom]};
}

ZRECT CDockBar::GetStripRect(DockSide side) const {
  const ZRECT client = GetClientRect();
  if (side == kTop) return {0, 0, area_.width, client.top};
  if (side == kBottom) return {0, client.bottom, area_.width, area_.height};
  return {side == kLeft ? 0 : client.right, client.top, side == kLeft ? client.left : area_.width,
          client.bottom};
}

DockSide CDockBar::HitTest(ZPOINT point) const {
  for (const DockSide side : {kTop, kBottom, kLeft, kRight}) {
    const ZRECT strip = GetStripRect(side);
    if ((IsVertical(side) ? strip.Inflated(kButtonSize.width, 0) : strip.Inflated(0, kButtonSize.height))
            .Contains(point))
      return side;
  }
  return kFloating;
}

}  // namespace reader::shell
