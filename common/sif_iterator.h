// The codes of stored record text (SIF), and a walk over them.
//
//   32-255    a text character
//   0-13, 15  a code of its own
//   14        a character attribute, and one byte that says which
//   16-31     a record: code, kind, length (one byte below 128, or two: 0x80 | length >> 8, length & 0xFF),
//             then so many bytes
//
// The pop-up content of links and notes follows the record's own text as numbered blocks: a record 23 0 with
// the block's number and length (16 bits each), the content, which may hold blocks of its own, and a record
// 23 1 with the number.
#pragma once

#include <algorithm>
#include <vector>

#include "common/bytes.h"
#include "common/tavid.h"

namespace common {

enum SifCode : uint8_t {
  kSifEndTable = 0,
  kSifRowBreak = 1,
  kSifCellBreak = 2,
  kSifTab = 3,
  kSifEndParagraph = 4,
  kSifNewLine = 5,
  kSifPageBreak = 6,
  kSifHeading = 7,
  kSifHardSpace = 8,
  kSifParagraphProximity = 9,
  kSifSentenceProximity = 10,
  kSifPieceEnd = 11,
  kSifHit = 12,
  kSifKeyWords = 13,
  kSifAttribute = 14,
  kSifNothing = 15,
  kSifField = 16,  // kinds 0 and 1 fields, 2 and 3 highlighters, 4 bookmark, 6 destination
  kSifCharacter = 17,
  kSifParagraph = 18,
  kSifLink = 19,
  kSifSpecial = 20,
  kSifTable = 21,
  kSifGroups = 22,
  kSifBlock = 23,
  kSifText = 32,  // stands for a run of characters in SifItem
};

struct SifItem {
  uint8_t code;   // kSifText for a run of characters
  uint8_t kind;   // of an attribute or a record; 0 otherwise
  Bytes content;  // the characters of a run, the content of a record
  Bytes stored;   // everything, as stored
};

// Steps through record text item by item. Blocks are not skipped: their marks come as records, their content
// as items of its own.
class SifIterator {
 public:
  explicit SifIterator(Bytes text) : position_(text.data()), end_(text.data() + text.size()) {}

  // False at the end, and where the text ends inside an item.
  bool Next(SifItem& item);
  bool IsTruncated() const { return position_ != end_; }  // after Next gave false
  Bytes Remaining() const { return {position_, end_}; }
  void GoTo(const uint8_t* position) { position_ = position; }  // inside the text

 private:
  const uint8_t* position_;
  const uint8_t* end_;
};

// The number of characters before the next code, `end` - `at` when there is none.
size_t GetTextRunLength(const uint8_t* begin, const uint8_t* end);

// Codes that only mark text on its way to a reader; stored text never holds them.
constexpr bool IsTransient(uint8_t code, uint8_t kind) {
  if (code == kSifAttribute) return kind == 25 || kind == 31 || kind == 32;
  if (code == kSifSpecial) return kind >= 112;
  return (code >= kSifPieceEnd && code <= kSifNothing) || (code > kSifBlock && code < kSifText);
}

// The IDs of a field or group record, up to the first that its content cuts.
std::vector<STAVID> ReadIds(Bytes content);

}  // namespace common
