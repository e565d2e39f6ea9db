#include "engine/model/record_position_allocator.h"

namespace engine {

using storage::CTumbler;

// Guesses where the next record will be inserted. Records are usually inserted in series: each one after the
// previous one, each one before the previous one, or each one between the last two.
//
// If the previous record isn't one of the neighbors, the positions of the neighbors are compared. The
// position that consists of more numbers was probably assigned later, so its record is treated as the
// previous one.
RecordPositionAllocator::Next RecordPositionAllocator::GuessNextDirection(const CTumbler& lower,
                                                                          const CTumbler& upper) {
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

// Leaves most of the space on the side where the next record will probably be inserted.
CTumbler RecordPositionAllocator::AllocatePosition(const CTumbler& previousPosition,
                                                   const CTumbler& nextPosition) {
  const Next next = previousPosition.Empty() || nextPosition.Empty()
                        ? Next::kAnywhere
                        : GuessNextDirection(previousPosition, nextPosition);
  last_ = next == Next::kAfter    ? CTumbler::NextLess(previousPosition, nextPosition)
          : next == Next::kBefore ? CTumbler::PrevGreater(nextPosition, previousPosition)
                                  : CTumbler::Middle(previousPosition, nextPosition);
  return last_;
}

}  // namespace engine
