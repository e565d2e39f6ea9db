// Stores the positions of many records. Each record is identified by a number.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/storage/sets/record_set.h"

namespace engine {

// Most positions have only one or two parts. Both of them fit into one 64-bit number.
class RecordPositions {
 public:
  uint32_t Add(const storage::CTumbler& position) {
    const storage::PackedPosition place(position);
    if (place.furtherPartCount || !restStart_.empty()) {
      restStart_.resize(keys_.size() + 1);
      if (place.furtherPartCount) {
        restStart_.back() = rests_.size() + 1;
        rests_.push_back(place.furtherPartCount);
        rests_.insert(rests_.end(), place.furtherParts, place.furtherParts + place.furtherPartCount);
      }
    }
    keys_.push_back(place.key);
    return static_cast<uint32_t>(keys_.size() - 1);
  }

  // The returned position is valid until another one is added.
  storage::PackedPosition GetPosition(uint32_t record) const {
    storage::PackedPosition place;
    place.key = keys_[record];
    if (record < restStart_.size() && restStart_[record]) {
      const uint32_t* rest = &rests_[restStart_[record] - 1];
      place.furtherPartCount = *rest;
      place.furtherParts = rest + 1;
    }
    return place;
  }

  void Reserve(size_t count) { keys_.reserve(count); }
  void Clear() {
    keys_.clear();
    rests_.clear();
    restStart_.clear();
  }

 private:
  std::vector<uint64_t> keys_;
  // For positions with more than two parts: the number of further parts, followed by these parts.
  std::vector<uint32_t> rests_;
  // For each record, the index in `rests_` plus 1, or 0 if there are no further parts. This is empty until
  // the first record with further parts is added.
  std::vector<size_t> restStart_;
};

}  // namespace engine
