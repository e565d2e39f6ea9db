/*
 * Calculates where the parts of the border sketch go, and maps clicks and arrow keys to sides.
 * CalcBorderRects works from the inside out: it centers the text areas, adds the space around
 * them, and places the lines around or on the edges of the result. Only then does it shrink
 * everything together if the border is too large for the window. HitTest needs the finished
 * rectangles, including those of lines without a width, because their positions still say where
 * the user can click.
 */
#include "reader/editing/borders/border_preview_layout.h"

#include <algorithm>

namespace reader {
namespace {

// The values are both indexes into `lines` and bit numbers in masks of sides, so their order must
// match the side constants.
enum Side { kLeft, kTop, kRight, kBottom, kRows, kColumns };

int32_t ToPixels(int32_t twips) {
  constexpr int32_t kPixelsPerInch = 96, kTwipsPerInch = 1440;
  // Rounds up, so that any line with a width gets at least one pixel: 1 and 15 twips both give 1,
  // 30 gives 2, and 120 gives 8. Negative values count as 0, and the upper limit keeps the product
  // within 32 bits.
  return (kPixelsPerInch * std::clamp<int32_t>(twips, 0, INT16_MAX) + kTwipsPerInch - 1) / kTwipsPerInch;
}

std::vector<ZRECT> GetTextAreas(BorderKind kind, const ZRECT& area) {
  constexpr ZSIZE kSingle = {51, 33}, kInTable = {20, 21};
  constexpr int32_t kGap = 10;
  const auto centered = [&](ZSIZE whole) {
    return area.TopLeft() + ZPOINT{(area.Width() - whole.width) / 2, (area.Height() - whole.height) / 2};
  };
  if (kind != BorderKind::kTable) return {ZRECT::FromPositionAndSize(centered(kSingle), kSingle)};
  // The gap of 10 is twice `kCellPadding`, so the shaded areas of neighboring cells meet exactly
  // in the middle of it.
  const ZPOINT step = {kInTable.width + kGap, kInTable.height + kGap};
  const ZRECT first =
      ZRECT::FromPositionAndSize(centered({step.x + kInTable.width, step.y + kInTable.height}), kInTable);
  return {first, first.Moved(step.x, 0), first.Moved(0, step.y), first.Moved(step.x, step.y)};
}

// Returns the area inside the four outer lines. In tables and cells, the outer lines are centered on the
// edges of the shaded areas.
ZRECT GetInnerRect(const tagBORDERRECTS& rects, const std::array<tagTAVBORDER, kSideCount>& lines,
                   BorderKind kind) {
  const ZRECT shaded = rects.shadedAreas.front().United(rects.shadedAreas.back());
  if (kind == BorderKind::kParagraph) return shaded;
  // With a left edge at 49 and a width of 30 twips, half is 1 pixel and the line covers 48 to 50.
  // A thick line stops at the text, and the rest of its width extends outwards.
  const auto half = [&](Side side) { return ToPixels(lines[side].width / 2); };
  const ZRECT text = rects.textAreas.front().United(rects.textAreas.back());
  return {std::min(text.left, shaded.left + half(kLeft)), std::min(text.top, shaded.top + half(kTop)),
          std::max(text.right, shaded.right - half(kRight)),
          std::max(text.bottom, shaded.bottom - half(kBottom))};
}

// Returns the start and end of a line that is centered between `from` and `to`. If the line is thicker than
// this gap, it only fills the gap.
std::pair<int32_t, int32_t> CenterInGap(int32_t from, int32_t to, int32_t thickness) {
  // In a gap from 65 to 75, a thickness of 2 gives 69 to 71. A thickness of 12 would start at 64
  // and is cut to 65 to 75. A thickness of 0 gives 70 to 70, an empty line in the middle.
  const int32_t start = std::max(from, from + (to - from - thickness) / 2);
  return {start, std::min(start + thickness, to)};
}

void ScaleToFit(tagBORDERRECTS* rects, const ZRECT& outside) {
  // Shared by both ends, about 11 pixels each, for the dotted lines and arrowheads of the markers.
  constexpr int32_t kMarkerSpace = 23;
  const ZRECT& area = rects->area;
  const double scale = std::min(static_cast<double>(area.Width() - kMarkerSpace) / outside.Width(),
                                static_cast<double>(area.Height() - kMarkerSpace) / outside.Height());
  // A small border is never enlarged. A factor of 0 or less means that the window has no room
  // beyond the marker space, and the layout then stays unscaled.
  if (scale >= 1 || scale <= 0) return;
  rects->scale = scale;
  const auto fit = [&](ZRECT& rect) {
    const auto x = [&](int32_t at) {
      return area.Center().x + static_cast<int32_t>((at - outside.Center().x) * scale);
    };
    const auto y = [&](int32_t at) {
      return area.Center().y + static_cast<int32_t>((at - outside.Center().y) * scale);
    };
    ZRECT scaled{x(rect.left), y(rect.top), x(rect.right), y(rect.bottom)};
    // Rounding must not make a thin line disappear. At a scale of 0.5, edges 22 and 23 pixels from
    // the center both move to 11, so the rectangle is widened to one pixel again. Rectangles that
    // were empty before stay empty.
    if (rect.Width() > 0 && scaled.Width() == 0) ++scaled.right;
    if (rect.Height() > 0 && scaled.Height() == 0) --scaled.top;
    rect = scaled;
  };
  std::ranges::for_each(rects->lines, fit);
  std::ranges::for_each(rects->textAreas, fit);
  std::ranges::for_each(rects->shadedAreas, fit);
}

// Reports whether a click at `point` selects the line on this side. The user can click anywhere along the
// line, even beyond its ends. For the four outer lines, a click slightly outside the border also works.
bool IsHit(const tagBORDERRECTS& rects, Side side, ZPOINT point) {
  constexpr int32_t kMinThickness = 8, kOutside = 16;
  const ZRECT& line = rects.lines[side];
  const bool isVertical = IsVertical(1u << side);
  int32_t from = isVertical ? line.left : line.top, to = isVertical ? line.right : line.bottom;
  // Grows thin lines on both sides to make them easier to hit. A line of 1 pixel grows by 4 on
  // each side to 9, and an absent line becomes 8 pixels thick. Lines of 8 pixels or more don't
  // grow.
  const int32_t growth = std::max(0, (kMinThickness - (to - from) + 1) / 2);
  from -= growth + (side == kLeft || side == kTop ? kOutside : 0);
  to += growth + (side == kRight || side == kBottom ? kOutside : 0);
  const int32_t at = isVertical ? point.x : point.y;
  return rects.area.Contains(point) && at >= from && at < to;
}

}  // namespace

tagBORDERRECTS CalcBorderRects(const tagFULLBORDER& border, BorderKind kind, const ZRECT& area) {
  constexpr int32_t kCellPadding = 5;
  tagFULLBORDER specified{};
  // Leaves everything outside the mask at 0, so that values in unspecified members can't affect
  // the layout.
  CopyMembers(border, border.mask, &specified);
  const auto space = [&](Side side) {
    return kind == BorderKind::kParagraph ? ToPixels(specified.lines[side].space) : kCellPadding;
  };
  const auto width = [&](Side side) { return ToPixels(specified.lines[side].width); };

  tagBORDERRECTS rects{.area = area, .textAreas = GetTextAreas(kind, area)};
  for (const ZRECT& text : rects.textAreas) {
    rects.shadedAreas.push_back({text.left - space(kLeft), text.top - space(kTop), text.right + space(kRight),
                                 text.bottom + space(kBottom)});
  }
  const ZRECT in = GetInnerRect(rects, specified.lines, kind);
  const ZRECT out = {in.left - width(kLeft), in.top - width(kTop), in.right + width(kRight),
                     in.bottom + width(kBottom)};
  // The left and right lines fit between the top and bottom ones, which take the corners, so the
  // outer lines don't overlap. A width of 0 gives an empty rectangle that still marks the edge.
  rects.lines[kLeft] = {out.left, in.top, in.left, in.bottom};
  rects.lines[kTop] = {out.left, out.top, out.right, in.top};
  rects.lines[kRight] = {in.right, in.top, out.right, in.bottom};
  rects.lines[kBottom] = {out.left, in.bottom, out.right, out.bottom};
  if (kind == BorderKind::kTable) {
    const ZRECT &first = rects.textAreas.front(), &last = rects.textAreas.back();
    const auto [top, bottom] = CenterInGap(first.bottom, last.top, width(kRows));
    const auto [left, right] = CenterInGap(first.right, last.left, width(kColumns));
    rects.lines[kRows] = {out.left, top, out.right, bottom};
    rects.lines[kColumns] = {left, in.top, right, in.bottom};
  }
  // Must come last, because the rectangles above are all calculated from each other at full size.
  ScaleToFit(&rects, out);
  return rects;
}

uint32_t HitTest(const tagBORDERRECTS& rects, BorderKind kind, ZPOINT point) {
  // The areas of neighboring sides overlap at the corners, where the top or bottom side wins
  // because it is tested first.
  for (const Side side : {kTop, kBottom, kLeft, kRight}) {
    if (IsHit(rects, side, point)) return 1u << side;
  }
  // Without inner lines, a click on the text selects the whole border. In a table, only clicks
  // near an inner line count there, and one where both cross selects both.
  if (kind != BorderKind::kTable) return rects.textAreas.front().Contains(point) ? uint32_t{kOuterSides} : 0;
  return IsHit(rects, kRows, point) << kRows | IsHit(rects, kColumns, point) << kColumns;
}

uint32_t GetNextSelectedSides(uint32_t selectedSides, BorderKind kind, int direction) {
  std::vector<uint32_t> order = {0,
                                 kLeftSide,
                                 kRightSide,
                                 kTopSide,
                                 kBottomSide,
                                 kLeftSide | kRightSide,
                                 kTopSide | kBottomSide,
                                 kOuterSides};
  if (kind == BorderKind::kTable) {
    order.insert(order.end(), {kOuterSides | kBetweenRows, kOuterSides | kBetweenColumns, kAllSides,
                               kBetweenColumns, kBetweenRows, kBetweenRows | kBetweenColumns});
  }
  // If the selection isn't found, `index` equals `count`, which acts like index 0 after the
  // modulo. Adding `count` keeps the sum positive when going back from the first entry: with 8
  // entries, (0 + 8 - 1) % 8 is 7, the last one.
  const ptrdiff_t count = std::ssize(order), index = std::ranges::find(order, selectedSides) - order.begin();
  // If the current selection isn't in the list, start from the first entry.
  return order[(index + count + direction) % count];
}

}  // namespace reader
