/*
 * Checks how toolbar items wrap into rows and how toolbars are placed along the edges of a frame.
 * The layout tests write items and rows as short strings and compare them with expected breaks and
 * sizes. The docking tests use a fake toolbar of fixed length, so the expected coordinates follow
 * from that length and the margins. Two tests use random input to check that a result survives
 * being stored and applied again.
 */
#include <gmock/gmock.h>

#include <deque>
#include <random>

#include "reader/shell/toolbars/toolbar_docking.h"
#include "reader/shell/toolbars/toolbar_layout.h"

namespace reader::shell {
namespace {

// Creates the items of a toolbar. In `text`, "b" is a button, "-" is a separator, and "C" is a control with a
// width of 100.
std::vector<BarItem> Items(std::string_view text) {
  std::vector<BarItem> items;
  for (const char c : text)
    items.push_back(c == 'b'   ? BarItem{}
                    : c == '-' ? BarItem{BarItem::kSeparator, 8}
                               : BarItem{BarItem::kControl, 100});
  return items;
}

// Writes a slash after each item that ends its row, so "bb-/bbb" means that the break follows the
// separator.
std::string Rows(std::string_view text, const ToolbarLayout& layout) {
  std::string rows;
  for (size_t i = 0; i < text.size(); ++i) rows.append(1, text[i]).append(layout.endsRow[i] ? "/" : "");
  return rows;
}

// A button adds 23 to the width and the separator adds 8, so "bb-b" needs 3 * 23 + 8 + 2 = 79.
// Five buttons would fit into 120, but six are split evenly into three and three. Breaking at a
// separator makes the toolbar 5 higher: 50 instead of 45. The width is not a hard limit, because a
// control of 100 stays whole at width 40.
TEST(ToolbarLayout, WrapsAtSeparatorsAndBalancesRows) {
  const struct {
    const char* items;
    int32_t width;
    const char* rows;
    ZSIZE size;
  } cases[] = {
      {"", 100, "", {23, 21}},
      {"bb-b", kSingleRow, "bb-b", {79, 24}},
      {"bb-b", kSingleColumn, "b/b-/b", {25, 71}},
      {"bb-bbb", 100, "bb-/bbb", {71, 50}},
      {"bbbbbb", 120, "bbb/bbb", {71, 45}},
      {"b-C-b", 40, "b-/C-/b", {102, 76}},
  };
  for (const auto& one : cases) {
    const ToolbarLayout layout = LayOutItemsForWidth(Items(one.items), one.width);
    EXPECT_EQ(Rows(one.items, layout), one.rows);
    EXPECT_EQ(layout.size, one.size) << one.rows;
  }
  // Three rows are 66 high and fit into 70, while a fourth would need 87.
  EXPECT_EQ(Rows("bbbbbb", LayOutItemsForHeight(Items("bbbbbb"), 70)), "bb/bb/bb");

  const ToolbarLayout wrapped = LayOutItemsForWidth(Items("bb-bbb"), 100);
  EXPECT_EQ(PointToIndex(wrapped, {30, 5}, false), 1);
  EXPECT_EQ(PointToIndex(wrapped, {30, 35}, false), 4);
  // A point to the right of the last row gives the number of items, which means insertion at the
  // end.
  EXPECT_EQ(PointToIndex(wrapped, {90, 35}, false), 6);
}

TEST(ToolbarLayout, KeepsRowsWhenLaidOutAgain) {
  std::mt19937 random(7);
  for (int round = 0; round < 3000; ++round) {
    std::vector<BarItem> items(1);
    // Controls are always set apart by separators and no two separators are adjacent, which is the
    // form that CToolBar::FixupToolBar produces.
    for (size_t count = random() % 16; count > 0; --count) {
      const size_t kind = random() % 8;
      if (kind < 2 || items.back().kind == BarItem::kControl) items.push_back({BarItem::kSeparator, 8});
      items.push_back(kind == 0 ? BarItem{BarItem::kControl, static_cast<int32_t>(30 + random() % 200)}
                                : BarItem{});
    }
    const ToolbarLayout layout =
        round % 2 ? LayOutItemsForWidth(items, random() % 500) : LayOutItemsForHeight(items, random() % 300);
    // CToolBar keeps just the width of a layout, so that width must be enough to get the same rows
    // back.
    ASSERT_EQ(LayOutItemsForWidth(items, layout.size.width), layout) << round;
    for (const ZRECT& place : layout.itemRects)
      ASSERT_EQ(place.Intersected(ZRECT::FromPositionAndSize({}, layout.size)), place) << round;
  }
}

struct Bar : CControlBar {
  explicit Bar(int32_t length = 100) : length(length) {}
  ZSIZE LayOutForSide(DockSide side) override {
    return IsVertical(side) ? ZSIZE{25, length} : ZSIZE{length, 24};
  }
  int32_t length;
};

// Each toolbar has a margin of 7 at the left and right and 5 above and below. The second one
// therefore starts at 7 + 100 + 2 * 7 = 121, and the next row at 5 + 24 + 2 * 5 = 39.
TEST(Docking, DocksToolbarWhereItIsDropped) {
  const struct {
    DockSide side;
    ZPOINT dropped, first, second, third;
  } cases[] = {
      {kTop, {0, 0}, {7, 5}, {121, 5}, {235, 5}},     // after the others
      {kTop, {1, 20}, {121, 5}, {235, 5}, {7, 5}},    // before the others
      {kTop, {50, -3}, {7, 39}, {121, 39}, {50, 5}},  // above the others
      {kTop, {50, 200}, {7, 5}, {121, 5}, {50, 39}},  // below the others
      {kTop, {450, 5}, {7, 5}, {121, 5}, {7, 39}},    // beyond the end of the row
      {kLeft, {60, 30}, {7, 5}, {121, 5}, {7, 30}},
  };
  for (const auto& one : cases) {
    CDockBar dock;
    Bar bars[3];
    dock.SetFrameArea({400, 300});
    dock.Dock(&bars[0], kTop, {});
    dock.Dock(&bars[1], kTop, {});
    dock.Dock(&bars[2], one.side, one.dropped);
    EXPECT_THAT((std::array{bars[0].position, bars[1].position, bars[2].position}),
                testing::ElementsAre(one.first, one.second, one.third));
  }
}

TEST(Docking, ContinuesLongRowsOnFurtherLines) {
  CDockBar dock;
  Bar bars[4];
  for (Bar& bar : bars) dock.Dock(&bar, kTop, {});
  const auto places = [&](int32_t width) {
    dock.SetFrameArea({width, 300});
    std::vector<ZPOINT> places;
    for (const CDockBar::DockedBar& docked : dock.GetBars(kTop)) places.push_back(docked.position);
    return places;
  };
  const auto inOneRow = places(500);
  // A third toolbar would end at 235 + 100 = 335, beyond the width of 300, so the row continues on
  // a second line. At width 50 each toolbar has its own line, and the fourth is at 5 + 3 * 34 =
  // 107.
  EXPECT_THAT(places(300),
              testing::ElementsAre(ZPOINT{7, 5}, ZPOINT{121, 5}, ZPOINT{7, 39}, ZPOINT{121, 39}));
  EXPECT_EQ(dock.GetClientRect().top, 68);
  EXPECT_EQ(places(50).back(), (ZPOINT{7, 107}));
  EXPECT_EQ(places(500), inOneRow);
  EXPECT_EQ(dock.GetClientRect().top, 34);
}

TEST(Docking, AcceptsDropsOnEmptyStrips) {
  CDockBar dock;
  Bar bar;
  dock.SetFrameArea({400, 300});
  dock.Dock(&bar, kRight, {});
  // The right strip takes 25 + 2 * 7 = 39 of the width of 400.
  EXPECT_EQ(dock.GetClientRect(), (ZRECT{0, 0, 361, 300}));
  EXPECT_EQ(dock.HitTest({200, 20}), kTop);
  EXPECT_EQ(dock.HitTest({200, 21}), kFloating);
  EXPECT_EQ(dock.HitTest({22, 100}), kLeft);
  dock.Remove(&bar);
  EXPECT_EQ(dock.GetClientRect(), (ZRECT{0, 0, 400, 300}));
}

TEST(Docking, RestoresStoredPositions) {
  std::mt19937 random(3);
  for (int round = 0; round < 300; ++round) {
    CDockBar dock, restarted;
    dock.SetFrameArea({500, 400});
    // The docks hold pointers to these toolbars. A deque doesn't move its elements when it grows
    // at the end, but a vector could.
    std::deque<Bar> bars, copies;
    for (int i = 0; i < 7; ++i) bars.emplace_back(25 + random() % 250);
    for (int move = 0; move < 20; ++move) {
      // The cast comes before the subtraction because the random numbers are unsigned and would
      // wrap instead of becoming negative.
      dock.Dock(&bars[random() % bars.size()], kDockSides[random() % 4],
                {int32_t(random() % 550) - 30, int32_t(random() % 150) - 30});
    }
    for (const DockSide side : kDockSides) {
      for (const CDockBar::DockedBar& docked : dock.GetBars(side)) {
        restarted.Dock(&copies.emplace_back(static_cast<Bar*>(docked.bar)->length), side,
                       docked.bar->position);
        ASSERT_EQ(copies.back().position, docked.bar->position) << round;
      }
    }
  }
}

}  // namespace
}  // namespace reader::shell
