// The members of a dense part of a set, as one bit for each place.
#pragma once

#include <array>
#include <bit>
#include <cstdint>

namespace storage {

class PlaceMap {
 public:
  static constexpr uint32_t kPlaces = 65536, kWord = 64;

  // Members come behind all others. Those behind the map are left out. `Count` tells, when some have come,
  // which is the last of them now.
  void Mark(uint32_t place) { bits_[place / kWord] |= uint64_t{1} << place % kWord; }
  void Mark(uint32_t from, uint32_t count);
  void MarkBits(uint32_t from, uint64_t bits) {  // of a word's length, all of it in the map
    bits_[from / kWord] |= bits << from % kWord;
    if (from % kWord) bits_[from / kWord + 1] |= bits >> (kWord - from % kWord);
  }
  void Insert(uint32_t place);  // anywhere
  void Count(uint32_t last) {
    if (last / kBlock >= counted_) CountBlocks(last / kBlock);
  }

  // The first place from one on that is a member, or that is none; kPlaces when there is none of them.
  uint32_t FindMember(uint32_t from) const { return Find(from, 0); }
  uint32_t FindGap(uint32_t from) const { return Find(from, ~uint64_t{0}); }
  uint32_t FindLast() const;
  uint32_t FindMemberAt(uint32_t ordinal) const;  // the last one when there are not so many
  // Members before a place, of which there were `known` before another one at or before it.
  uint32_t CountBefore(uint32_t place, uint32_t other = 0, uint32_t known = 0) const;
  // The places from one on, which may lie before or behind the map.
  uint64_t GetBits(int64_t from) const {
    const int64_t word = from >> 6;
    const int shift = static_cast<int>(from & 63);
    return shift ? GetWord(word) >> shift | GetWord(word + 1) << (64 - shift) : GetWord(word);
  }

 private:
  static constexpr uint32_t kBlock = 512;

  void CountBlocks(uint32_t last);
  uint64_t GetWord(int64_t word) const {
    return static_cast<uint64_t>(word) < bits_.size() ? bits_[word] : 0;
  }
  uint32_t Find(uint32_t from, uint64_t turned) const {
    if (from >= kPlaces) return kPlaces;
    uint32_t word = from / kWord;
    uint64_t bits = (bits_[word] ^ turned) >> from % kWord << from % kWord;
    while (!bits) {
      if (++word == bits_.size()) return kPlaces;
      bits = bits_[word] ^ turned;
    }
    return word * kWord + static_cast<uint32_t>(std::countr_zero(bits));
  }

  std::array<uint64_t, kPlaces / kWord> bits_{};
  std::array<uint16_t, kPlaces / kBlock> before_;  // members before each block, as far as they are counted
  uint32_t counted_ = 0;                           // up to the last member's block
};

}  // namespace storage
