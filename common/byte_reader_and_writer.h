// Functions for reading and writing stored data. Numbers are little-endian, and ByteReader never reads past
// the end of the data.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>
#include <vector>

#include "common/exception.h"

namespace common {

using Bytes = std::span<const uint8_t>;

// `LoadLittleEndian` and `StoreLittleEndian` read and write a number at a fixed position in a buffer, such as
// a page or a file header. The caller must first make sure that the whole number is inside the buffer.
template <typename T>
T LoadLittleEndian(const uint8_t* bytes) {
  T value = 0;
  if constexpr (std::endian::native == std::endian::little) {
    std::memcpy(&value, bytes, sizeof(T));
  } else {
    for (size_t i = 0; i < sizeof(T); ++i)
      value = static_cast<T>(value | static_cast<T>(bytes[i]) << (8 * i));
  }
  return value;
}
template <typename T>
void StoreLittleEndian(uint8_t* bytes, T value) {
  if constexpr (std::endian::native == std::endian::little) {
    std::memcpy(bytes, &value, sizeof(T));
  } else {
    for (size_t i = 0; i < sizeof(T); ++i) bytes[i] = static_cast<uint8_t>(value >> (8 * i));
  }
}

// Reads values one after another from a buffer. Throws DamagedBytes instead of reading past its end.
class ByteReader {
 public:
  ByteReader() = default;
  explicit ByteReader(Bytes bytes) : position_(bytes.data()), end_(bytes.data() + bytes.size()) {}

  size_t Remaining() const { return static_cast<size_t>(end_ - position_); }
  bool AtEnd() const { return position_ == end_; }
  const uint8_t* Position() const { return position_; }

  uint8_t ReadU8() { return *Advance(1); }
  uint16_t ReadU16() { return ReadNumber<uint16_t>(); }
  uint32_t ReadU32() { return ReadNumber<uint32_t>(); }
  uint64_t ReadU64() { return ReadNumber<uint64_t>(); }
  Bytes ReadBytes(size_t count) { return {Advance(count), count}; }
  void Skip(size_t count) { Advance(count); }

 private:
  const uint8_t* Advance(size_t count) {
    if (count > Remaining()) throw DamagedBytes();
    const uint8_t* taken = position_;
    position_ += count;
    return taken;
  }
  template <typename T>
  T ReadNumber() {
    return LoadLittleEndian<T>(Advance(sizeof(T)));
  }

  const uint8_t* position_ = nullptr;
  const uint8_t* end_ = nullptr;
};

// Appends values to a buffer that grows as needed.
class ByteWriter {
 public:
  void WriteU8(uint8_t value) { bytes_.push_back(value); }
  void WriteU16(uint16_t value) { WriteNumber(value); }
  void WriteU32(uint32_t value) { WriteNumber(value); }
  void WriteU64(uint64_t value) { WriteNumber(value); }
  void Append(Bytes bytes) { bytes_.insert(bytes_.end(), bytes.begin(), bytes.end()); }
  void Append(std::string_view text) { bytes_.insert(bytes_.end(), text.begin(), text.end()); }
  void Reserve(size_t additionalBytes) { bytes_.reserve(bytes_.size() + additionalBytes); }
  void AppendZeros(size_t count) { bytes_.insert(bytes_.end(), count, 0); }

  size_t Size() const { return bytes_.size(); }
  const std::vector<uint8_t>& Get() const { return bytes_; }
  std::vector<uint8_t> TakeBytes() { return std::move(bytes_); }
  void Clear() { bytes_.clear(); }

 private:
  template <typename T>
  void WriteNumber(T value) {
    for (size_t i = 0; i < sizeof(T); ++i) bytes_.push_back(static_cast<uint8_t>(value >> (8 * i)));
  }
  std::vector<uint8_t> bytes_;
};

}  // namespace common
