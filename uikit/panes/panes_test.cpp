/*
 * Tests splitting, dragging, strips and saved layouts without a window. Make builds a manager from
 * a list of splits, and Drag calls the split tree directly. The random test checks its layouts
 * pixel by pixel, then saves and restores them. The other tests expect fixed results, which
 * reflect the margin of 2 pixels and bars that are 6 pixels thick.
 */
#include <gtest/gtest.h>

#include <memory>
#include <random>

#include "uikit/panes/pane_manager.h"

namespace uikit {
namespace {

using Manager = std::unique_ptr<CPaneMgr, void (*)(CPaneMgr*)>;

Manager Make(const ZRECT& area, const std::vector<tagSPLITINFO>& splits) {
  Manager manager(PaneMgr_Create(), PaneMgr_Destroy);
  PaneMgr_SetPos(manager.get(), area);
  EXPECT_TRUE(PaneMgr_SetSplitInfo(manager.get(), splits));
  return manager;
}

void Drag(const Manager& manager, ZPOINT from, ZPOINT to) {
  // The bars are placed in the layout area, which can be larger than the requested one.
  manager->splits.DragBar(manager->GetLayoutArea(), manager->edge, from, to);
}

// Checks that every pixel belongs either to exactly one pane or to a bar. Bars may overlap only where one
// ends at another.
void ExpectCovered(const CPaneMgr& manager) {
  const PaneLayout layout = manager.LayOut();
  // The margin is left out, since bars extend across it but panes don't.
  const ZRECT inner = manager.GetLayoutArea().Inflated(-manager.edge, -manager.edge);
  for (int32_t y = inner.top; y < inner.bottom; ++y) {
    for (int32_t x = inner.left; x < inner.right; ++x) {
      int panes = 0, bars = 0;
      for (const ZRECT& pane : layout.panes) panes += pane.Contains({x, y});
      for (const PaneBar& bar : layout.bars) bars += bar.rect.Contains({x, y});
      // Overlapping bars count once, so a point where two bars meet gives 0 + 1.
      ASSERT_EQ(panes + (bars > 0), 1) << x << ',' << y;
    }
  }
}

TEST(Panes, RandomLayoutsCoverTheAreaAndCanBeRestored) {
  for (uint32_t seed = 0; seed < 60; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    const auto below = [&](int32_t limit) { return static_cast<int32_t>(random() % limit); };
    const Manager manager = Make({}, {});
    for (int step = 0; step < 7; ++step) {
      PaneMgr_SetPos(manager.get(), ZRECT::FromPositionAndSize({5, 7}, {below(120), below(100)}));
      // Positions range from -200 to 1199, which includes values that must be clamped.
      PaneMgr_DoSplit(manager.get(), below(PaneMgr_GetCount(manager.get())), 1 + below(2), below(1400) - 200);
      const std::vector<PaneBar> bars = manager->LayOut().bars;
      const ZRECT bar = bars[below(bars.size())].rect;
      // The top left corner of a bar can also lie in an adjoining bar, and then both are dragged.
      Drag(manager, below(2) ? bar.TopLeft() : bar.Center(), {below(200) - 40, below(200) - 40});
      ASSERT_NO_FATAL_FAILURE(ExpectCovered(*manager));
    }
    // Saved positions are thousandths of the divided part, while the tree keeps ten-thousandths of
    // the whole area. The rounding can move an edge by a pixel.
    const Manager restored = Make(manager->requestedArea, PaneMgr_GetSplitInfo(manager.get()));
    for (int32_t pane = 0; pane < PaneMgr_GetCount(manager.get()); ++pane) {
      const ZRECT was = manager->LayOut().panes[pane], is = restored->LayOut().panes[pane];
      for (const auto edge : {&ZRECT::left, &ZRECT::top, &ZRECT::right, &ZRECT::bottom}) {
        EXPECT_NEAR(is.*edge, was.*edge, 1);
      }
    }
    // At this size, one pixel is one unit of a stored position, so even the smallest change caused
    // by a second save and restore would show.
    const Manager again = Make({0, 0, 10000, 10000}, PaneMgr_GetSplitInfo(restored.get()));
    PaneMgr_SetPos(restored.get(), again->requestedArea);
    EXPECT_EQ(again->LayOut().panes, restored->LayOut().panes);
  }
}

TEST(Panes, AdjoiningBarsMoveTogetherUpToTheirLimits) {
  // Four panes whose bars cross at (100, 50).
  const Manager manager = Make({0, 0, 200, 100}, {{0, 2, 500}, {0, 1, 500}, {1, 1, 500}});
  EXPECT_EQ(PaneMgr_GetRect(manager.get(), 3), (ZRECT{103, 53, 198, 98}));
  Drag(manager, {100, 50}, {60, 30});
  EXPECT_EQ(PaneMgr_GetRect(manager.get(), 0), (ZRECT{2, 2, 57, 27}));
  EXPECT_EQ(PaneMgr_GetRect(manager.get(), 3), (ZRECT{63, 33, 198, 98}));
  Drag(manager, {150, 30}, {0, 900});  // only the horizontal bar on the right is dragged
  // The shift of 870 is cut to 65, because the bar ended at 33 and the margin starts at 98. The
  // bar now covers 92 to 98 and leaves no room for pane 3.
  EXPECT_EQ(PaneMgr_GetRect(manager.get(), 1), (ZRECT{63, 2, 198, 92}));
  EXPECT_EQ(PaneMgr_GetRect(manager.get(), 3), ZRECT{});
  EXPECT_EQ(PaneMgr_GetSplitInfo(manager.get()),
            (std::vector<tagSPLITINFO>{{0, 2, 300}, {0, 1, 300}, {1, 1, 950}}));

  const Manager row = Make({0, 0, 300, 100}, {{0, 2, 333}, {1, 2, 500}});
  Drag(row, {100, 50}, {299, 50});  // the bar stops at the next one, which doesn't move
  // The bar moves by 94 instead of 199. It fills 191 to 197, and the next bar 197 to 203, so pane
  // 1 between them has no width.
  EXPECT_EQ(PaneMgr_GetRect(row.get(), 0).right, 191);
  EXPECT_EQ(PaneMgr_GetRect(row.get(), 2).left, 203);
}

TEST(Panes, StripsOfLowerRankGetTheCorners) {
  const Manager owner = Make({0, 0, 200, 100}, {{0, 2, 500}});
  CPaneMgr* manager = owner.get();
  PaneMgr_Show(manager, 1, kShowOnePane);
  EXPECT_EQ(PaneMgr_GetTrueRect(manager, 0), ZRECT{});
  PaneMgr_AddAttachment(manager, 1, kPaneTop, 20);
  PaneMgr_AddAttachment(manager, 1, kPaneRight, 16);
  EXPECT_EQ(PaneMgr_GetRect(manager, 1), (ZRECT{2, 22, 182, 98}));
  EXPECT_EQ(PaneMgr_GetAttachmentRect(manager, 1, kPaneRight), (ZRECT{182, 2, 198, 98}));
  EXPECT_EQ(PaneMgr_GetAttachmentRect(manager, 1, kPaneTop), (ZRECT{2, 2, 182, 22}));
  EXPECT_EQ(PaneMgr_GetAttachmentRect(manager, 1, kPaneLeft), ZRECT{});
  // The right strip had rank 2 and gets 3 in exchange, so it loses the corner.
  PaneMgr_SetAttachmentOrder(manager, 1, kPaneTop, 2);
  EXPECT_EQ(PaneMgr_GetAttachmentRect(manager, 1, kPaneRight), (ZRECT{182, 22, 198, 98}));
  // Only 10 of the 14 pixels are inside the margin. The top strip of 20 is cut to them, and
  // nothing is left for the pane.
  PaneMgr_SetPos(manager, {0, 0, 200, 14});
  EXPECT_EQ(PaneMgr_GetRect(manager, 1), ZRECT{});
  EXPECT_EQ(PaneMgr_GetAttachmentRect(manager, 1, kPaneTop), (ZRECT{2, 2, 198, 12}));
}

TEST(Panes, RejectsInvalidStoredLayouts) {
  const Manager manager = Make({0, 0, 200, 100}, {{0, 2, -5}, {0, 2, 700}});
  for (const tagSPLITINFO split : {tagSPLITINFO{3, 1, 500}, {-1, 1, 500}, {0, 0, 500}, {0, 3, 500}}) {
    EXPECT_FALSE(PaneMgr_SetSplitInfo(manager.get(), {&split, 1}));
  }
  // The first split clamps -5 to 0, which leaves pane 0 without width. The second one divides this
  // empty part, so its 700 is lost and 500 is saved.
  EXPECT_EQ(PaneMgr_GetSplitInfo(manager.get()), (std::vector<tagSPLITINFO>{{0, 2, 0}, {0, 2, 500}}));
  PaneMgr_SetData(manager.get(), 3, 77);
  EXPECT_EQ(PaneMgr_GetPane(manager.get(), 77), -1);
  EXPECT_EQ(PaneMgr_GetRect(manager.get(), 3), ZRECT{});
}

}  // namespace
}  // namespace uikit
