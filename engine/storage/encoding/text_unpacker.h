// Expands a compressed text piece by piece, so that neither form need be whole in memory.
#pragma once

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "common/bytes.h"

namespace storage {

// Each call gives the next bytes of the text, which are valid until the next one. Only `Finish` tells whether
// they were all: it throws DamagedBytes when they were not.
class TextUnpacker {
 public:
  common::Bytes Unpack(common::Bytes chunk);
  common::Bytes Finish();

 private:
  common::Bytes Expand(bool isLastChunk);

  std::vector<uint8_t> stored_, text_;  // what is not expanded yet, and what copies may reach back to
  std::optional<std::pair<uint8_t, uint8_t>> header_;
  size_t bit_ = 0;  // where the next token begins
  bool hasEnded_ = false;
};

}  // namespace storage
