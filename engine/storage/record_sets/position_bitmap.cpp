/*
 * Sets bits in 64-bit words and converts between the index of a set bit and its number among the
 * set bits. Counts stored for blocks of 512 bits keep these queries from scanning the whole
 * bitmap. They rely on `Count` having covered the blocks in use.
 */
#include "engine/storage/record_sets/position_bitmap.h"

#include <algorithm>

namespace storage {

void PositionBitmap::Mark(uint32_t first, uint32_t count) {
  if (first >= kBitCount) return;
  const uint32_t end = first + std::min(count, kBitCount - first);
  while (first < end) {
    const uint32_t bit = first % kWordBits, here = std::min(end - first, kWordBits - bit);
    // `here` is from 1 to 64, so neither shift reaches 64, which would be undefined. For 10 bits
    // from 60, the first pass sets bits 60 to 63 and the second sets 64 to 69.
    bits_[first / kWordBits] |= ~uint64_t{0} >> (kWordBits - here) << bit;
    first += here;
  }
}

// The bit must not be set yet, because the counts of later blocks are raised in any case.
void PositionBitmap::Insert(uint32_t index) {
  Mark(index);
  for (uint32_t block = index / kBlockBits + 1; block < countedBlocks_; ++block) ++before_[block];
  Count(index);
}

// `lastMember` is a block number here. Each count is taken up to the last bit of the previous
// block, and that bit is added separately: asking for the block's own start would read the count
// being computed.
void PositionBitmap::CountMembersPerBlock(uint32_t lastMember) {
  for (; countedBlocks_ <= lastMember; ++countedBlocks_)
    before_[countedBlocks_] =
        static_cast<uint16_t>(countedBlocks_ ? CountMembersBefore(countedBlocks_ * kBlockBits - 1) +
                                                   (GetBitsFrom(countedBlocks_ * kBlockBits - 1) & 1)
                                             : 0);
}

uint32_t PositionBitmap::FindLastMember() const {
  // At least one bit must be set and counted, since the search goes down until it finds a word
  // that isn't 0.
  uint32_t word = countedBlocks_ * (kBlockBits / kWordBits) - 1;
  while (!bits_[word]) --word;
  return word * kWordBits + static_cast<uint32_t>(std::bit_width(bits_[word])) - 1;
}

uint32_t PositionBitmap::CountMembersBefore(uint32_t index, uint32_t knownIndex, uint32_t knownCount) const {
  // For index 1000 with nothing known, counting restarts at 512 with `before_[1]`, so at most 8
  // words are read.
  if (const uint32_t block = index / kBlockBits; block != knownIndex / kBlockBits) {
    knownIndex = block * kBlockBits;
    knownCount = before_[block];
  }
  const uint64_t first = ~uint64_t{0} << knownIndex % kWordBits, last = ~(~uint64_t{0} << index % kWordBits);
  uint32_t word = knownIndex / kWordBits;
  if (word == index / kWordBits) return knownCount + std::popcount(bits_[word] & first & last);
  knownCount += std::popcount(bits_[word] & first);
  while (++word < index / kWordBits) knownCount += std::popcount(bits_[word]);
  return knownCount + std::popcount(bits_[word] & last);
}

uint32_t PositionBitmap::FindMemberAt(uint32_t ordinal) const {
  const auto end = before_.begin() + countedBlocks_;
  // Among blocks with equal counts, this picks the last, which skips empty ones: with counts 0, 3,
  // 3, 10, ordinal 3 is in block 2.
  const auto block =
      static_cast<uint32_t>(std::upper_bound(before_.begin(), end, ordinal) - before_.begin()) - 1;
  uint32_t left = ordinal - before_[block];
  for (uint32_t word = block * (kBlockBits / kWordBits); word < bits_.size(); ++word) {
    uint64_t bits = bits_[word];
    const auto members = static_cast<uint32_t>(std::popcount(bits));
    if (left >= members) {
      left -= members;
      continue;
    }
    // Each step clears the lowest set bit, so the wanted one becomes the lowest.
    for (; left; --left) bits &= bits - 1;
    return word * kWordBits + static_cast<uint32_t>(std::countr_zero(bits));
  }
  return FindLastMember();
}

}  // namespace storage
