// How a stored form changes when something changes in the middle.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace storage {

// Other bytes in place of some.
struct Splice {
  size_t at = 0;
  size_t removed = 0;
  std::vector<uint8_t> inserted;

  bool ChangesNothing() const { return removed == 0 && inserted.empty(); }
};

}  // namespace storage
