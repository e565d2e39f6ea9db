// A change in the middle of a long sequence of bytes.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace storage {

// Replaces `removed` bytes at `offset` with the bytes in `inserted`.
struct ByteRangeReplacement {
  size_t offset = 0;
  size_t removed = 0;
  std::vector<uint8_t> inserted;

  size_t End() const { return offset + removed; }
};

}  // namespace storage
