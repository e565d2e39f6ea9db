#include "engine/storage/pages/check_value.h"

#include <array>

namespace storage {
namespace {

using ByteTable = std::array<uint16_t, 256>;

constexpr ByteTable MakeHighTable() {  // reflected, polynomial 0xA001
  ByteTable table{};
  for (unsigned i = 0; i < 256; ++i) {
    unsigned value = i;
    for (int bit = 0; bit < 8; ++bit) value = value & 1 ? value >> 1 ^ 0xA001 : value >> 1;
    table[i] = static_cast<uint16_t>(value);
  }
  return table;
}

constexpr ByteTable MakeLowTable() {
  constexpr uint16_t kBits[8] = {0xD219, 0xA0F2, 0x4524, 0x8A48, 0x1051, 0x20A3, 0x4146, 0x828C};
  ByteTable table{};
  for (unsigned i = 0; i < 256; ++i) {
    for (int bit = 0; bit < 8; ++bit) {
      if (i >> bit & 1) table[i] ^= kBits[bit];
    }
  }
  return table;
}

constexpr ByteTable kHigh = MakeHighTable();
constexpr ByteTable kLow = MakeLowTable();

constexpr uint16_t Step(uint16_t value) {
  return static_cast<uint16_t>(kHigh[value >> 8] ^ kLow[value & 0xFF]);
}

// The value after a byte is Step(value) XOR byte, and Step is linear. So 16 bytes are 16 look-ups that don't
// wait for each other: after[n][b] is what byte b has become n steps later.
constexpr size_t kStride = 16;
struct Strides {
  std::array<ByteTable, kStride> after;
  ByteTable high, low;  // the two bytes of the value itself, kStride steps later
};

constexpr Strides MakeStrides() {
  Strides strides{};
  for (unsigned b = 0; b < 256; ++b) {
    uint16_t low = static_cast<uint16_t>(b), high = static_cast<uint16_t>(b << 8);
    for (size_t n = 0; n < kStride; ++n) {
      strides.after[n][b] = low;
      low = Step(low);
      high = Step(high);
    }
    strides.low[b] = low;
    strides.high[b] = high;
  }
  return strides;
}

constexpr Strides kStrides = MakeStrides();

}  // namespace

uint16_t PlainCheckValue(common::Bytes data, uint16_t seed) {
  uint16_t value = seed;
  for (uint8_t byte : data) value = static_cast<uint16_t>(Step(value) ^ byte);
  return value;
}

uint16_t CheckValue(common::Bytes data, uint16_t seed) {
  unsigned value = seed;
  const uint8_t* at = data.data();
  size_t left = data.size();
  for (; left >= kStride; left -= kStride, at += kStride) {
    unsigned next = kStrides.high[value >> 8] ^ kStrides.low[value & 0xFF];
    for (size_t i = 0; i < kStride; ++i) next ^= kStrides.after[kStride - 1 - i][at[i]];
    value = next;
  }
  return PlainCheckValue({at, left}, static_cast<uint16_t>(value));
}

}  // namespace storage
