// Variable-length integers. Each byte contains 7 bits of the number, highest bits first. All bytes except the
// last have their high bit set.
//
// Every number has exactly one encoding, because each length continues where the next shorter one ends: 1
// byte is used for 0 to 127, and 2 bytes for 128 to 16511. Encodings of equal length can be compared byte by
// byte; otherwise, the longer one stands for the larger number.
#pragma once

#include <cstdint>
#include <vector>

#include "common/byte_reader_and_writer.h"

namespace storage {

constexpr size_t kMaxVarint32 = 5;
constexpr size_t kMaxVarint64 = 10;

constexpr size_t GetVarintSize(uint64_t value) {
  size_t size = 1;
  while (value >>= 7) --value, ++size;
  return size;
}

// Writes the number to `destination` and returns the position after its last byte. The destination must have
// space for the longest encoding: `kMaxVarint32` bytes if the number has 32 bits, otherwise `kMaxVarint64`.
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

// Appends the number to `out` and returns the length of its encoding in bytes.
inline size_t AppendVarint(std::vector<uint8_t>& out, uint64_t value) {
  uint8_t bytes[kMaxVarint64], *const end = PutVarint(bytes, value);
  for (const uint8_t* at = bytes; at != end; ++at) out.push_back(*at);
  return end - bytes;
}

inline void WriteVarint(common::ByteWriter& out, uint64_t value) {
  uint8_t bytes[kMaxVarint64];
  out.Append(common::Bytes(bytes, PutVarint(bytes, value)));
}

// `ReadVarint64` and `ReadVarint32` throw DamagedBytes if the number doesn't fit into 64 or 32 bits.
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
