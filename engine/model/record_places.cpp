#include "engine/model/record_places.h"

namespace engine {

using storage::CTumbler;

// Records mostly come in runs: each behind the last one, each before it, or each between the last two. Where
// others were inserted earlier, the longer position is the later one.
RecordPlaces::Next RecordPlaces::Guess(const CTumbler& lower, const CTumbler& upper) {
  if (lower != last_ && upper != last_) {
    wasBehind_ = true;
    turns_ = 0;
    if (lower.Count() == upper.Count()) return Next::kAnywhere;
    return lower.Count() > upper.Count() ? Next::kBehind : Next::kBefore;
  }
  const bool isBehind = lower == last_;
  turns_ = isBehind == wasBehind_ ? 0 : turns_ + 1;
  wasBehind_ = isBehind;
  if (turns_ == 1) return Next::kAnywhere;
  return isBehind == (turns_ == 0) ? Next::kBehind : Next::kBefore;
}

// Most of the room stays where the next one is likely to go.
CTumbler RecordPlaces::Take(const CTumbler& lower, const CTumbler& upper) {
  const Next next = lower.Empty() || upper.Empty() ? Next::kAnywhere : Guess(lower, upper);
  last_ = next == Next::kBehind   ? CTumbler::NextLess(lower, upper)
          : next == Next::kBefore ? CTumbler::PrevGreater(upper, lower)
                                  : CTumbler::Middle(lower, upper);
  return last_;
}

}  // namespace engine
