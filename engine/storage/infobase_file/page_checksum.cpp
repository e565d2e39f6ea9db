#include "engine/storage/infobase_file/page_checksum.h"

#include <algorithm>
#include <array>
#include <bit>

namespace storage {
namespace {

using ByteTable = std::array<uint16_t, 256>;

// Creates the lookup table of a reflected CRC with the polynomial 0xA001.
constexpr ByteTable MakeHighTable() {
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

// To add a byte, the checksum first applies `Step` to its current value, and then combines the result with
// the byte by XOR. `Step` is linear, so the seed and the bytes can also be processed separately: `Step` is
// applied to each of them once for every byte that follows it. The XOR of all results is the checksum.
//
// A Map represents a certain number of steps. For each of the 16 bits, it contains the value into which these
// steps turn this bit.
using Map = std::array<uint16_t, 16>;

constexpr uint16_t Apply(const Map& map, uint16_t value) {
  uint16_t result = 0;
  for (size_t bit = 0; bit < map.size(); ++bit) result ^= map[bit] * (value >> bit & 1);
  return result;
}

constexpr std::array<Map, 64> kLeaps = [] {  // for 1, 2, 4, 8, ... steps
  std::array<Map, 64> leaps{};
  for (size_t i = 0; i < leaps.size(); ++i)
    for (size_t bit = 0; bit < 16; ++bit)
      leaps[i][bit] = i == 0 ? Step(1 << bit) : Apply(leaps[i - 1], leaps[i - 1][bit]);
  return leaps;
}();

constexpr uint16_t Steps(uint16_t value, uint64_t count) {
  for (; count; count &= count - 1) value = Apply(kLeaps[std::countr_zero(count)], value);
  return value;
}

// If at least 105 bytes follow a byte, it has the same effect on the checksum as three copies of it that are
// 8, 48 and 104 bytes later. Therefore, entire words can be combined with later ones by XOR, until only the
// last words are left.
constexpr size_t kWord = 8, kNear = 1, kMiddle = 6, kFar = 13;
constexpr bool CanFold() {
  constexpr size_t kBehind = kFar * kWord + 1;
  for (uint16_t bit = 1; bit < 256; bit *= 2)
    if (Steps(bit, kBehind) != (Steps(bit, kBehind - kNear * kWord) ^ Steps(bit, kBehind - kMiddle * kWord) ^
                                Steps(bit, kBehind - kFar * kWord)))
      return false;
  return true;
}
static_assert(CanFold());

}  // namespace

uint16_t ComputeChecksumBytewise(common::Bytes data, uint16_t seed) {
  uint16_t value = seed;
  for (uint8_t byte : data) value = static_cast<uint16_t>(Step(value) ^ byte);
  return value;
}

uint16_t ComputePageChecksum(common::Bytes data, uint16_t seed) {
  if (data.size() <= kFar * kWord) return ComputeChecksumBytewise(data, seed);
  const size_t words = (data.size() - 1) / kWord, folded = words - kFar;
  constexpr size_t kBlock = 64;  // number of words
  // the last words that were processed, followed by the words in the current block
  std::array<uint64_t, kFar + kBlock> done{};
  uint64_t last = 0;
  const auto wordAt = [&](size_t block, size_t i) {
    return common::LoadLittleEndian<uint64_t>(&data[(block + i) * kWord]) ^ done[i + kFar - kMiddle] ^
           done[i];
  };
  for (size_t block = 0; block < folded; block += kBlock) {
    const size_t count = std::min(kBlock, folded - block);
    for (size_t i = 0; i < count; ++i) done[kFar + i] = last ^= wordAt(block, i);
    std::copy_n(done.begin() + count, kFar, done.begin());
  }

  std::array<uint8_t, kFar * kWord> left;
  for (size_t i = 0; i < kFar; ++i) {
    common::StoreLittleEndian(&left[i * kWord], wordAt(folded, i) ^ last);
    done[kFar + i] = last = 0;
  }
  return ComputeChecksumBytewise(data.subspan(words * kWord), ComputeChecksumBytewise(left, 0)) ^
         Steps(seed, data.size());
}

}  // namespace storage
