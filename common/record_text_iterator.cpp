#include "common/record_text_iterator.h"

#include <bit>

#include "common/unique_id_compression.h"

namespace common {

size_t GetTextRunLength(const uint8_t* begin, const uint8_t* end) {
  const uint8_t* const start = begin;
  constexpr uint64_t kHigh = 0x8080808080808080;
  constexpr uint64_t kText = 0x2020202020202020;
  while (end - begin >= 8) {
    // Sets the high bit in `codes` for each byte below 32. Only the lowest of these bits is reliable, but the
    // others aren't needed.
    const auto bytes = LoadLittleEndian<uint64_t>(begin);
    const uint64_t codes = (bytes - kText) & ~bytes & kHigh;
    if (codes != 0)
      return static_cast<size_t>(begin - start) + static_cast<size_t>(std::countr_zero(codes)) / 8;
    begin += 8;
  }
  while (begin != end && *begin >= kSifText) ++begin;
  return static_cast<size_t>(begin - start);
}

bool RecordTextIterator::Next(SifItem& item) {
  const size_t left = static_cast<size_t>(end_ - position_);
  if (left == 0) return false;
  const uint8_t code = position_[0];
  size_t size = 1;    // size of the whole item
  size_t header = 1;  // size of the part before the content
  uint8_t kind = 0;
  if (code >= kSifText) {
    size = GetTextRunLength(position_, end_);
    header = 0;
  } else if (code == kSifAttribute) {
    if (left < 2) return false;
    kind = position_[1];
    size = header = 2;
  } else if (code > kSifNothing) {
    if (left < 3) return false;
    kind = position_[1];
    size_t length = position_[2];
    header = 3;
    if (length >= 0x80) {
      if (left < 4) return false;
      length = (length & 0x7F) << 8 | position_[3];
      header = 4;
    }
    size = header + length;
    if (size > left) return false;
  }
  item = {std::min<uint8_t>(code, kSifText), kind, {position_ + header, size - header}, {position_, size}};
  position_ += size;
  return true;
}

std::vector<STAVID> ReadIds(Bytes content) {
  std::vector<STAVID> ids;
  while (!content.empty()) {
    STAVID id;
    if (Srv_DecompressID(content, id)) ids.push_back(id);
  }
  return ids;
}

}  // namespace common
