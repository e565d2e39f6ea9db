// The plain stretch at the start of a text, which a writer passes on in one piece.
#pragma once

#include <cstdint>
#include <string_view>

namespace flt {

// The bytes up to the first for which `isOther` holds. It gets a uint8_t, and is quick when it has no
// branches.
template <class Test>
size_t CountUntil(std::string_view text, Test isStop) {
  constexpr size_t kBlockSize = 16;  // a fixed number of bytes, for which the compiler needs few instructions
  size_t count = 0;
  for (uint8_t others = 0; text.size() - count >= kBlockSize; count += kBlockSize) {
    for (size_t i = 0; i < kBlockSize; ++i) others |= isStop(static_cast<uint8_t>(text[count + i]));
    if (others) break;
  }
  while (count < text.size() && !isStop(static_cast<uint8_t>(text[count]))) ++count;
  return count;
}

}  // namespace flt
