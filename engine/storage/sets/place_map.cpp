/*
 * Marks members as bits and finds or counts them with the help of `before_`, the number of members
 * ahead of each block of 512 places. Those numbers reach only as far as Count has been told, so it
 * must follow Mark before members are counted or looked up by ordinal; Insert does both.
 */
#include "engine/storage/sets/place_map.h"

#include <algorithm>

namespace storage {

void PlaceMap::Mark(uint32_t from, uint32_t count) {
  if (from >= kPlaces) return;
  const uint32_t end = from + std::min(count, kPlaces - from);
  while (from < end) {
    const uint32_t bit = from % kWord, here = std::min(end - from, kWord - bit);
    bits_[from / kWord] |= ~uint64_t{0} >> (kWord - here) << bit;
    from += here;
  }
}

void PlaceMap::Insert(uint32_t place) {
  Mark(place);
  // The place must be new, as the counts behind it rise in any case.
  for (uint32_t block = place / kBlock + 1; block < counted_; ++block) ++before_[block];
  Count(place);
}

// Counts as far as the last place of the block before and adds its bit: asking for the block's own
// start would read the count still to be made.
void PlaceMap::CountBlocks(uint32_t last) {
  for (; counted_ <= last; ++counted_)
    before_[counted_] = static_cast<uint16_t>(
        counted_ ? CountBefore(counted_ * kBlock - 1) + (GetBits(counted_ * kBlock - 1) & 1) : 0);
}

uint32_t PlaceMap::FindLast() const {
  uint32_t word = counted_ * (kBlock / kWord) - 1;
  while (!bits_[word]) --word;
  return word * kWord + static_cast<uint32_t>(std::bit_width(bits_[word])) - 1;
}

uint32_t PlaceMap::CountBefore(uint32_t place, uint32_t other, uint32_t known) const {
  // Place 1000 starts from the count of block 1, at 512.
  if (const uint32_t block = place / kBlock; block != other / kBlock) {
    other = block * kBlock;
    known = before_[block];
  }
  const uint64_t first = ~uint64_t{0} << other % kWord, last = ~(~uint64_t{0} << place % kWord);
  uint32_t word = other / kWord;
  if (word == place / kWord) return known + std::popcount(bits_[word] & first & last);
  known += std::popcount(bits_[word] & first);
  while (++word < place / kWord) known += std::popcount(bits_[word]);
  return known + std::popcount(bits_[word] & last);
}

uint32_t PlaceMap::FindMemberAt(uint32_t ordinal) const {
  const auto end = before_.begin() + counted_;
  // Empty blocks repeat a count, and the last of them is taken: with counts 0, 3, 3, 5 ordinal 3
  // lies in block 2.
  const auto block =
      static_cast<uint32_t>(std::upper_bound(before_.begin(), end, ordinal) - before_.begin()) - 1;
  uint32_t left = ordinal - before_[block];
  for (uint32_t word = block * (kBlock / kWord); word < bits_.size(); ++word) {
    uint64_t bits = bits_[word];
    const auto members = static_cast<uint32_t>(std::popcount(bits));
    if (left >= members) {
      left -= members;
      continue;
    }
    for (; left; --left) bits &= bits - 1;
    return word * kWord + static_cast<uint32_t>(std::countr_zero(bits));
  }
  return FindLast();
}

}  // namespace storage
