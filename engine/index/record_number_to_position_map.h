// Stores the positions of many records. Each record is identified by a number.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/storage/record_sets/record_set.h"

namespace engine {

// Stores positions compactly. A position consists of numbers called parts (storage::CTumbler). Most positions
// have only one or two parts, which fit into a single 64-bit number.
class RecordNumberToPositionMap {
 public:
  uint32_t Add(const storage::CTumbler& position) {
    const storage::PackedPosition packed(position);
    if (packed.furtherPartCount || !furtherPartsStart_.empty()) {
      furtherPartsStart_.resize(keys_.size() + 1);
      if (packed.furtherPartCount) {
        furtherPartsStart_.back() = furtherParts_.size() + 1;
        furtherParts_.push_back(packed.furtherPartCount);
        furtherParts_.insert(furtherParts_.end(), packed.furtherParts,
                             packed.furtherParts + packed.furtherPartCount);
      }
    }
    keys_.push_back(packed.key);
    return static_cast<uint32_t>(keys_.size() - 1);
  }

  // The returned position is valid until another one is added.
  storage::PackedPosition GetPosition(uint32_t recordNumber) const {
    storage::PackedPosition packed;
    packed.key = keys_[recordNumber];
    if (recordNumber < furtherPartsStart_.size() && furtherPartsStart_[recordNumber]) {
      const uint32_t* parts = &furtherParts_[furtherPartsStart_[recordNumber] - 1];
      packed.furtherPartCount = *parts;
      packed.furtherParts = parts + 1;
    }
    return packed;
  }

  void ReserveRecords(size_t recordCount) { keys_.reserve(recordCount); }
  void Clear() {
    keys_.clear();
    furtherParts_.clear();
    furtherPartsStart_.clear();
  }

 private:
  std::vector<uint64_t> keys_;
  // For positions with more than two parts: the number of further parts, followed by these parts.
  std::vector<uint32_t> furtherParts_;
  // For each record, the index in `furtherParts_` plus 1, or 0 if there are no further parts. This is empty
  // until the first record with further parts is added.
  std::vector<size_t> furtherPartsStart_;
};

}  // namespace engine
