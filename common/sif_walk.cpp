/*
 * Splits stored record text into runs of plain text and codes with their content, and decodes
 * lists of IDs. `SifWalk::Next` takes one item at a time and uses `TextRun` to find where plain
 * text ends. It moves `at_` only past a whole item, so bytes that remain when it returns false
 * belong to a truncated code.
 */
#include "common/sif_walk.h"

#include <bit>

#include "common/compressed_id.h"

namespace common {

size_t TextRun(const uint8_t* at, const uint8_t* end) {
  const uint8_t* const start = at;
  constexpr uint64_t kHigh = 0x8080808080808080;
  constexpr uint64_t kText = 0x2020202020202020;
  while (end - at >= 8) {
    // The high bit of each byte below 32. Only bytes above the first such one can be wrong.
    const auto bytes = LoadLittle<uint64_t>(at);
    // `~bytes` excludes text bytes from 0xA0 up, which keep their high bit after the subtraction.
    // If byte 2 is the first code, bit 23 is the lowest one set, and 23 / 8 gives 2.
    const uint64_t codes = (bytes - kText) & ~bytes & kHigh;
    if (codes != 0) return static_cast<size_t>(at - start) + static_cast<size_t>(std::countr_zero(codes)) / 8;
    at += 8;
  }
  while (at != end && *at >= kSifText) ++at;
  return static_cast<size_t>(at - start);
}

bool SifWalk::Next(SifItem& item) {
  const size_t left = static_cast<size_t>(end_ - at_);
  if (left == 0) return false;
  const uint8_t code = at_[0];
  size_t size = 1;    // of the whole item
  size_t header = 1;  // before its content
  uint8_t kind = 0;
  if (code >= kSifText) {
    size = TextRun(at_, end_);
    header = 0;
  } else if (code == kSifAttribute) {
    if (left < 2) return false;
    kind = at_[1];
    size = header = 2;
  } else if (code > kSifNothing) {
    if (left < 3) return false;
    kind = at_[1];
    size_t length = at_[2];
    header = 3;
    if (length >= 0x80) {
      if (left < 4) return false;
      // The high part comes first: 0x81 0x05 gives 0x105, which is 261.
      length = (length & 0x7F) << 8 | at_[3];
      header = 4;
    }
    size = header + length;
    if (size > left) return false;
  }
  item = {std::min<uint8_t>(code, kSifText), kind, {at_ + header, size - header}, {at_, size}};
  at_ += size;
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
