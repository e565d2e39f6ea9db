// Little-endian numbers in foreign bytes, for the code that lies below `common::ByteReader` and never throws.
#pragma once

#include <bit>
#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

// What lies behind the end reads as zeros, and `Overrun` tells from then on.
class Cursor {
 public:
  explicit Cursor(std::string_view bytes) : rest_(bytes) {}

  bool Overrun() const { return overrun_; }
  std::string_view Rest() const { return rest_; }

  // All of them, or none.
  std::string_view Take(uint64_t count) {
    if (count > rest_.size()) {
      overrun_ = true;
      return rest_ = {};
    }
    const std::string_view taken = rest_.substr(0, count);
    rest_.remove_prefix(count);
    return taken;
  }
  Cursor& Skip(uint64_t count) {
    Take(count);
    return *this;
  }

  uint8_t U8() { return static_cast<uint8_t>(Number(1)); }
  uint16_t U16() { return static_cast<uint16_t>(Number(2)); }
  uint32_t U32() { return Number(4); }
  int16_t I16() { return static_cast<int16_t>(Number(2)); }
  int32_t I32() { return static_cast<int32_t>(Number(4)); }
  float F32() { return std::bit_cast<float>(Number(4)); }

 private:
  uint32_t Number(size_t width) {
    const std::string_view bytes = Take(width);
    uint32_t value = 0;
    for (size_t i = 0; i < bytes.size(); ++i) value |= uint32_t{static_cast<uint8_t>(bytes[i])} << (8 * i);
    return value;
  }

  std::string_view rest_;
  bool overrun_ = false;
};

// Appends each of the values with the width of `Number`.
template <class Number>
void AppendLittle(std::string* bytes, std::initializer_list<int64_t> values) {
  for (const int64_t value : values)
    for (size_t i = 0; i < sizeof(Number); ++i) bytes->push_back(static_cast<char>(value >> (8 * i)));
}

}  // namespace platform
