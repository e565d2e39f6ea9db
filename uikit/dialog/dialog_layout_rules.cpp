/*
 * Calculates new rectangles for a dialog's controls from a table of relative rules and then moves
 * the controls. Layout_ApplyRules does the arithmetic without touching a window: its Solver first
 * marks as unknown the metrics that the rules are going to set, and then applies each rule as soon
 * as the metrics it refers to are known. Layout_ComputeLayout measures the real controls, passes
 * them through this calculation and writes the results back. Coordinates stay relative to the
 * dialog until a control is moved.
 */
#include "uikit/dialog/dialog_layout_rules.h"

#include <algorithm>
#include <array>
#include <limits>
#include <list>

#include "common/mul_div.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/window.h"
#include "platform/dynamic_library_loading.h"
#include "uikit/dialog/base_dialog.h"

namespace uikit {
namespace {

constexpr int kMetrics = 6;

// The metrics for one direction, horizontal or vertical.
struct Axis {
  RULE::Metric near, far, size;
};
constexpr Axis kAcross{RULE::kLeft, RULE::kRight, RULE::kWidth};
constexpr Axis kDown{RULE::kTop, RULE::kBottom, RULE::kHeight};

bool IsCentering(const RULE& rule) {
  return rule.kind == RULE::kCenterVertically || rule.kind == RULE::kCenterHorizontally;
}

// Returns a reference to one of the two constants, not to a copy, because Offset() compares
// addresses to tell the directions apart. A centering rule takes its direction from its kind, and
// its `metric` is ignored.
const Axis& GetAxis(const RULE& rule) {
  if (IsCentering(rule)) return rule.kind == RULE::kCenterVertically ? kDown : kAcross;
  return rule.metric == RULE::kTop || rule.metric == RULE::kBottom || rule.metric == RULE::kHeight ? kDown
                                                                                                   : kAcross;
}

// `value` starts with the old coordinates, so an entry may only be used while the same entry in
// `known` is true. `affected` tells controls that have rules from those that stay where they are.
struct tagCHILD {
  std::array<int32_t, kMetrics> value;
  std::array<bool, kMetrics> known;
  bool affected = false;

  void Set(RULE::Metric metric, int32_t to) {
    value[metric] = to;
    known[metric] = true;
  }

  // In each direction, the size and the positions of the two edges depend on each other. As soon as two of
  // these three metrics are known, calculates the third.
  void Solve() {
    for (const auto& [near, far, size] : {kAcross, kDown}) {
      if (!known[near] && known[far] && known[size]) Set(near, value[far] - value[size]);
      if (!known[far] && known[near] && known[size]) Set(far, value[near] + value[size]);
      if (!known[size] && known[near] && known[far]) Set(size, value[far] - value[near]);
    }
  }
};
using Children = std::map<int32_t, tagCHILD>;

class Solver {
 public:
  Solver(std::span<const RULE> rules, Children children, ZSIZE baseUnits)
      : rules_(rules), children_(std::move(children)), baseUnits_(baseUnits) {
    // Center() passes in the children of a running solver, some of which have unknown metrics.
    // Resetting them makes whatever the given rules don't set count as fixed at its present value.
    for (auto& [id, child] : children_) child.known.fill(true);
  }

  // Applies the rules repeatedly until none is left or none of the remaining ones can be applied.
  std::optional<Children> Run() {
    std::list<RULE> waiting(rules_.begin(), rules_.end());
    // This must be complete before the first rule is applied. Otherwise, a rule could read an old
    // position that a later rule is about to change.
    for (const RULE& rule : rules_) MarkUnknowns(rule);
    // remove_if returns the number of rules that were applied and removed, so the loop ends after
    // a pass without progress. Two controls that are placed relative to each other, for example,
    // wait forever.
    while (
        waiting.remove_if([&](const RULE& rule) { return IsCentering(rule) ? Center(rule) : Apply(rule); })) {
    }
    if (!waiting.empty()) return std::nullopt;
    return std::move(children_);
  }

 private:
  std::vector<int32_t> Targets(const RULE& rule) const {
    std::vector<int32_t> ids;
    for (const auto& [id, child] : children_) {
      if (id != RULE::kDialog && id >= rule.id && id <= (IsCentering(rule) ? rule.lastId : rule.id))
        ids.push_back(id);
    }
    return ids;
  }

  void MarkUnknowns(const RULE& rule) {
    const Axis& axis = GetAxis(rule);
    for (const int32_t id : Targets(rule)) {
      tagCHILD& child = children_.at(id);
      child.affected = true;
      // Moving and centering change both edges and keep the size. Stretching keeps one edge: for
      // kRight as well as for kWidth, the right edge and the width become unknown while the left
      // edge stays known.
      if (rule.kind != RULE::kStretch) {
        child.known[axis.near] = child.known[axis.far] = false;
      } else if (rule.metric < kMetrics) {
        child.known[rule.metric] = child.known[rule.metric == axis.size ? axis.far : axis.size] = false;
      }
    }
  }

  int32_t Offset(const RULE& rule) const {
    return &GetAxis(rule) == &kDown ? common::MulDiv(rule.offset, baseUnits_.height, 8)
                                    : common::MulDiv(rule.offset, baseUnits_.width, 4);
  }

  // Returns the metrics of the control that the rule refers to. Returns nothing if the required metrics
  // aren't known yet.
  std::optional<tagCHILD> Reference(const RULE& rule) const {
    const auto found = children_.find(rule.reference);
    if (found == children_.end()) return std::nullopt;
    tagCHILD reference = found->second;
    const RULE::Metric metric = rule.referenceMetric;
    const Axis& axis = GetAxis(rule);
    if (metric == RULE::kBothEdges ? !reference.known[axis.near] || !reference.known[axis.far]
                                   : !reference.known[metric])
      return std::nullopt;
    // Only sizes are scaled, and `percent` has no effect on edges. 50 percent of a width of 300 is
    // 150, and with 0 percent only the rule's offset remains, which gives a fixed size.
    if (metric == RULE::kWidth || metric == RULE::kHeight)
      reference.value[metric] = reference.value[metric] * rule.percent / 100;
    return reference;
  }

  bool Apply(const RULE& rule) {
    const std::optional<tagCHILD> reference = Reference(rule);
    if (!reference || Targets(rule).empty() || rule.metric >= kMetrics || rule.referenceMetric >= kMetrics)
      return false;
    tagCHILD& child = children_.at(rule.id);
    child.Set(rule.metric, reference->value[rule.referenceMetric] + Offset(rule));
    child.Solve();
    return true;
  }

  // Centers a group of controls. First uses the other rules for these controls to determine their positions
  // relative to each other, and then moves all of them by the same distance.
  bool Center(const RULE& rule) {
    const Axis& axis = GetAxis(rule);
    const std::optional<tagCHILD> reference = Reference(rule);
    const std::vector<int32_t> group = Targets(rule);
    if (!reference || group.empty() ||
        !std::ranges::all_of(group, [&](int32_t id) { return children_.at(id).known[axis.size]; }))
      return false;
    // Leaving out the centering rules keeps the nested solver from calling this method again.
    // Rules for sizes aren't needed, because the sizes are already known here.
    std::vector<RULE> ownRules;
    std::ranges::copy_if(rules_, std::back_inserter(ownRules), [&](const RULE& own) {
      return !IsCentering(own) && own.id >= rule.id && own.id <= rule.lastId &&
             (own.metric == axis.near || own.metric == axis.far);
    });
    const std::optional<Children> spaced = Solver(ownRules, children_, baseUnits_).Run();
    if (!spaced) return false;

    int32_t near = std::numeric_limits<int32_t>::max(), far = std::numeric_limits<int32_t>::min();
    for (const int32_t id : group) {
      near = std::min(near, spaced->at(id).value[axis.near]);
      far = std::max(far, spaced->at(id).value[axis.far]);
    }
    // For controls from 10 to 50 and from 60 to 120 in a dialog 300 pixels wide, the group is 110
    // pixels wide. The shift is (300 - 110) / 2 + 0 - 10 = 85, so the controls start at 95 and
    // 145.
    const int32_t shift =
        (reference->value[axis.size] - (far - near)) / 2 + reference->value[axis.near] - near + Offset(rule);
    for (const int32_t id : group) {
      for (const RULE::Metric edge : {axis.near, axis.far})
        children_.at(id).Set(edge, spaced->at(id).value[edge] + shift);
    }
    return true;
  }

  std::span<const RULE> rules_;
  Children children_;
  ZSIZE baseUnits_;
};

ZRECT GetRectIn(ZWND dialog, ZWND control) {
  const ZRECT onScreen = desk::Wnd_GetScreenRect(control);
  return ZRECT::FromPositionAndSize(desk::Wnd_FromScreen(dialog, onScreen.TopLeft()), onScreen.Size());
}

}  // namespace

std::optional<LayoutSolution> Layout_ApplyRules(std::span<const RULE> rules, const ControlRects& rects,
                                                ZSIZE baseUnits) {
  Children children;
  // The order must be that of RULE::Metric, whose values are the indexes.
  for (const auto& [id, place] : rects)
    children[id].value = {place.left, place.top, place.right, place.bottom, place.Width(), place.Height()};
  const std::optional<Children> solved = Solver(rules, std::move(children), baseUnits).Run();
  if (!solved) return std::nullopt;
  LayoutSolution solution;
  for (const auto& [id, child] : *solved) {
    for (int metric = 0; metric < kMetrics; ++metric) {
      if (!child.known[metric]) solution.unresolved.emplace_back(id, static_cast<RULE::Metric>(metric));
    }
    // A control that has rules but still lacks a metric gets no rectangle. It only appears in
    // `unresolved`, so callers never see a half-calculated position.
    if (child.affected && std::ranges::count(child.known, false) == 0) {
      solution.rects[id] =
          ZRECT::FromPositionAndSize({child.value[RULE::kLeft], child.value[RULE::kTop]},
                                     {child.value[RULE::kWidth], child.value[RULE::kHeight]});
    }
  }
  return solution;
}

bool Layout_ComputeLayout(ZWND dialog, std::span<const RULE> rules) {
  const std::vector<int> ids = desk::Dlg_ControlIds(dialog);
  ControlRects places{{RULE::kDialog, desk::Wnd_GetClientRect(dialog)}};
  for (const int id : ids) places[id] = GetRectIn(dialog, desk::Dlg_GetControl(dialog, id));
  const std::optional<LayoutSolution> solution =
      Layout_ApplyRules(rules, places, desk::Dlg_BaseUnits(dialog));
  if (!solution || ids.empty()) return false;

  // `ids` is in tab order, in which a group box comes before the controls that it contains. Moving the box
  // also moves these controls, so their own positions are set afterwards.
  for (const int id : ids) {
    const auto placed = solution->rects.find(id);
    if (placed == solution->rects.end()) continue;
    const ZWND control = desk::Dlg_GetControl(dialog, id);
    // Both positions are read after the surrounding box has been moved. If a control is at (30,
    // 40) in the dialog and at (10, 15) in its box, the difference is (-20, -25), which converts
    // the calculated position to the box's coordinates.
    const ZPOINT toParent = desk::Wnd_GetRect(control).TopLeft() - GetRectIn(dialog, control).TopLeft();
    desk::Wnd_Move(control, placed->second.Moved(toParent.x, toParent.y));
  }
  constexpr const char* kNames[kMetrics] = {"left", "top", "right", "bottom", "width", "height"};
  for (const auto& [id, metric] : solution->unresolved)
    SMessageBox(nullptr, "Layout couldn't find %s of id=%d", platform::GetProgramPath(), desk::kBoxOk,
                {kNames[metric], id});
  return solution->unresolved.empty();
}

}  // namespace uikit
