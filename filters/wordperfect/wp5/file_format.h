// Documents of WordPerfect 5.0 and 5.1. They consist of the prefix, a chain of index blocks with their
// packets, and the text.
//
//   index block     0 u16 FFFB    2 u16 number of entries, including this header    4 u16 size
//                   6 u32 offset of the next block, or 0
//   index entry     0 u16 packet type    2 u32 length    6 u32 offset
//   style packet    0 name    21 flags    77 number    78 u32 length of the opening codes
//                   82 u32 length of the closing codes    88 the codes
//   graphics        u16 number of pictures, u32 size of each, and each WPG picture without its prefix
//
// In the text, a byte below C0 is a character or a complete code. A byte from C0 to CF begins a code of fixed
// length, and the same byte ends it. All higher bytes begin a group: code, subfunction, u16 length, data, u16
// length, subfunction, code. The length includes the data and the four bytes after it.
#pragma once

#include "filters/wordperfect/shared/common_file_format_structures.h"

namespace wp::v5 {

constexpr uint16_t kIndexBlock = 0xFFFB;
constexpr size_t kEntrySize = 10;
enum PacketType : uint16_t {
  kNoMorePackets = 0,
  kSummaryPacket = 1,
  kInitialCodesPacket = 3,
  kDocumentFlagsPacket = 6,
  kFontNamesPacket = 7,
  kGraphicsPacket = 8,
  kFontsPacket = 15,
  kFirstStylePacket = 256,
  kLastStylePacket = 511,
};
constexpr size_t kStyleNameSize = 21, kStyleFlagsAt = 21, kStyleNumberAt = 77, kStyleHeadSize = 88;
constexpr uint8_t kPairedStyle = 1;
constexpr size_t kFontEntrySize = 86, kFontNameAt = 18, kFontDescriptionAt = 23, kMaxFonts = 127;
constexpr size_t kDateSize = 26, kTitleSize = 68, kDocumentTypeSize = 21;  // in the summary of version 5.1

constexpr int32_t kInitialFontSize = 200;
constexpr size_t kGroupHeadSize = 4, kGroupTailSize = 4;

enum Code : uint8_t {
  kPageNumberCode = 0x02,
  kHardReturn = 0x0A,
  kSoftPage = 0x0B,
  kHardPage = 0x0C,
  kSoftReturn = 0x0D,
  kEndOfAlignment = 0x83,
  kHardReturnAtSoftPage = 0x8C,
  kNoteNumber = 0x8D,  // the number of the note that contains this code
  kDeletableReturn = 0x90,
  kDormantReturn = 0x99,
  kHardSpaceCode = 0xA0,
  kHardHyphen = 0xA9,
  kHardHyphenAtLineEnd = 0xAA,
  kHardHyphenAtPageEnd = 0xAB,
  kSoftHyphenCode = 0xAC,
  kExtendedCharacter = 0xC0,
  kTab = 0xC1,
  kIndent = 0xC2,
  kAttributeOn = 0xC3,
  kAttributeOff = 0xC4,
  kPageGroup = 0xD0,
  kFontGroup = 0xD1,
  kDefinitionGroup = 0xD2,
  kSetGroup = 0xD3,
  kHeaderGroup = 0xD5,
  kNoteGroup = 0xD6,
  kGenerateGroup = 0xD7,
  kDisplayGroup = 0xD8,
  kMiscellaneousGroup = 0xD9,
  kBoxGroup = 0xDA,
  kStyleGroup = 0xDB,
  kTableGroup = 0xDC,
  kTableAtPageEndGroup = 0xDD,
};

// The subfunctions of the groups.
enum : uint8_t { kLineHeight = 0, kMargins = 1, kLineSpacing = 2, kTabSet = 4, kJustification = 6 };
enum : uint8_t { kColor = 0, kFontChange = 1 };
enum : uint8_t { kTableDefinition = 11 };
enum : uint8_t { kSetPageNumber = 4 };
enum : uint8_t { kHeaderA, kHeaderB, kFooterA, kFooterB };
enum : uint8_t { kFootnote, kEndnote };
enum : uint8_t { kMarkedText = 0, kGroupName = 3, kReference = 7, kTarget = 8 };
enum : uint8_t { kDateDisplay = 0, kParagraphNumber = 1, kPageNumberDisplay = 3 };
enum : uint8_t { kComment = 2 };
enum : uint8_t { kFigureBox = 0, kEquationBox = 4, kLastBox = kEquationBox };
enum : uint8_t { kStyleOn, kStyleOff, kOpenStyle, kEndOfStyleCodes };
enum : uint8_t { kCell, kRow, kTableOff, kRowAtHardPage };

// Offsets in the data of a group.
constexpr size_t kOccurrenceAt = 7, kHeaderTextAt = 18, kCommentTextAt = 3;
constexpr size_t kTabStops = 40, kTabPositionsAt = 100, kTabKindsAt = 180, kTabOffsetAt = 202;
constexpr size_t kBoxWidthAt = 4, kBoxContentAt = 48, kGraphicNumberAt = 109;

constexpr uint16_t kNoTab = 0xFFFF, kAbsoluteTabs = 0xFFFF;
constexpr uint8_t kTabHasLeader = 4;
// Flag in a cell's number of rows or columns. It is set if another cell covers this one.
constexpr uint8_t kCovered = 0x80;
constexpr char kReferenceText[] = "?";  // WordPerfect replaces it with the number of the target

// Converts a line spacing. WordPerfect stores the whole lines in the high byte, and tagTAVPARA in the low
// byte.
constexpr uint16_t SwapBytes(uint32_t word) {
  return static_cast<uint16_t>((word & 0xFF) << 8 | (word >> 8 & 0xFF));
}

}  // namespace wp::v5
