// The positions of many records, by number.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/storage/sets/record_set.h"

namespace engine {

// Most positions have one or two parts: both fit into one number.
class RecordPositions {
 public:
  uint32_t Add(const storage::CTumbler& position) {
    const storage::Place place(position);
    if (place.restCount || !restStart_.empty()) {
      restStart_.resize(keys_.size() + 1);
      if (place.restCount) {
        restStart_.back() = rests_.size() + 1;
        rests_.push_back(place.restCount);
        rests_.insert(rests_.end(), place.rest, place.rest + place.restCount);
      }
    }
    keys_.push_back(place.key);
    return static_cast<uint32_t>(keys_.size() - 1);
  }

  // Valid until the next one is added.
  storage::Place At(uint32_t record) const {
    storage::Place place;
    place.key = keys_[record];
    if (record < restStart_.size() && restStart_[record]) {
      const uint32_t* rest = &rests_[restStart_[record] - 1];
      place.restCount = *rest;
      place.rest = rest + 1;
    }
    return place;
  }

  void Expect(size_t records) { keys_.reserve(records); }
  void Clear() {
    keys_.clear();
    rests_.clear();
    restStart_.clear();
  }

 private:
  std::vector<uint64_t> keys_;
  std::vector<uint32_t> rests_;    // of deeper positions: the number of parts behind the second, and these
  std::vector<size_t> restStart_;  // for each record, once there are any: where that begins, plus 1
};

}  // namespace engine
