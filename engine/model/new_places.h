// The places of new records: claimed, so that two users never take the same one.
#pragma once

#include <cstdint>

#include "engine/model/infobase.h"
#include "engine/model/record_places.h"

namespace engine {

class NewPlaces final : public InfobasePart {
 public:
  explicit NewPlaces(CInfobase& infobase) : infobase_(infobase) {}

  // A place for a new record behind the one with this ID, open or not, or before all others when it is zero.
  storage::CTumbler Take(const STAVID& after);
  // Tell which ID the record at the last place has. When the next record goes behind that one, `Take` need
  // not look up its neighbours.
  void SetId(const STAVID& id) { lastId_ = id; }
  void ChangeId(const STAVID& former, const STAVID& id) {
    if (lastId_ == former) lastId_ = id;
  }

  // The next `Take` looks up the neighbours again.
  void Forget() { isKnown_ = false; }
  void ForgetNeighbours();  // after a record was removed
  void Changed(Change) override { Forget(); }

 private:
  using CTumbler = storage::CTumbler;

  CTumbler TakeAnchor(const STAVID& after);
  CTumbler FindUpperNeighbour(const CTumbler& lower);
  void Claim(const CTumbler& place);

  CInfobase& infobase_;
  STAVID lastId_{};
  RecordPlaces places_;
  CTumbler upperNeighbour_;
  bool isKnown_ = false;  // the neighbours of the last place are as they were
  uint32_t claimsAhead_ = 0;
};

}  // namespace engine
