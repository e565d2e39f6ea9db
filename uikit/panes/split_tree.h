// The tree of splits that divides an area, and the calculation of the positions of panes and bars.
#pragma once

#include <cstdint>
#include <vector>

#include "uikit/panes/panes.h"

namespace uikit {

constexpr int32_t kBarThickness = 6;
constexpr int32_t kClientEdge = 2;

struct PaneBar {
  int32_t orientation = 0;
  // Also covers the points where this bar meets other bars. If the user presses the mouse button at such a
  // point, all bars that meet there are dragged.
  ZRECT rect;
  // How far the bar can move up or to the left (0 or negative), and how far down or to the right.
  int32_t minShift = 0, maxShift = 0;
};

// Panes are indexed by their number, bars by the order of their splits.
struct PaneLayout {
  std::vector<ZRECT> panes;
  std::vector<PaneBar> bars;
};

class SplitTree {
 public:
  int32_t GetPaneCount() const { return static_cast<int32_t>(splits_.size()) + 1; }
  // See PaneMgr_DoSplit and PaneMgr_GetSplitInfo.
  int32_t Split(int32_t pane, int32_t orientation, int32_t thousandths);
  std::vector<tagSPLITINFO> Save() const;

  // Returns the requested area, enlarged if it is too small for all bars.
  ZRECT GetLayoutArea(ZRECT requestedArea) const;
  PaneLayout LayOutPanes(const ZRECT& area, int32_t edge) const;

  // Moves the bars at `startPoint` toward `endPoint`: horizontal bars vertically, and vertical bars
  // horizontally. Several bars of the same orientation move together, only as far as all of them can.
  void DragBar(const ZRECT& area, int32_t edge, ZPOINT startPoint, ZPOINT endPoint);

 private:
  // Split n creates pane n + 1. `first` and `second` are the later splits on the two sides of the bar, or
  // kNone if there is just a pane.
  struct Node {
    int32_t pane;  // the pane that was split
    int32_t orientation;
    int32_t position;  // 0 to kWhole, relative to the whole area
    int32_t first = kNone, second = kNone;
  };
  struct Region;
  struct Walk;
  static constexpr int32_t kNone = -1;
  static constexpr int32_t kWhole = 10000;

  // Returns the part of the whole area that each split divides, followed by the part that each pane covers.
  std::vector<ZRECT> GetRegions() const;
  int32_t GetBarSpace(int32_t split, int32_t orientation) const;
  void LayOutSplit(int32_t split, int32_t pane, const Region& region, Walk* walk) const;

  std::vector<Node> splits_;
};

}  // namespace uikit
