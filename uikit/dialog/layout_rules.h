// Places a dialog's controls by a table of rules, each of which ties an edge or size to that of another
// control.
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
    kStretch,  // sets an edge while the opposite one stays, or a size while left or top stay
    kMove,     // sets an edge while the size stays
    kCenterVertically,
    kCenterHorizontally,
  };
  enum Metric : int32_t { kLeft, kTop, kRight, kBottom, kWidth, kHeight, kBothEdges };
  static constexpr int32_t kDialog = 0x10000;  // as a reference: the dialog's inside

  Kind kind;
  Metric metric;
  int32_t id;
  int32_t lastId;  // a centred group is all controls from `id` to this
  Metric referenceMetric;
  int32_t reference;
  int32_t percent;  // of the reference's width or height
  int32_t offset;   // dialog units
};

using ControlRects = std::map<int32_t, ZRECT>;

struct LayoutSolution {
  ControlRects rects;                                        // of the controls that rules have placed wholly
  std::vector<std::pair<int32_t, RULE::Metric>> unresolved;  // what the rules leave unsaid of the others
};

// Among `places` stands kDialog. `baseUnits` are the pixels of four dialog units across and eight down.
// Nothing when a rule can't be applied.
std::optional<LayoutSolution> Layout_ApplyRules(std::span<const RULE> rules, const ControlRects& rects,
                                                ZSIZE baseUnits);

// Moves the dialog's controls. False when the rules have no solution, and then nothing moves; or when they
// leave something open, which a message names.
bool Layout_ComputeLayout(ZWND dialog, std::span<const RULE> rules);

}  // namespace uikit
