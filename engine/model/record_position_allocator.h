// Chooses the positions of new records so that as many records as possible can be inserted in the same place.
#pragma once

#include "engine/storage/encoding/tumbler.h"

namespace engine {

class RecordPositionAllocator {
 public:
  // Returns a new position between two neighbors. An empty position means that there is no neighbor on this
  // side.
  storage::CTumbler AllocatePosition(const storage::CTumbler& previousPosition,
                                     const storage::CTumbler& nextPosition);
  const storage::CTumbler& GetLastPosition() const { return last_; }

 private:
  enum class Next { kAfter, kBefore, kAnywhere };
  Next GuessNextDirection(const storage::CTumbler& lower, const storage::CTumbler& upper);

  storage::CTumbler last_;
  bool wasAfter_ = true;           // the last record was inserted after the previous one, and not before it
  uint32_t directionChanges_ = 0;  // how many times in a row the value of `wasAfter_` has changed
};

}  // namespace engine
