// The formats of characters (`Chp`), paragraphs (`Pap`) and table rows (`Tap`), for all versions of Word.
// Their members always contain the values in effect, including those from styles. `mask` selects the values
// that the text or style sets itself. Members are named as in the file format. Lengths are in twips and font
// sizes in half points; colors are stored as in an infobase.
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
  int16_t widthWithShadow = 0;  // width of a right or bottom border that has a shadow
};

// In the order in which files store the borders.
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
    kEmbossed = 0x10000,
    kEngraved = 0x20000,
  };
  enum Script : uint8_t { kOnLine, kSuperscript, kSubscript };

  // Properties that are set for each run of characters and never come from a style.
  struct Run {
    uint16_t istd = kDefaultCharacterStyle;
    bool isSpecial = false, isDeleted = false, isInserted = false;
    bool isObject = false, isFieldData = false, isMacintosh = false;
    std::optional<uint32_t> location;  // offset of a picture, or number of an embedded object
    uint16_t symbolFont = 0;
    char16_t symbol = 0;
  };

  bool Is(Bit bit) const { return switches & bit; }
  void Switch(Bit bit, bool on);
  // Depending on the operand, turns the format off (0) or on (1 or 0xFF), leaves it unchanged (0x80), or
  // inverts it (0x81).
  void Toggle(Bit bit, uint8_t operand);
  template <typename T>
  void Set(Bit bit, T Chp::*member, int32_t value) {
    this->*member = static_cast<T>(value);
    mask |= bit;
  }
  void IncreaseSize(int32_t halfPoints);
  void IncreaseSizeByPercent(uint32_t percent);
  // Copies the values that `propertyMask` selects. Doesn't change `mask`.
  void CopyValues(const Chp& source, uint32_t propertyMask);

  uint32_t mask = 0;
  uint32_t switches = 0;
  uint16_t ftc = 0, hps = 20;
  int16_t hpsPos = 0;
  uint8_t kul = 0, iss = kOnLine;
  uint32_t color = TAVCOLOR_SPECIAL, highlight = TAVCOLOR_SPECIAL, shading = TAVCOLOR_SPECIAL;
  Run run;
};

// A modifier (a stored change to a format) that sets a member of `Chp`. Its operand is one byte, and `bits`
// selects the bits that contain the value.
struct CharacterModifier {
  uint16_t code;
  Chp::Bit bit;
  uint8_t Chp::*member;
  uint8_t bits;
};
// A modifier that sets or clears a flag of a run. The operand is one byte.
struct RunModifier {
  uint16_t code;
  bool Chp::Run::*flag;
};
// Applies the modifier if its code is in the list. Otherwise, returns false.
bool ApplyPlainModifier(std::span<const CharacterModifier> modifiers, uint16_t code, std::string_view operand,
                        Chp* chp);
bool ApplyPlainModifier(std::span<const RunModifier> modifiers, uint16_t code, std::string_view operand,
                        Chp::Run* run);

struct Tab {
  int16_t position = 0;
  uint8_t descriptor = 0;  // alignment in bits 0 to 2, leader in bits 3 to 5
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
  // Sets the border on one side. For `kBetweenRows`, this is the border between the paragraph and its
  // neighbor.
  void SetBorder(uint32_t side, const Border& border);
  // If `isMultiple` is true, `dyaLine` is in 240ths of a line. Otherwise, it is a height in twips.
  void SetLineSpacing(int32_t dyaLine, bool isMultiple);
  // Adds a tab stop, or replaces the descriptor of an existing stop at the same position. Does nothing if
  // there are already `kMaxTabs` stops.
  void AddTab(Tab tab);
  void RemoveTabs(int32_t from, int32_t to);
  // Applies the operand of a modifier that first deletes tab stops and then adds others. `hasTolerance`
  // means that the operand contains a tolerance for each position to delete. Otherwise, these positions must
  // match exactly.
  void ChangeTabs(std::string_view operand, bool hasTolerance);
  uint32_t GetHeadingDepth() const { return lvl < kBodyText ? lvl + 1u : 0; }
  // Copies the values that `propertyMask` selects, and adds `propertyMask` to `mask`.
  void Merge(const Pap& source, uint32_t propertyMask);

  uint32_t mask = 0;
  int32_t jc = 0, dyaLine = 240, dxaWidth = 0, dyaBefore = 0, dyaAfter = 0;
  int32_t dxaLeft = 0, dxaRight = 0, dxaLeft1 = 0, fKeep = 0, fKeepFollow = 0;
  int32_t dyaLeast = -1;  // minimum height of a line; negative if it was never set
  uint32_t shading = TAVCOLOR_SPECIAL;
  int32_t dxaTab = 0;  // distance between the default tab stops, which follow the last stop in `tabs`
  std::vector<Tab> tabs;
  Borders borders;
  Border borderBetween;  // border between this paragraph and a neighbor in the same box

  // For a style with a list: the indents that take precedence over those of the list. Indents that the style
  // inherits from a style without this list don't.
  uint32_t indentsOverList = 0;

  uint8_t lvl = kBodyText;  // outline level; headings have 0 to 8
  uint16_t ilfo = 0;        // number of the list, from 1 on; 0 for none
  uint8_t ilvl = 0;         // level in the list
  uint8_t nLvlAnm = 0;      // level in the older kind of numbering, which doesn't use lists
  std::string_view anld;    // descriptor of the older kind of numbering (see legacy_paragraph_numbering.h)
  bool startsPage = false;  // whether a page break precedes the paragraph
  bool omitsSpaceWithinStyle = false;  // no space between paragraphs of the same style
  bool isDropCap = false;              // contains only the large first letter of the next paragraph
  int32_t frameAlignment = 0;          // alignment of the frame that contains the paragraph, as in `jc`
  bool isInTable = false, isRowEnd = false;
  // Whether the paragraph ends a cell or row of a table that is inside another table's cell.
  bool isNestedCellEnd = false, isNestedRowEnd = false;
};

// A modifier that sets a member to the value of the operand, which is either a single byte or begins with a
// 16-bit number.
struct PlainModifier {
  uint16_t code;
  Pap::Bit bit;
  int32_t Pap::*member;
  bool isSigned = false;
};
// Applies the modifier if its code is in the list. Otherwise, returns false.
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
  // If the row doesn't define the cell, the cell has no flags, borders or shading.
  Cell GetCell(size_t index) const { return index < cells.size() ? cells[index] : Cell(); }
  std::optional<uint32_t> GetShading(size_t index) const {
    return index < shadings.size() ? shadings[index] : std::nullopt;
  }
  // Returns the number of cells after this one that are merged into it.
  size_t CountMergedCells(size_t cellIndex) const;

  uint32_t mask = 0;
  uint16_t jc = 0;
  int16_t dxaGapHalf = 0, dyaRowHeight = 0;
  int16_t paddingAbove = 0, paddingBelow = 0;  // space between the text and the edges of the cells
  bool cantSplit = false, isHeader = false;
  std::vector<int32_t> edges;  // positions of the cells' edges; one more than there are cells
  std::vector<Cell> cells;
  std::vector<std::optional<uint32_t>> shadings;
  std::array<Border, 6> borders;
};

// The 16-bit format for borders that the earliest versions use.
struct EarlyBorder {
  explicit EarlyBorder(uint16_t word)
      : second(word & 7),
        gap(word >> 3 & 7),
        first(word >> 6 & 7),
        space(word >> 9 & 31),
        hasShadow(word >> 14 & 1) {}

  // The widths of the second line, of the gap between the lines, and of the first line.
  uint32_t second, gap, first;
  uint32_t space;
  bool hasShadow;
};

}  // namespace word
