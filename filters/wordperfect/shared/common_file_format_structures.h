// The parts of the WordPerfect file format that are the same in all versions. Documents and pictures begin
// with this prefix:
//
//   0    FF 'W' 'P' 'C'
//   4    u32 offset of the text or picture
//   8    product
//   9    file type
//   10   major version
//   11   minor version
//   12   u16 key, 0 unless encrypted
//   14   u16 offset of the index (version 6 and later)
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "common/txr.h"

namespace wp {

struct Prefix {
  static constexpr size_t kSize = 16;
  static constexpr std::string_view kSignature = "\xFFWPC";
  static constexpr uint8_t kWordPerfect = 1;
  enum FileType : uint8_t { kDocument = 10, kSettings = 17, kPicture = 22 };

  // Returns std::nullopt if the bytes don't begin with a prefix.
  static std::optional<Prefix> Read(std::string_view bytes);
  std::string ToBytes() const;
  bool IsType(FileType expected) const { return product == kWordPerfect && type == expected; }

  uint32_t start = kSize;
  uint8_t product = kWordPerfect, type = kDocument;
  uint8_t major = 0, minor = 0;
  uint16_t key = 0, index = 0;
};

// Lengths are stored in units of 1/1200 inch.
constexpr int32_t ToTwips(int32_t units) {
  return units * 6 / 5;
}
constexpr int32_t ToUnits(int32_t twips) {
  return static_cast<int32_t>(int64_t{twips} * 5 / 6);
}
// Margins and absolute tab stops are measured from the edge of the page. The margin of the page is assumed to
// be one inch.
constexpr int32_t kPageMargin = 1200;
constexpr int32_t kPageWidth = 10200, kPageHeight = 13200;  // WordPerfect's default paper size
constexpr int32_t kDefaultTabSpacing = 600;

// The size of a superscript or subscript, as a percentage of the font's size.
constexpr int32_t kScriptPercent = 60;

enum Attribute : uint8_t {
  kExtraLarge,
  kVeryLarge,
  kLarge,
  kSmall,
  kFine,
  kSuperscript,
  kSubscript,
  kOutline,
  kItalic,
  kShadow,
  kRedline,
  kDoubleUnderline,
  kBold,
  kStrikeout,
  kUnderline,
  kAttributeCount,
};

// The alignment values in tagTAVPARA. `kJustifications` lists them in the order of the stored justifications.
enum Alignment : uint8_t { kLeft, kCentered, kRight, kJustified };
constexpr Alignment kJustifications[] = {kLeft, kJustified, kCentered, kRight};

// Values for the members of tagTAVTAB.
constexpr uint8_t kTabKindBits = 0x03, kCenterTab = 1, kRightTab = 2, kDotLeader = 0x20, kLeaderBits = 0x70;
constexpr int32_t kTabInMiddle = 32766, kTabAtRightEdge = 32767;

// Values for the members of tagTAVCHARA.
enum Family : uint8_t { kNoFamily, kRoman, kSwiss, kModern, kScript, kDecorative };
constexpr uint8_t kSymbolSet = 3;

// The arguments of the code TF_GENERATE.
enum Generated : uint32_t { kPageNumber = 1, kDate = 2, kTime = 3, kFileName = 5 };

constexpr char kNormalLevel[] = "Normal Level";

}  // namespace wp
