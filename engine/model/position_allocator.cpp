#include "engine/model/position_allocator.h"

namespace engine {

using storage::CTumbler;

// Records mostly come in runs: each behind the last one, each before it, or each between the last two. Where
// others were inserted earlier, the longer position is the later one.
PositionAllocator::Next PositionAllocator::GuessDirection(const CTumbler& lower, const CTumbler& upper) {
  if (lower != last_ && upper != last_) {
    wasAfter_ = true;
    directionChanges_ = 0;
    if (lower.Count() == upper.Count()) return Next::kAnywhere;
    return lower.Count() > upper.Count() ? Next::kAfter : Next::kBefore;
  }
  const bool isBehind = lower == last_;
  directionChanges_ = isBehind == wasAfter_ ? 0 : directionChanges_ + 1;
  wasAfter_ = isBehind;
  if (directionChanges_ == 1) return Next::kAnywhere;
  return isBehind == (directionChanges_ == 0) ? Next::kAfter : Next::kBefore;
}

// Most of the room stays where the next one is likely to go.
CTumbler PositionAllocator::AllocatePosition(const CTumbler& lower, const CTumbler& upper) {
  const Next next = lower.Empty() || upper.Empty() ? Next::kAnywhere : GuessDirection(lower, upper);
  last_ = next == Next::kAfter    ? CTumbler::NextLess(lower, upper)
          : next == Next::kBefore ? CTumbler::PrevGreater(upper, lower)
                                  : CTumbler::Middle(lower, upper);
  return last_;
}

}  // namespace engine
