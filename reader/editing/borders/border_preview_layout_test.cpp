/*
 * Tests that oversized borders are shrunk without losing lines, and that clicks and arrow keys
 * select the expected sides.
 */
#include "reader/editing/borders/border_preview_layout.h"

#include <gtest/gtest.h>

namespace reader {
namespace {

constexpr ZRECT kArea = {0, 0, 160, 140};

TEST(BorderLayout, ScalesLinesThatDoNotFit) {
  tagFULLBORDER border = GetBorderPreset(BorderKind::kParagraph, 5).border;
  EXPECT_EQ(CalcBorderRects(border, BorderKind::kParagraph, kArea).lines[1].Height(), 8);
  // A space and a width of 1440 twips are 96 pixels each, which makes the border 51 + 192 = 243
  // pixels wide. Only 137 are available, so the scale is about 0.56, and the thin bottom line must
  // survive it.
  border.lines[0] = {1440, 1440};
  border.lines[3].width = 1;
  const tagBORDERRECTS rects = CalcBorderRects(border, BorderKind::kParagraph, kArea);
  for (const int side : {0, 1, 3}) {
    EXPECT_FALSE(rects.lines[side].IsEmpty());
    // The lines must stay 10 pixels away from the edges, where the markers are drawn.
    EXPECT_EQ(rects.lines[side].Intersected(kArea.Inflated(-10, -10)), rects.lines[side]);
  }
}

TEST(BorderLayout, ClicksAndKeysSelectSides) {
  using enum BorderKind;
  const struct {
    BorderKind kind;
    ZPOINT point;
    uint32_t sides;
  } clicks[] = {{kParagraph, {80, 70}, kOuterSides},
                {kParagraph, {2, 45}, kTopSide},
                {kParagraph, {2, 2}, 0},
                {kCell, {125, 70}, kRightSide},
                {kTable, {65, 55}, 0},
                {kTable, {80, 70}, kBetweenRows | kBetweenColumns},
                {kTable, {80, 55}, kBetweenColumns}};
  // The empty border shows that absent lines can be clicked too.
  for (const auto& [kind, point, sides] : clicks)
    EXPECT_EQ(HitTest(CalcBorderRects({}, kind, kArea), kind, point), sides) << point.x << ',' << point.y;
  EXPECT_EQ(GetNextSelectedSides(kOuterSides, kParagraph, 1), 0u);
  // Going back from the first entry wraps around to the last, both inner lines of a table.
  EXPECT_EQ(GetNextSelectedSides(0, kTable, -1), 48u);
  // Left and top together aren't in the list, so the result is the entry after the first.
  EXPECT_EQ(GetNextSelectedSides(kLeftSide | kTopSide, kCell, 1), kLeftSide);
}

}  // namespace
}  // namespace reader
