// The members of a dense part of a set, as one bit for each place.
#pragma once

#include <array>
#include <bit>
#include <cstdint>

namespace storage {

class PositionBitmap {
 public:
  static constexpr uint32_t kBitCount = 65536, kWordBits = 64;

  // Members come behind all others. Those behind the map are left out. `Count` tells, when some have come,
  // which is the last of them now.
  void Mark(uint32_t index) { bits_[index / kWordBits] |= uint64_t{1} << index % kWordBits; }
  void Mark(uint32_t first, uint32_t count);
  void MarkBits(uint32_t first, uint64_t bits) {  // of a word's length, all of it in the map
    bits_[first / kWordBits] |= bits << first % kWordBits;
    if (first % kWordBits) bits_[first / kWordBits + 1] |= bits >> (kWordBits - first % kWordBits);
  }
  void Insert(uint32_t index);  // anywhere
  void Count(uint32_t lastMember) {
    if (lastMember / kBlockBits >= countedBlocks_) CountBlocks(lastMember / kBlockBits);
  }

  // The first place from one on that is a member, or that is none; kPlaces when there is none of them.
  uint32_t FindMember(uint32_t start) const { return Find(start, 0); }
  uint32_t FindGap(uint32_t start) const { return Find(start, ~uint64_t{0}); }
  uint32_t FindLast() const;
  uint32_t FindMemberAt(uint32_t ordinal) const;  // the last one when there are not so many
  // Members before a place, of which there were `known` before another one at or before it.
  uint32_t CountBefore(uint32_t index, uint32_t knownIndex = 0, uint32_t knownCount = 0) const;
  // The places from one on, which may lie before or behind the map.
  uint64_t GetBits(int64_t start) const {
    const int64_t word = start >> 6;
    const int shift = static_cast<int>(start & 63);
    return shift ? GetWord(word) >> shift | GetWord(word + 1) << (64 - shift) : GetWord(word);
  }

 private:
  static constexpr uint32_t kBlockBits = 512;

  void CountBlocks(uint32_t lastMember);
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
  std::array<uint16_t, kBitCount / kBlockBits>
      before_;                  // members before each block, as far as they are counted
  uint32_t countedBlocks_ = 0;  // up to the last member's block
};

}  // namespace storage
