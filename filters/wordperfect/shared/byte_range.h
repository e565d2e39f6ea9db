// A part of a document's bytes, from which values can be read by offset. Reading beyond its end throws
// common::DamagedBytes.
#pragma once

#include <algorithm>
#include <string_view>

#include "common/byte_reader_and_writer.h"

namespace wp {

class ByteRange {
 public:
  ByteRange() = default;
  explicit ByteRange(std::string_view bytes) : bytes_(bytes) {}

  std::string_view Bytes() const { return bytes_; }
  size_t Size() const { return bytes_.size(); }

  uint8_t U8(size_t offset) const { return Load<uint8_t>(offset); }
  uint16_t U16(size_t offset) const { return Load<uint16_t>(offset); }
  int16_t I16(size_t offset) const { return static_cast<int16_t>(U16(offset)); }
  uint32_t U32(size_t offset) const { return Load<uint32_t>(offset); }
  // Reads a color, which consists of three bytes for red, green and blue.
  uint32_t Color(size_t offset) const { return U16(offset) | U8(offset + 2) << 16; }

  ByteRange Slice(size_t offset, size_t size) const {
    if (offset > Size() || size > Size() - offset) throw common::DamagedBytes();
    return ByteRange({bytes_.data() + offset, size});
  }
  ByteRange SliceFrom(size_t offset) const { return Slice(offset, Size() - offset); }
  // Like `Slice`, but returns only the bytes that exist if the range extends beyond the end.
  ByteRange SliceAvailable(size_t offset, size_t maxSize = SIZE_MAX) const {
    return ByteRange(bytes_.substr(std::min(offset, Size()), maxSize));
  }
  // Returns the text up to the first null character.
  std::string_view Text() const { return bytes_.substr(0, bytes_.find('\0')); }

 private:
  template <typename T>
  T Load(size_t offset) const {
    return common::LoadLittleEndian<T>(
        reinterpret_cast<const uint8_t*>(Slice(offset, sizeof(T)).bytes_.data()));
  }

  std::string_view bytes_;
};

}  // namespace wp
