// The places of new records: claimed, so that two users never take the same one.
#pragma once

#include <cstdint>

#include "engine/model/infobase.h"
#include "engine/model/position_allocator.h"

namespace engine {

class NewRecordPositions final : public InfobasePart {
 public:
  explicit NewRecordPositions(CInfobase& infobase) : infobase_(infobase) {}

  // A place for a new record behind the one with this ID, open or not, or before all others when it is zero.
  storage::CTumbler ReservePosition(const STAVID& after);
  // Tell which ID the record at the last place has. When the next record goes behind that one, `Take` need
  // not look up its neighbours.
  void SetLastId(const STAVID& id) { lastId_ = id; }
  void ReplaceLastId(const STAVID& oldId, const STAVID& newId) {
    if (lastId_ == oldId) lastId_ = newId;
  }

  // The next `Take` looks up the neighbours again.
  void ResetNeighbors() { areNeighborsKnown_ = false; }
  void ResetAfterRemoval();  // after a record was removed
  void OnChange(Change) override { ResetNeighbors(); }

 private:
  using CTumbler = storage::CTumbler;

  CTumbler LockPredecessor(const STAVID& after);
  CTumbler FindNextPosition(const CTumbler& lower);
  void LockPosition(const CTumbler& newPosition);

  CInfobase& infobase_;
  STAVID lastId_{};
  PositionAllocator allocator_;
  CTumbler nextPosition_;
  bool areNeighborsKnown_ = false;  // the neighbours of the last place are as they were
  uint32_t reservedAhead_ = 0;
};

}  // namespace engine
