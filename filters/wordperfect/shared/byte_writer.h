// Builds a sequence of bytes field by field.
#pragma once

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

namespace wp {

class ByteWriter {
 public:
  ByteWriter& U8(uint32_t value) {
    bytes_ += static_cast<char>(value);
    return *this;
  }
  ByteWriter& U8s(std::initializer_list<uint8_t> values) {
    return Append({reinterpret_cast<const char*>(values.begin()), values.size()});
  }
  ByteWriter& U16(uint32_t value) {
    return U8s({static_cast<uint8_t>(value), static_cast<uint8_t>(value >> 8)});
  }
  ByteWriter& U32(uint32_t value) { return U16(value).U16(value >> 16); }
  // Writes a length in 16 bits. If the length is negative or too large, writes the nearest possible value.
  ByteWriter& Length(int64_t value) {
    return U16(static_cast<uint32_t>(std::clamp<int64_t>(value, 0, INT16_MAX)));
  }
  ByteWriter& SignedLength(int32_t value) { return U16(std::clamp<int32_t>(value, INT16_MIN, INT16_MAX)); }
  // Writes a color as three bytes for red, green and blue.
  ByteWriter& Color(uint32_t color) { return U16(color).U8(color >> 16); }
  ByteWriter& Append(std::string_view bytes) {
    bytes_ += bytes;
    return *this;
  }
  // Appends the result of `convert` for each byte.
  ByteWriter& AppendEach(std::string_view bytes, auto convert) {
    constexpr size_t kAtOnce = 16;  // bytes per step; the number is fixed so that the compiler can optimize
                                    // the inner loop
    char* at = bytes_.append(bytes).data() + Size() - bytes.size();
    size_t left = bytes.size();
    for (; left >= kAtOnce; left -= kAtOnce, at += kAtOnce)
      for (size_t i = 0; i < kAtOnce; ++i) at[i] = static_cast<char>(convert(static_cast<uint8_t>(at[i])));
    for (; left > 0; --left, ++at) *at = static_cast<char>(convert(static_cast<uint8_t>(*at)));
    return *this;
  }
  ByteWriter& Zeros(size_t count) {
    bytes_.append(count, '\0');
    return *this;
  }
  ByteWriter& ZerosUpTo(size_t offset) { return Zeros(offset - Size()); }

  size_t Size() const { return bytes_.size(); }
  void Clear() { bytes_.clear(); }
  const std::string& Bytes() const { return bytes_; }
  operator std::string_view() const { return bytes_; }

 private:
  std::string bytes_;
};

}  // namespace wp
