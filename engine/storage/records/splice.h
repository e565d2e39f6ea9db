// A change in the middle of something long.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace storage {

// Other bytes in place of some.
struct Splice {
  size_t offset = 0;
  size_t removed = 0;
  std::vector<uint8_t> inserted;

  size_t End() const { return offset + removed; }
};

}  // namespace storage
