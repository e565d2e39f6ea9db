// A stretch of a document's bytes, whose fields lie at offsets. Whatever passes its end throws
// common::DamagedBytes.
#pragma once

#include <algorithm>
#include <string_view>

#include "common/bytes.h"

namespace wp {

class Stretch {
 public:
  Stretch() = default;
  explicit Stretch(std::string_view bytes) : bytes_(bytes) {}

  std::string_view Bytes() const { return bytes_; }
  size_t Size() const { return bytes_.size(); }

  uint8_t U8(size_t at) const { return Load<uint8_t>(at); }
  uint16_t U16(size_t at) const { return Load<uint16_t>(at); }
  int16_t I16(size_t at) const { return static_cast<int16_t>(U16(at)); }
  uint32_t U32(size_t at) const { return Load<uint32_t>(at); }
  // Red, green and blue.
  uint32_t Color(size_t at) const { return U16(at) | U8(at + 2) << 16; }

  Stretch Part(size_t at, size_t size) const {
    if (at > Size() || size > Size() - at) throw common::DamagedBytes();
    return Stretch({bytes_.data() + at, size});
  }
  Stretch From(size_t at) const { return Part(at, Size() - at); }
  // As much of that part as there is.
  Stretch Within(size_t at, size_t most = SIZE_MAX) const {
    return Stretch(bytes_.substr(std::min(at, Size()), most));
  }
  // Up to the first zero.
  std::string_view Text() const { return bytes_.substr(0, bytes_.find('\0')); }

 private:
  template <typename T>
  T Load(size_t at) const {
    return common::LoadLittle<T>(reinterpret_cast<const uint8_t*>(Part(at, sizeof(T)).bytes_.data()));
  }

  std::string_view bytes_;
};

}  // namespace wp
