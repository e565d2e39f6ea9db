/*
 * Turns a growing list of splits into rectangles for panes and bars. Splits keep their positions
 * in ten-thousandths of the whole area, independent of its size in pixels. Split and Save use
 * GetRegions to convert from and to thousandths of the divided part. LayOutPanes descends the tree
 * from split 0 and fits the bars into the pixels; DragBar starts from that layout and writes
 * positions back. List indexes serve as links and determine pane numbers, so the order of the
 * splits must not change.
 */
#include "uikit/panes/split_tree.h"

#include <algorithm>
#include <limits>

#include "common/mul_div.h"

namespace uikit {
namespace {

using common::MulDiv;

constexpr int32_t kThousand = 1000;
// Three parallel bars get 48 pixels, enough for their 18 pixels and a margin of 2 on both sides.
constexpr int32_t kMinSpacePerBar = 16;

// The two edges of a rectangle that limit the movement of a bar. Horizontal bars move between top and bottom,
// vertical ones between left and right.
struct Axis {
  int32_t ZRECT::*start;
  int32_t ZRECT::*end;

  int32_t Extent(const ZRECT& rect) const { return rect.*end - rect.*start; }
  ZRECT WithStart(ZRECT rect, int32_t value) const { return rect.*start = value, rect; }
  ZRECT WithEnd(ZRECT rect, int32_t value) const { return rect.*end = value, rect; }
};

Axis GetAxis(int32_t orientation) {
  return orientation == kSplitHorizontal ? Axis{&ZRECT::top, &ZRECT::bottom}
                                         : Axis{&ZRECT::left, &ZRECT::right};
}

}  // namespace

// The space for a split or a pane. `inner` is the space without the surrounding bars and margin, `outer`
// includes them.
struct SplitTree::Region {
  ZRECT inner, outer;
};

struct SplitTree::Walk {
  ZRECT area;
  PaneLayout layout;
};

int32_t SplitTree::Split(int32_t pane, int32_t orientation, int32_t thousandths) {
  if (pane < 0 || pane >= GetPaneCount() ||
      (orientation != kSplitHorizontal && orientation != kSplitVertical)) {
    return -1;
  }
  const Axis axis = GetAxis(orientation);
  // The parts of the splits come first in the list, then those of the panes. If pane 1 covers 3330
  // to 10000, 500 thousandths of it are 3335, and the bar goes to 6665.
  const ZRECT share = GetRegions()[splits_.size() + pane];
  const int32_t offset = MulDiv(axis.Extent(share), std::clamp(thousandths, 0, kThousand), kThousand);

  // Adds the new split to the tree: below the last split of this pane, or if there is none, below the split
  // that created the pane.
  const auto added = static_cast<int32_t>(splits_.size());
  const auto last =
      std::find_if(splits_.rbegin(), splits_.rend(), [&](const Node& n) { return n.pane == pane; });
  if (last != splits_.rend()) {
    // The pane keeps its number on the first side of its bar, where its latest split has no child
    // yet.
    last->first = added;
  } else if (pane > 0) {
    splits_[pane - 1].second = added;
  }
  // Must follow the linking above, because growing the vector can invalidate `last`.
  splits_.push_back({pane, orientation, share.*axis.start + offset});
  return added + 1;
}

// Replays the splits in the order they were made. The divided pane shrinks to the first side, and
// the new pane is appended with the second, so its index is its number.
std::vector<ZRECT> SplitTree::GetRegions() const {
  std::vector<ZRECT> shares, panes = {{0, 0, kWhole, kWhole}};
  for (const Node& split : splits_) {
    const Axis axis = GetAxis(split.orientation);
    const ZRECT divided = panes[split.pane];
    shares.push_back(divided);
    panes[split.pane] = axis.WithEnd(divided, split.position);
    panes.push_back(axis.WithStart(divided, split.position));
  }
  shares.insert(shares.end(), panes.begin(), panes.end());
  return shares;
}

std::vector<tagSPLITINFO> SplitTree::Save() const {
  const std::vector<ZRECT> shares = GetRegions();
  std::vector<tagSPLITINFO> saved;
  for (const Node& split : splits_) {
    const Axis axis = GetAxis(split.orientation);
    const ZRECT& share = shares[saved.size()];
    const int32_t extent = axis.Extent(share);
    // An empty part has no proportions. Any value restores the same position there, so the middle
    // is saved.
    saved.push_back(
        {split.pane, split.orientation,
         extent > 0 ? MulDiv(split.position - share.*axis.start, kThousand, extent) : kThousand / 2});
  }
  return saved;
}

ZRECT SplitTree::GetLayoutArea(ZRECT requestedArea) const {
  for (const int32_t orientation : {kSplitHorizontal, kSplitVertical}) {
    const Axis axis = GetAxis(orientation);
    const auto bars = static_cast<int32_t>(std::ranges::count(splits_, orientation, &Node::orientation));
    requestedArea.*axis.end =
        std::max(requestedArea.*axis.end, requestedArea.*axis.start + bars * kMinSpacePerBar);
  }
  return requestedArea;
}

// Returns the pixels that the bars of this subtree need if all panes shrink to nothing. Bars of
// the given orientation add up. The two sides of a crossing bar lie next to each other, so only
// the larger one counts.
int32_t SplitTree::GetBarSpace(int32_t split, int32_t orientation) const {
  if (split == kNone) return 0;
  const Node& node = splits_[split];
  const int32_t first = GetBarSpace(node.first, orientation), second = GetBarSpace(node.second, orientation);
  return node.orientation == orientation ? first + kBarThickness + second : std::max(first, second);
}

void SplitTree::LayOutSplit(int32_t split, int32_t pane, const Region& region, Walk* walk) const {
  if (split == kNone) {
    walk->layout.panes[pane] = region.inner;
    return;
  }
  const Node& node = splits_[split];
  const Axis axis = GetAxis(node.orientation);
  // The position refers to the whole area and not to the region, so nested bars stay in place when
  // an outer bar moves.
  const int32_t line = walk->area.*axis.start + MulDiv(node.position, axis.Extent(walk->area), kWhole);
  const int32_t minStart = region.inner.*axis.start + GetBarSpace(node.first, node.orientation);
  const int32_t maxStart =
      region.inner.*axis.end - GetBarSpace(node.second, node.orientation) - kBarThickness;
  const int32_t start = std::max(minStart, std::min(line - kBarThickness / 2, maxStart)),
                end = start + kBarThickness;

  walk->layout.bars[split] = {node.orientation, axis.WithEnd(axis.WithStart(region.outer, start), end)};
  // The outer rectangles of both sides include this bar, so bars that end here overlap it. The
  // recursion must also come before the limits below, which read the positions of nested bars.
  LayOutSplit(node.first, pane, {axis.WithEnd(region.inner, start), axis.WithEnd(region.outer, end)}, walk);
  LayOutSplit(node.second, split + 1,
              {axis.WithStart(region.inner, end), axis.WithStart(region.outer, start)}, walk);

  // The bar can be dragged until the smallest pane next to it has disappeared.
  PaneBar& bar = walk->layout.bars[split];
  bar.minShift = region.inner.*axis.start - start;
  bar.maxShift = region.inner.*axis.end - end;
  std::vector<int32_t> within = {node.first, node.second};
  while (!within.empty()) {
    const int32_t other = within.back();
    within.pop_back();
    if (other == kNone) continue;
    // Continues below crossing bars too, since parallel bars can be nested in them.
    within.insert(within.end(), {splits_[other].first, splits_[other].second});
    if (splits_[other].orientation != node.orientation) continue;
    const ZRECT& rect = walk->layout.bars[other].rect;
    if (rect.*axis.start < start) {
      bar.minShift = std::max(bar.minShift, rect.*axis.end - start);
    } else {
      bar.maxShift = std::min(bar.maxShift, rect.*axis.start - end);
    }
  }
}

PaneLayout SplitTree::LayOutPanes(const ZRECT& area, int32_t edge) const {
  Walk walk{area, {std::vector<ZRECT>(GetPaneCount()), std::vector<PaneBar>(splits_.size())}};
  LayOutSplit(splits_.empty() ? kNone : 0, 0, {area.Inflated(-edge, -edge), area}, &walk);
  return walk.layout;
}

void SplitTree::DragBar(const ZRECT& area, int32_t edge, ZPOINT startPoint, ZPOINT endPoint) {
  const std::vector<PaneBar> bars = LayOutPanes(area, edge).bars;
  ZPOINT shift = endPoint - startPoint;
  auto shiftOf = [&](const PaneBar& bar) -> int32_t& {
    return bar.orientation == kSplitHorizontal ? shift.y : shift.x;
  };
  for (const PaneBar& bar : bars) {
    // The range of each bar includes 0, so a further clamp only brings the shift closer to 0 and
    // keeps within the earlier limits.
    if (bar.rect.Contains(startPoint)) shiftOf(bar) = std::clamp(shiftOf(bar), bar.minShift, bar.maxShift);
  }
  // A bar may have been displaced to make room for others. Store its visible position, so that it doesn't
  // jump back.
  for (size_t i = 0; i < bars.size(); ++i) {
    const Axis axis = GetAxis(bars[i].orientation);
    const int32_t line = bars[i].rect.*axis.start + kBarThickness / 2 - area.*axis.start +
                         (bars[i].rect.Contains(startPoint) ? shiftOf(bars[i]) : 0);
    if (line != MulDiv(splits_[i].position, axis.Extent(area), kWhole)) {
      splits_[i].position = MulDiv(line, kWhole, axis.Extent(area));
    }
  }
}

}  // namespace uikit
