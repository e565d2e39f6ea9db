// The table contains five bytes for each of the 256 characters. The first one is the character's class, which
// can combine 0x01 (digit), 0x02 (letter) and 0x20 (always part of a word). The other four are masks of
// classes. A character without the class 0x20 is part of a word if one of these conditions is met:
//
//    the class of the character before it is in the first mask
//    the class of the character before it is in the second mask, and the class after it is in the third
//    the class of the character after it is in the fourth mask
//
// 0x20 is added to each mask, so that the table is readable as text. A "?" instead of a class ends the table.
#include "language/word_breaker.h"

#include "language/language_module_interface.h"

namespace language {

namespace {
constexpr uint8_t kAlwaysPart = 0x20, kMaskFiller = 0x20, kTableEnd = '?';

// Combines the lowest bits of eight bytes in a single byte. The multiplication moves each of these bits to
// its position in the highest byte.
uint64_t LowestBits(uint64_t bytes) {
  return (bytes & 0x0101010101010101) * 0x0102040810204080 >> 56;
}

}  // namespace

WordBreaker::WordBreaker(common::Bytes table) {
  common::ByteReader reader(table);
  for (size_t character = 0; character < 256; ++character) {
    const uint8_t characterClass = reader.ReadU8();
    if (characterClass == kTableEnd) break;
    uint8_t masks[4];
    for (uint8_t& mask : masks) mask = reader.ReadU8() & ~kMaskFiller;

    class_[character] = characterClass & (kDigit | kLetter);
    for (unsigned before = 0; before < 4; ++before)
      for (unsigned after = 0; after < 4; ++after)
        if (characterClass & kAlwaysPart || masks[0] & before || (masks[1] & before && masks[2] & after) ||
            masks[3] & after)
          between_[character] |= static_cast<uint16_t>(1u << GetNeighborIndex(before, after));
    membership_[character] = between_[character] == 0xFFFF ? kAlways : between_[character] ? kSometimes : 0;
  }
}

WordBreaker WordBreaker::WithWildcards() const {
  WordBreaker breaker = *this;
  for (uint8_t token : {NL_ANY_CHARACTER, NL_ANY_RUN}) {
    breaker.class_[token] = kDigit | kLetter;
    breaker.between_[token] = 0xFFFF;
    breaker.membership_[token] = kAlways;
  }
  return breaker;
}

WordBreaker::Word WordBreaker::Last(std::string_view text, bool isTextComplete) const {
  const size_t firstKnown = isTextComplete || text.empty() ? 0 : 1;
  size_t end = text.size();
  while (end > firstKnown && !IsPartOfWord(text, end - 1)) --end;
  size_t start = end;
  while (start > firstKnown && IsPartOfWord(text, start - 1)) --start;
  return {start, start > firstKnown || isTextComplete ? end - start : 0};
}

void WordIterator::LoadBlock(size_t position) {
  block_ = position;
  uint8_t membership[64] = {};
  const size_t count = std::min(sizeof(membership), text_.size() - position);
  for (size_t i = 0; i < count; ++i)
    membership[i] = breaker_.membership_[static_cast<uint8_t>(text_[position + i])];
  uint64_t always = 0, sometimes = 0;
  for (size_t i = 0; i < sizeof(membership); i += 8) {
    const uint64_t eight = common::LoadLittleEndian<uint64_t>(membership + i);
    always |= LowestBits(eight) << i;
    sometimes |= LowestBits(eight >> 1) << i;
  }
  for (; sometimes; sometimes &= sometimes - 1) {
    const int i = std::countr_zero(sometimes);
    always |= uint64_t{breaker_.IsPartOfWord(text_, position + i)} << i;
  }
  bits_ = always;
}

}  // namespace language
