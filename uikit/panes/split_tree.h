// The splits of an area as a tree, and where its panes and bars come to lie.
#pragma once

#include <cstdint>
#include <vector>

#include "uikit/panes/panes.h"

namespace uikit {

constexpr int32_t kBarThickness = 6;
constexpr int32_t kClientEdge = 2;

struct PaneBar {
  int32_t orientation = 0;
  ZRECT rect;  // it reaches across the bars on which it ends, so that a press there takes both
  // How far it can move towards the start (not above 0) and towards the end.
  int32_t minShift = 0, maxShift = 0;
};

// Panes by their number, bars in the order of their splits.
struct PaneLayout {
  std::vector<ZRECT> panes;
  std::vector<PaneBar> bars;
};

class SplitTree {
 public:
  int32_t PaneCount() const { return static_cast<int32_t>(splits_.size()) + 1; }
  // As PaneMgr_DoSplit and PaneMgr_GetSplitInfo.
  int32_t Split(int32_t pane, int32_t orientation, int32_t thousandths);
  std::vector<tagSPLITINFO> Save() const;

  // What is laid out for a given rectangle: at least as much as the bars need.
  ZRECT GetLayoutArea(ZRECT requestedArea) const;
  PaneLayout LayOut(const ZRECT& area, int32_t edge) const;

  // Moves the bars under `from` towards `to`, each across its own line and as far as all of them can go.
  void Drag(const ZRECT& area, int32_t edge, ZPOINT from, ZPOINT to);

 private:
  // Split n makes pane n + 1. What lies on each side of its bar is a later split, or else just a pane.
  struct Node {
    int32_t pane;  // the one that was split
    int32_t orientation;
    int32_t position;  // 0 to kWhole across the whole area
    int32_t first = kNone, second = kNone;
  };
  struct Region;
  struct Walk;
  static constexpr int32_t kNone = -1;
  static constexpr int32_t kWhole = 10000;

  // The part of the whole that each split divides, followed by the part of each pane.
  std::vector<ZRECT> GetRegions() const;
  int32_t GetBarSpace(int32_t split, int32_t orientation) const;
  void LayOutSplit(int32_t split, int32_t pane, const Region& region, Walk* walk) const;

  std::vector<Node> splits_;
};

}  // namespace uikit
