// Reads little-endian numbers from untrusted data, for code that must not throw exceptions or that is in a
// lower layer than `common::ByteReader`.
#pragma once

#include <bit>
#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

// Reading past the end returns zeros, and `HasReadPastEnd` returns true from then on.
class LittleEndianReader {
 public:
  explicit LittleEndianReader(std::string_view bytes) : remaining_(bytes) {}

  bool HasReadPastEnd() const { return overrun_; }
  std::string_view GetRemainingBytes() const { return remaining_; }

  // Returns the next `count` bytes, or an empty string if there are fewer.
  std::string_view ReadBytes(uint64_t count) {
    if (count > remaining_.size()) {
      overrun_ = true;
      return remaining_ = {};
    }
    const std::string_view taken = remaining_.substr(0, count);
    remaining_.remove_prefix(count);
    return taken;
  }
  LittleEndianReader& Skip(uint64_t count) {
    ReadBytes(count);
    return *this;
  }

  uint8_t ReadU8() { return static_cast<uint8_t>(ReadNumber(1)); }
  uint16_t ReadU16() { return static_cast<uint16_t>(ReadNumber(2)); }
  uint32_t ReadU32() { return ReadNumber(4); }
  int16_t ReadI16() { return static_cast<int16_t>(ReadNumber(2)); }
  int32_t ReadI32() { return static_cast<int32_t>(ReadNumber(4)); }
  float ReadF32() { return std::bit_cast<float>(ReadNumber(4)); }

 private:
  uint32_t ReadNumber(size_t byteCount) {
    const std::string_view bytes = ReadBytes(byteCount);
    uint32_t value = 0;
    for (size_t i = 0; i < bytes.size(); ++i) value |= uint32_t{static_cast<uint8_t>(bytes[i])} << (8 * i);
    return value;
  }

  std::string_view remaining_;
  bool overrun_ = false;
};

// Appends each value as a little-endian integer of the type `Number`.
template <class Number>
void AppendLittleEndian(std::string* bytes, std::initializer_list<int64_t> values) {
  for (const int64_t value : values)
    for (size_t i = 0; i < sizeof(Number); ++i) bytes->push_back(static_cast<char>(value >> (8 * i)));
}

}  // namespace platform
