// Where new records go between others, so that as many as possible find room at one place.
#pragma once

#include "engine/storage/encoding/tumbler.h"

namespace engine {

class PositionAllocator {
 public:
  // A new position between two neighbours. An empty one stands for no neighbour.
  storage::CTumbler AllocatePosition(const storage::CTumbler& lower, const storage::CTumbler& upper);
  const storage::CTumbler& GetLast() const { return last_; }

 private:
  enum class Next { kAfter, kBefore, kAnywhere };
  Next GuessDirection(const storage::CTumbler& lower, const storage::CTumbler& upper);

  storage::CTumbler last_;
  bool wasAfter_ = true;           // the last one went behind the one before it
  uint32_t directionChanges_ = 0;  // so often in a row that was other than the time before
};

}  // namespace engine
