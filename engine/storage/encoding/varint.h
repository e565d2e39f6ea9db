// Variable-length numbers: groups of 7 bits, the highest first, the high bit set on every byte but the last.
// Each further byte adds one offset, so that every value has exactly one form: 1 byte holds 0 to 127, 2 bytes
// hold 128 to 16511. Byte order is not number order; a longer form is always the greater number.
#pragma once

#include <cstdint>
#include <vector>

#include "common/bytes.h"

namespace storage {

constexpr size_t kMaxVarint32 = 5;
constexpr size_t kMaxVarint64 = 10;

constexpr size_t GetVarintSize(uint64_t value) {
  size_t size = 1;
  while (value >>= 7) --value, ++size;
  return size;
}

// Writes at `to`, which has room for the longest form, and gives the place behind.
inline uint8_t* PutVarint(uint8_t* destination, uint64_t value) {
  if (value < 0x80) {
    *destination = static_cast<uint8_t>(value);
    return destination + 1;
  }
  uint8_t* end = destination + GetVarintSize(value);
  uint8_t* at = end;
  *--at = value & 0x7F;
  while (value >>= 7) *--at = (--value & 0x7F) | 0x80;
  return end;
}

// Returns the number of bytes.
inline size_t AppendVarint(std::vector<uint8_t>& out, uint64_t value) {
  uint8_t bytes[kMaxVarint64], *const end = PutVarint(bytes, value);
  for (const uint8_t* at = bytes; at != end; ++at) out.push_back(*at);
  return end - bytes;
}

inline void WriteVarint(common::ByteWriter& out, uint64_t value) {
  uint8_t bytes[kMaxVarint64];
  out.Append(common::Bytes(bytes, PutVarint(bytes, value)));
}

// Both throw DamagedBytes for a number that the width cannot hold.
inline uint64_t ReadVarint64(common::ByteReader& in) {
  uint8_t byte = in.ReadU8();
  uint64_t value = byte & 0x7F;
  while (byte & 0x80) {
    if (value >= (UINT64_MAX >> 7)) throw common::DamagedBytes();
    byte = in.ReadU8();
    value = (value + 1) << 7 | (byte & 0x7F);
  }
  return value;
}
inline uint32_t ReadVarint32(common::ByteReader& in) {
  uint8_t byte = in.ReadU8();
  uint64_t value = byte & 0x7F;
  while (byte & 0x80) {
    byte = in.ReadU8();
    value = (value + 1) << 7 | (byte & 0x7F);
    if (value > UINT32_MAX) throw common::DamagedBytes();
  }
  return static_cast<uint32_t>(value);
}

}  // namespace storage
