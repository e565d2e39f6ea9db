// The formats of characters, paragraphs and rows, for all versions of Word. A record always holds the values
// that are in effect, also those that it has from its styles; its mask names those that it gives itself.
// Members have the names of the file format. Lengths are twips, sizes half points, colours those of an
// infobase.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "common/txr.h"

namespace word {

constexpr uint16_t kDefaultCharacterStyle = 10;

struct Border {
  enum Kind : uint8_t { kAbsent, kLine, kRemoved };
  bool operator==(const Border&) const = default;

  Kind kind = kAbsent;
  uint32_t color = TAVCOLOR_SPECIAL;
  int16_t space = 0;
  int16_t width = 0;
  int16_t widthWithShadow = 0;  // at the right and the bottom
};

// In the order in which files hold them.
enum Side : uint32_t { kTop, kLeft, kBottom, kRight, kBetweenRows, kBetweenColumns };
using Borders = std::array<Border, 4>;

struct Chp {
  enum Bit : uint32_t {
    kBold = 0x1,
    kItalic = 0x2,
    kStrike = 0x4,
    kDoubleStrike = 0x8,
    kHidden = 0x10,
    kOutline = 0x20,
    kShadow = 0x40,
    kCaps = 0x80,
    kUnderline = 0x100,
    kFont = 0x200,
    kSize = 0x400,
    kColor = 0x800,
    kHighlight = 0x1000,
    kShading = 0x2000,
    kPosition = 0x4000,
    kScript = 0x8000,
  };
  enum Script : uint8_t { kOnLine, kSuperscript, kSubscript };

  // What a run has for itself alone, and never from a style.
  struct Run {
    uint16_t istd = kDefaultCharacterStyle;
    bool isSpecial = false, isDeleted = false, isInserted = false;
    bool isObject = false, isFieldData = false, isMacintosh = false;
    std::optional<uint32_t> location;  // of a picture, or the number of an object
    uint16_t symbolFont = 0;
    char16_t symbol = 0;
  };

  bool Is(Bit bit) const { return switches & bit; }
  void Switch(Bit bit, bool on);
  // The operand says off, on, as it is, or the opposite.
  void Toggle(Bit bit, uint8_t operand);
  template <typename T>
  void Set(Bit bit, T Chp::*member, int32_t value) {
    this->*member = static_cast<T>(value);
    mask |= bit;
  }
  void IncreaseSize(int32_t halfPoints);
  void IncreaseSizeByPercent(uint32_t percent);
  // Takes the values that `bits` names; the mask stays.
  void CopyValues(const Chp& source, uint32_t bits);

  uint32_t mask = 0;
  uint32_t switches = 0;
  uint16_t ftc = 0, hps = 20;
  int16_t hpsPos = 0;
  uint8_t kul = 0, iss = kOnLine;
  uint32_t color = TAVCOLOR_SPECIAL, highlight = TAVCOLOR_SPECIAL, shading = TAVCOLOR_SPECIAL;
  Run run;
};

// A modifier whose operand, a byte, has a member's value in `bits`.
struct CharacterModifier {
  uint16_t code;
  Chp::Bit bit;
  uint8_t Chp::*member;
  uint8_t bits;
};
// One whose operand, a byte, says whether a run has a flag.
struct RunModifier {
  uint16_t code;
  bool Chp::Run::*flag;
};
// False when the code is none of them.
bool ApplyPlainModifier(std::span<const CharacterModifier> modifiers, uint16_t code, std::string_view operand,
                        Chp* chp);
bool ApplyPlainModifier(std::span<const RunModifier> modifiers, uint16_t code, std::string_view operand,
                        Chp::Run* run);

struct Tab {
  int16_t position = 0;
  uint8_t descriptor = 0;  // the kind in bits 0 to 2, the leader in 3 to 5
};

struct Pap {
  enum Bit : uint32_t {
    kTopBorder = 1 << kTop,
    kLeftBorder = 1 << kLeft,
    kBottomBorder = 1 << kBottom,
    kRightBorder = 1 << kRight,
    kAlignment = 0x10,
    kLineSpacing = 0x20,
    kWidth = 0x40,
    kSpaceBefore = 0x80,
    kSpaceAfter = 0x100,
    kLeftIndent = 0x200,
    kRightIndent = 0x400,
    kFirstIndent = 0x800,
    kTabs = 0x1000,
    kDefaultTabs = 0x2000,
    kShading = 0x4000,
    kKeep = 0x8000,
    kKeepWithNext = 0x10000,
    kBox = kTopBorder | kLeftBorder | kBottomBorder | kRightBorder | kSpaceBefore | kSpaceAfter,
    kIndents = kLeftIndent | kRightIndent | kFirstIndent,
  };
  static constexpr size_t kMaxTabs = 64;
  static constexpr uint8_t kBodyText = 9;

  template <typename T>
  void Set(Bit bit, T Pap::*member, int32_t value) {
    this->*member = static_cast<T>(value);
    mask |= bit;
  }
  // `kBetweenRows` sets `between`.
  void SetBorder(uint32_t side, const Border& border);
  // Either in 240ths of a line or as a height.
  void SetLineSpacing(int32_t dyaLine, bool isMultiple);
  // A stop at that position only gets the new descriptor; one too many is dropped.
  void AddTab(Tab tab);
  void RemoveTabs(int32_t from, int32_t to);
  // The operand of a modifier: positions to delete, each `withTolerance` or exact, and then stops to add.
  void ChangeTabs(std::string_view operand, bool withTolerance);
  uint32_t GetHeadingDepth() const { return lvl < kBodyText ? lvl + 1u : 0; }
  // Takes the values that `bits` names, and their bits.
  void Merge(const Pap& source, uint32_t bits);

  uint32_t mask = 0;
  int32_t jc = 0, dyaLine = 240, dxaWidth = 0, dyaBefore = 0, dyaAfter = 0;
  int32_t dxaLeft = 0, dxaRight = 0, dxaLeft1 = 0, fKeep = 0, fKeepFollow = 0;
  int32_t dyaLeast = -1;  // of a line; negative unless one was ever given
  uint32_t shading = TAVCOLOR_SPECIAL;
  int32_t dxaTab = 0;  // between the default stops, which follow the last of `tabs`
  std::vector<Tab> tabs;
  Borders borders;
  Border borderBetween;  // the border to a neighbour in the same box

  uint8_t lvl = kBodyText;  // in the outline, where headings have 0 to 8
  uint16_t ilfo = 0;        // a list, and its level
  uint8_t ilvl = 0;
  uint8_t nLvlAnm = 0;                 // the level of old-style numbering
  std::string_view anld;               // its descriptor, in the document's bytes
  bool omitsSpaceWithinStyle = false;  // without space between paragraphs of one style
  bool isDropCap = false;              // the large first letter of the next paragraph
  bool isInTable = false, isRowEnd = false;
  bool isNestedCellEnd = false, isNestedRowEnd = false;  // of a table in a cell
};

// A modifier whose operand, of one byte or with a first word, is a member's value.
struct PlainModifier {
  uint16_t code;
  Pap::Bit bit;
  int32_t Pap::*member;
  bool isSigned = false;
};
// False when the code is none of them.
bool ApplyPlainModifier(std::span<const PlainModifier> modifiers, uint16_t code, std::string_view operand,
                        Pap* pap);

struct Cell {
  enum Flag : uint16_t { kFirstMerged = 1, kMerged = 2, kMergedBelow = 0x20, kFirstMergedBelow = 0x40 };

  uint16_t flags = 0;
  Borders borders;
};

struct Tap {
  enum Bit : uint32_t { kAlignment = 1, kGap = 2, kHeight = 4, kCantSplit = 8, kBorders = 0x10 };

  void SetGap(int16_t gap);
  // What the row does not define has no flags, borders or shading.
  Cell GetCell(size_t index) const { return index < cells.size() ? cells[index] : Cell(); }
  std::optional<uint32_t> GetShading(size_t index) const {
    return index < shadings.size() ? shadings[index] : std::nullopt;
  }
  // How many cells behind this one are merged into it.
  size_t CountMerged(size_t index) const;

  uint32_t mask = 0;
  uint16_t jc = 0;
  int16_t dxaGapHalf = 0, dyaRowHeight = 0;
  bool cantSplit = false, isHeader = false;
  std::vector<int32_t> edges;  // one more than cells
  std::vector<Cell> cells;
  std::vector<std::optional<uint32_t>> shadings;
  std::array<Border, 6> borders;
};

// The border of 16 bits that the earliest versions have.
struct EarlyBorder {
  explicit EarlyBorder(uint16_t word)
      : second(word & 7),
        gap(word >> 3 & 7),
        first(word >> 6 & 7),
        space(word >> 9 & 31),
        hasShadow(word >> 14 & 1) {}

  uint32_t second, gap, first;  // the widths of two lines and between them
  uint32_t space;
  bool hasShadow;
};

}  // namespace word
