// The places of new records: claimed, so that two users never take the same one.
#pragma once

#include <cstdint>

#include "engine/model/infobase.h"
#include "engine/model/record_places.h"

namespace engine {

class NewPlaces final : public InfobasePart {
 public:
  explicit NewPlaces(CInfobase& infobase) : infobase_(infobase) {}

  // Behind the record with this ID, open or not, or before all others when it is zero.
  storage::CTumbler Take(const STAVID& after);
  // The record at the last place has this ID, or gets it in place of `former`. Records made one behind the
  // other need no look-up.
  void SetId(const STAVID& id) { lastId_ = id; }
  void ChangeId(const STAVID& former, const STAVID& id) {
    if (lastId_ == former) lastId_ = id;
  }

  // The next one looks its neighbours up, and locks them out.
  void Forget() { isKnown_ = false; }
  void ForgetNeighbours();  // a record is gone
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
  bool isKnown_ = false;  // else others may have changed the neighbourhood
  uint32_t claimsAhead_ = 0;
};

}  // namespace engine
