// A bitmap for a dense part of a record set, with one bit for each possible position.
#pragma once

#include <array>
#include <bit>
#include <cstdint>

namespace storage {

class PositionBitmap {
 public:
  static constexpr uint32_t kBitCount = 65536, kWordBits = 64;

  // `Mark` and `MarkBits` set one or more bits, which must come after all bits that are already set. After
  // one or more of these calls, call `Count` with the index of the last set bit. `Mark(first, count)` ignores
  // indexes after the end of the bitmap.
  void Mark(uint32_t index) { bits_[index / kWordBits] |= uint64_t{1} << index % kWordBits; }
  void Mark(uint32_t first, uint32_t count);
  // `bits` contains the bits for 64 positions, starting with `first`. All these positions must be in the
  // bitmap.
  void MarkBits(uint32_t first, uint64_t bits) {
    bits_[first / kWordBits] |= bits << first % kWordBits;
    if (first % kWordBits) bits_[first / kWordBits + 1] |= bits >> (kWordBits - first % kWordBits);
  }
  void Insert(uint32_t index);  // sets a bit at any index
  void Count(uint32_t lastMember) {
    if (lastMember / kBlockBits >= countedBlocks_) CountMembersPerBlock(lastMember / kBlockBits);
  }

  // `FindMember` returns the first index at or after `start` whose bit is set, and `FindNonMember` the first
  // one whose bit isn't set. Both return kBitCount if there is none.
  uint32_t FindMember(uint32_t start) const { return Find(start, 0); }
  uint32_t FindNonMember(uint32_t start) const { return Find(start, ~uint64_t{0}); }
  uint32_t FindLastMember() const;
  // Returns the index of a set bit, given its number among the set bits (counted from 0). If there are fewer,
  // returns the index of the last one.
  uint32_t FindMemberAt(uint32_t ordinal) const;
  // Returns the number of set bits before `index`. This is faster if the caller already knows the number for
  // an earlier index and passes it.
  uint32_t CountMembersBefore(uint32_t index, uint32_t knownIndex = 0, uint32_t knownCount = 0) const;
  // Returns 64 bits, starting at any index. Bits before the start and after the end of the bitmap are 0.
  uint64_t GetBitsFrom(int64_t start) const {
    const int64_t word = start >> 6;
    const int shift = static_cast<int>(start & 63);
    return shift ? GetWord(word) >> shift | GetWord(word + 1) << (64 - shift) : GetWord(word);
  }

 private:
  static constexpr uint32_t kBlockBits = 512;

  void CountMembersPerBlock(uint32_t lastMember);
  uint64_t GetWord(int64_t word) const {
    return static_cast<uint64_t>(word) < bits_.size() ? bits_[word] : 0;
  }
  uint32_t Find(uint32_t start, uint64_t invertMask) const {
    if (start >= kBitCount) return kBitCount;
    uint32_t word = start / kWordBits;
    uint64_t bits = (bits_[word] ^ invertMask) >> start % kWordBits << start % kWordBits;
    while (!bits) {
      if (++word == bits_.size()) return kBitCount;
      bits = bits_[word] ^ invertMask;
    }
    return word * kWordBits + static_cast<uint32_t>(std::countr_zero(bits));
  }

  std::array<uint64_t, kBitCount / kWordBits> bits_{};
  // The number of set bits before each block of 512 bits. Only the first `countedBlocks_` elements are valid.
  std::array<uint16_t, kBitCount / kBlockBits> before_;
  uint32_t countedBlocks_ = 0;
};

}  // namespace storage
