// Finds the first character that needs special treatment, so that a writer can copy all text before it
// unchanged.
#pragma once

#include <cstdint>
#include <string_view>

namespace flt {

// Returns how many bytes come before the first byte for which `isStop` returns true. `isStop` takes a
// uint8_t. The loop is fastest if `isStop` has no branches, because the compiler can then vectorize it.
template <class Test>
size_t CountUntil(std::string_view text, Test isStop) {
  // Because the block size is fixed, the compiler can check a whole block with a few instructions.
  constexpr size_t kBlockSize = 16;
  size_t count = 0;
  for (uint8_t others = 0; text.size() - count >= kBlockSize; count += kBlockSize) {
    for (size_t i = 0; i < kBlockSize; ++i) others |= isStop(static_cast<uint8_t>(text[count + i]));
    if (others) break;
  }
  while (count < text.size() && !isStop(static_cast<uint8_t>(text[count]))) ++count;
  return count;
}

}  // namespace flt
