// The format of record text (SIF), and an iterator over its items. The first byte of an item specifies what
// it is:
//
//   32-255    a character of the text
//   0-13, 15  a code without content
//   14        a character attribute; the next byte specifies its kind
//   16-31     a code with content: one byte for its kind, the length of the content, and the content.
//             A length below 128 has one byte. Others have two: 0x80 | length >> 8, length & 0xFF
//
// The text that links and notes display in a popup is stored after the record's own text, in numbered blocks.
// A block begins with the code 23, kind 0. This code contains the number of the block and the length of the
// rest of the block (16 bits each). The block ends with the code 23, kind 1, which contains its number. A
// block can contain other blocks.
#pragma once

#include <algorithm>
#include <vector>

#include "common/byte_reader_and_writer.h"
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
  // The kinds of this code are 0 and 1 for the start and end of a field, 2 and 3 for those of a highlighter,
  // 4 for a bookmark, and 6 for a destination.
  kSifField = 16,
  kSifCharacter = 17,
  kSifParagraph = 18,
  kSifLink = 19,
  kSifSpecial = 20,
  kSifTable = 21,
  kSifGroups = 22,
  kSifBlock = 23,
  kSifText = 32,  // used in SifItem for a sequence of characters; not stored
};

struct SifItem {
  uint8_t code;   // the first byte of the item, or kSifText for a sequence of characters
  uint8_t kind;   // kind of a character attribute or of a code with content; otherwise 0
  Bytes content;  // the characters, or the content of the code
  Bytes stored;   // the complete item as it is stored
};

// Iterates over the items of record text. Blocks aren't skipped: the codes at their start and end are
// returned as items, and so are all items between them.
class RecordTextIterator {
 public:
  explicit RecordTextIterator(Bytes text) : position_(text.data()), end_(text.data() + text.size()) {}

  // Returns false at the end of the text, and also if the text ends within an item.
  bool Next(SifItem& item);
  bool IsTruncated() const { return position_ != end_; }  // only valid after Next has returned false
  Bytes Remaining() const { return {position_, end_}; }
  void GoTo(const uint8_t* position) { position_ = position; }  // must be a position in the text

 private:
  const uint8_t* position_;
  const uint8_t* end_;
};

// Returns the number of characters before the next code, or before `end` if there is no code.
size_t GetTextRunLength(const uint8_t* begin, const uint8_t* end);

// Reports whether a code is only added when text is read, for example to mark a hit. Stored text never
// contains such codes.
constexpr bool IsTransient(uint8_t code, uint8_t kind) {
  if (code == kSifAttribute) return kind == 25 || kind == 31 || kind == 32;
  if (code == kSifSpecial) return kind >= 112;
  return (code >= kSifPieceEnd && code <= kSifNothing) || (code > kSifBlock && code < kSifText);
}

// Returns the IDs in the content of a field or group code. If the last one is incomplete, it is left out.
std::vector<STAVID> ReadIds(Bytes content);

}  // namespace common
