// Assigns positions to new records, and locks them so that two users never use the same position.
#pragma once

#include <cstdint>

#include "engine/model/infobase.h"
#include "engine/model/record_position_allocator.h"

namespace engine {

class RecordPositionReservation final : public InfobasePart {
 public:
  explicit RecordPositionReservation(CInfobase& infobase) : infobase_(infobase) {}

  // Returns a position for a new record after the one with the ID `predecessor`, which may still be open. If
  // this ID is zero, the new record becomes the first one in the infobase.
  storage::CTumbler ReservePosition(const STAVID& predecessor);
  // These functions store the ID of the record for which the last position was reserved. If the next record
  // is inserted after this one, `ReservePosition` already knows between which neighbors it belongs.
  void SetLastId(const STAVID& id) { lastId_ = id; }
  void ReplaceLastId(const STAVID& oldId, const STAVID& newId) {
    if (lastId_ == oldId) lastId_ = newId;
  }

  // Makes the next call to `ReservePosition` look up the neighbors again.
  void ResetNeighbors() { areNeighborsKnown_ = false; }
  void ResetAfterRemoval();  // must be called after a record was removed
  void OnChange(Change) override { ResetNeighbors(); }

 private:
  using CTumbler = storage::CTumbler;

  CTumbler LockPredecessor(const STAVID& predecessor);
  CTumbler FindNextPosition(const CTumbler& previousPosition);
  void LockNewPosition(const CTumbler& newPosition);

  CInfobase& infobase_;
  STAVID lastId_{};
  RecordPositionAllocator allocator_;
  CTumbler nextPosition_;
  bool areNeighborsKnown_ = false;  // the neighbors of the last position have not changed
  // Number of additional positions that the next call to `LockNewPosition` locks in advance.
  uint32_t reservedAhead_ = 0;
};

}  // namespace engine
