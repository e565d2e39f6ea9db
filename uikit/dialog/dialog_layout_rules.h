// Positions the controls of a dialog according to a table of rules. Each rule sets an edge or the size of a
// control relative to another control.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <vector>

#include "platform/desk/types.h"

namespace uikit {

struct RULE {
  enum Kind : int32_t {
    kStretch,  // sets an edge without moving the opposite one, or a size without moving the left or top edge
    kMove,     // sets an edge without changing the size
    kCenterVertically,
    kCenterHorizontally,
  };
  enum Metric : int32_t { kLeft, kTop, kRight, kBottom, kWidth, kHeight, kBothEdges };
  static constexpr int32_t kDialog = 0x10000;  // used as `reference` for the client area of the dialog

  Kind kind;
  Metric metric;
  int32_t id;
  int32_t lastId;  // last control of a centered group, which starts with `id`
  Metric referenceMetric;
  int32_t reference;
  int32_t percent;  // of the width or height of the reference
  int32_t offset;   // in dialog units
};

using ControlRects = std::map<int32_t, ZRECT>;

struct LayoutSolution {
  ControlRects rects;  // controls whose position and size have been fully determined by rules
  // Metrics that the rules for a control leave undetermined, with the control's ID.
  std::vector<std::pair<int32_t, RULE::Metric>> unresolved;
};

// Calculates the new rectangles. `rects` must also contain the dialog itself, as kDialog. `baseUnits` is the
// size in pixels of four horizontal and eight vertical dialog units. Returns nothing if a rule can't be
// applied.
std::optional<LayoutSolution> Layout_ApplyRules(std::span<const RULE> rules, const ControlRects& rects,
                                                ZSIZE baseUnits);

// Moves the dialog's controls according to the rules. Returns false without moving anything if the rules have
// no solution. Also returns false, and shows a message for each undetermined metric, if the rules are
// incomplete.
bool Layout_ComputeLayout(ZWND dialog, std::span<const RULE> rules);

}  // namespace uikit
