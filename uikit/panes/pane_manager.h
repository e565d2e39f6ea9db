// The data of a pane manager, which divides a window into panes.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "uikit/panes/split_tree.h"

namespace uikit {

struct CPane {
  uintptr_t value = 0;
  // The ranks and thicknesses of the strips along the left, top, right and bottom side, in this order. Where
  // two strips meet, the one with the lower rank gets the corner.
  std::array<int32_t, 4> ranks = {1, 3, 2, 4};
  std::array<int32_t, 4> strips = {};
};

struct CPaneMgr {
  ZRECT GetLayoutArea() const { return splits.GetLayoutArea(requestedArea); }
  PaneLayout LayOut() const { return splits.LayOutPanes(GetLayoutArea(), edge); }

  SplitTree splits;
  std::vector<CPane> panes = {CPane()};
  ZRECT requestedArea;
  int32_t edge = kClientEdge;
  std::optional<int32_t> singlePane;  // set if only this pane is shown
};

}  // namespace uikit
