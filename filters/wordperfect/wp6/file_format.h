// Documents of WordPerfect 6 and later. They consist of the prefix, an index, packets, and the text. Packets
// are blocks of data, such as fonts and styles, to which the text refers. They are numbered from 1 on, in the
// order of the index.
//
//   index header    0 the value 2    2 u16 number of entries, including this header    4 ten zero bytes
//   index entry     0 flags    1 packet type    2 u16 number of uses    4 u16 0    6 u32 size
//                   10 u32 offset
//   text packet     u16 number of blocks, u32 offset of the first block, u32 size of each block
//   style packet    u16 number of child packets, and their numbers. The offsets after them are:
//                   2 u32 offset of the first block of codes    6 u32 its size
//                   14 and 18 u32 sizes of two more blocks    22 style type    24 u16 number of this packet
//                   26 u16 offset of the long name    28 short name
//   font packet     10 u16 family    13 character set    17 flags    18 class    22 u16 size of the name
//                   24 name
//
// Names consist of 16-bit words with the number and the set of a character, and end with a zero word. In the
// text, a byte below D0 is a character or a complete code. A byte from F0 on begins a code of fixed length,
// and the same byte ends it. All other bytes begin a group:
//
//   code, subfunction, u16 size of the whole group, flags, [number of packets, u16 number of each packet],
//   u16 size of the permanent data, data, u16 size of the whole group, code
#pragma once

#include "filters/wordperfect/shared/common_file_format_structures.h"

namespace wp::v6 {

constexpr uint8_t kIndexMark = 2;
constexpr size_t kEntrySize = 14;
constexpr uint8_t kHasChildren = 0x01;   // flag in an index entry
constexpr uint8_t kNamesPackets = 0x80;  // flag in a group that refers to packets
constexpr size_t kGroupFrameSize = 7;

enum PacketType : uint8_t {
  kNoPacket = 0,
  kTextPacket = 8,
  kBookmarkPacket = 9,
  kLinkTargetPacket = 23,
  kCommentPacket = 27,
  kInitialFontPacket = 37,
  kStylePacket = 48,
  kGraphicFilePacket = 64,
  kBoxStylePacket = 65,
  kLineStylePacket = 66,
  kFillStylePacket = 67,
  kBorderStylePacket = 68,
  kFontPacket = 85,
  kTableNamePacket = 97,
  kTableIdPacket = 102,
  kGraphicDataPacket = 111,
};
enum StyleType : uint8_t { kCharacterStyle = 2, kParagraphStyle = 3 };
constexpr size_t kMaxBookmarkLength = 38, kBookmarkNameAt = 4;
constexpr size_t kFontNameSizeAt = 22;

enum Code : uint8_t {
  kSoftSpace = 0x80,
  kHardSpaceCode = 0x81,
  kSoftHyphenCode = 0x82,
  kHardHyphen = 0x84,
  kDormantReturn = 0x87,
  // From this code up to `kLineEndGroup`, each code is a short form of one subfunction of `kLineEndGroup`.
  kFirstLineEnd = 0xB4,
  kHardPage = 0xC7,
  kHardReturn = 0xCC,
  kLineEndGroup = 0xD0,
  kColumnGroup = 0xD2,
  kParagraphGroup = 0xD3,
  kCharacterGroup = 0xD4,
  kHeaderGroup = 0xD6,
  kNoteGroup = 0xD7,
  kNumberGroup = 0xDA,
  kStyleGroup = 0xDD,
  kBoxGroup = 0xDF,
  kTabGroup = 0xE0,
  kExtendedCharacter = 0xF0,
  kUndo = 0xF1,
  kAttributeOn = 0xF2,
  kAttributeOff = 0xF3,
};

// The subfunctions of the groups. For line ends, only the first subfunction of each kind is listed.
enum : uint8_t {
  kSoftEnd = 1,
  kHardEnd = 4,
  kHardPageEnd = 9,
  kCell = 10,
  kRow = 11,
  kTableOff = 17,
  kEndInWord = 20,
  kDeletableHardEnd = 23,
  kDeletablePageEnd = 28,
};
enum : uint8_t { kLeftMargin = 0, kRightMargin = 1, kColumns = 2 };
enum : uint8_t {
  kLineSpacing = 1,
  kTabSet = 4,
  kJustification = 5,
  kSpaceAfter = 10,
  kFirstIndent = 11,
  kLeftIndent = 12,
  kRightIndent = 13,
  kParagraphBorder = 15,
};
enum : uint8_t {
  kLevelNumberOn = 10,
  kLevelNumberOff = 11,
  kColor = 24,
  kFace = 26,
  kSize = 27,
  kComment = 29,
  // Generated text is enclosed in two codes. The subfunction of the second code is higher by one.
  kDateOn = 32,
  kDateOff = 33,
  kBookmark = 37,
  kTableDefinition = 42,
  kTableDefinitionEnd = 43,
  kTableColumn = 44,
  kFileNameOn = 46,
  kIndentOn = 50,
  kIndentOff = 51,
  kLinkBegin = 52,
  kLinkBegun = 53,
  kLinkEnd = 54,
  kLinkEnded = 55,
  kPageNumberOn = 64,
  kHiddenOn = 66,
  kHiddenOff = 67,
};
enum : uint8_t { kHeaderA, kHeaderB, kFooterA, kFooterB };
enum : uint8_t { kFootnoteOn, kFootnoteOff, kEndnoteOn };
enum : uint8_t {
  kOutlineNumberBegin = 0,
  kPageNumberBegin = 4,
  kPageNumberEnd = 5,
  kParagraphNumberBegin = 12,
  kNoteNumberBegin = 14,
  kNoteNumberEnd = 15,
};
// Each of these style codes is followed by a second code, whose subfunction is one higher. The formatting
// codes of the style are stored between the two.
enum : uint8_t {
  kCharacterStyleOn = 0,
  kCharacterStyleOff = 2,
  kParagraphStyleOn = 4,
  kParagraphStyleSecondPart = 6,
  kParagraphStyleOff = 8,
  kParagraphStyleEnded = 9,
  kGlobalStyle = 10,
};
enum : uint8_t { kCharacterBox = 0, kLastBox = 2 };

constexpr uint8_t kTabRepeats = 0x80, kTabHasLeader = 0x10;
// The records in the data of a cell.
enum CellRecord : uint8_t {
  kRowRecord = 0x80,
  kFormulaRecord = 0x81,
  kAttributesRecord = 0x84,
  kSpansRecord = 0x85,
  kFillRecord = 0x86,
  kLineColorRecord = 0x87,
  kMissingLinesRecord = 0x8B,
};
constexpr uint8_t kHeaderRow = 0x04, kCovered = 0x80;
enum TablePosition : uint8_t {
  kTableAtRight = 1,
  kTableInMiddle = 2,
  kTableFull = 3,
  kTableFromPageEdge = 4
};

// Sizes of fonts are stored in 1/3600 inch.
constexpr int32_t FontSizeToTwips(int32_t size) {
  return size * 2 / 5;
}
constexpr int64_t ToFontSize(int64_t twips) {
  return twips * 5 / 2;
}

}  // namespace wp::v6
