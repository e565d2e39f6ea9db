/*
 * Checks the rule calculation without opening a window. Each case starts with the same dialog of
 * 300 by 200 pixels and the same two controls, so the expected rectangles can be worked out by
 * hand. The result must contain just the controls that have rules, or nothing at all if a rule
 * can't be applied.
 */
#include "uikit/dialog/dialog_layout_rules.h"

#include <gtest/gtest.h>

namespace uikit {
namespace {

using enum RULE::Kind;
using enum RULE::Metric;
constexpr int32_t kDialog = RULE::kDialog;

// A horizontal dialog unit is 2 pixels wide, and a vertical one 3 pixels high.
std::optional<LayoutSolution> Solve(const std::vector<RULE>& rules) {
  return Layout_ApplyRules(
      rules, {{kDialog, {0, 0, 300, 200}}, {1, {10, 10, 50, 30}}, {2, {100, 50, 160, 70}}}, {8, 24});
}

TEST(LayoutRules, PlaceControls) {
  // In the percentage case, the width becomes 300 * 50 / 100 + 1 * 2 = 152, which puts the right
  // edge at 10 + 152 = 162.
  const struct {
    const char* what;
    std::vector<RULE> rules;
    std::optional<ControlRects> places;
  } kCases[] = {
      {"stretch", {{kStretch, kRight, 1, 0, kRight, kDialog, 0, -7}}, ControlRects{{1, {10, 10, 286, 30}}}},
      {"move", {{kMove, kBottom, 1, 0, kBottom, kDialog, 0, -7}}, ControlRects{{1, {10, 159, 50, 179}}}},
      {"percent", {{kStretch, kWidth, 1, 0, kWidth, kDialog, 50, 1}}, ControlRects{{1, {10, 10, 162, 30}}}},
      {"waits for a later rule",
       {{kStretch, kRight, 1, 0, kLeft, 2, 0, -2}, {kMove, kRight, 2, 0, kRight, kDialog, 0, 0}},
       ControlRects{{1, {10, 10, 236, 30}}, {2, {240, 50, 300, 70}}}},
      {"centred group",
       {{kMove, kLeft, 2, 0, kRight, 1, 0, 5}, {kCenterHorizontally, kLeft, 1, 2, kBothEdges, kDialog, 0, 0}},
       ControlRects{{1, {95, 10, 135, 30}}, {2, {145, 50, 205, 70}}}},
      {"centred on a control",
       {{kCenterVertically, kLeft, 1, 1, kBothEdges, 2, 0, 1}},
       ControlRects{{1, {10, 53, 50, 73}}}},
      {"cycle", {{kMove, kLeft, 1, 0, kLeft, 2, 0, 0}, {kMove, kLeft, 2, 0, kLeft, 1, 0, 0}}, std::nullopt},
      {"unknown target", {{kMove, kLeft, 3, 0, kLeft, 2, 0, 0}}, std::nullopt},
      {"unknown reference", {{kMove, kLeft, 1, 0, kLeft, 3, 0, 0}}, std::nullopt},
  };
  for (const auto& test : kCases) {
    const std::optional<LayoutSolution> solution = Solve(test.rules);
    EXPECT_TRUE((solution ? std::optional(solution->rects) : std::nullopt) == test.places) << test.what;
  }
}

// The move makes both edges unknown, and the stretch also makes the width unknown. As both rules
// supply only the left edge, there is no second metric from which the others could be calculated.
TEST(LayoutRules, ReportUndeterminedMetrics) {
  const LayoutSolution solution =
      Solve({{kMove, kLeft, 1, 0, kLeft, 2, 0, 0}, {kStretch, kLeft, 1, 0, kLeft, 2, 0, 0}}).value();
  EXPECT_TRUE(solution.rects.empty());
  EXPECT_EQ(solution.unresolved, (std::vector{std::pair(1, kRight), std::pair(1, kWidth)}));
}

}  // namespace
}  // namespace uikit
