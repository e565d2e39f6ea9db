// Character, paragraph and table formats, and functions to compare and combine them. Each format has a mask
// with one bit per property. A property is only valid if its bit is set. The setters set this bit.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <utility>

#include "common/txr.h"

namespace flt {

struct FLTRGB {
  uint8_t red = 0, green = 0, blue = 0;
  uint8_t automatic = 0;
};

// These functions set all properties of a format to their default values, and clear its mask.
void FltSetDefaultCharAttr(tagTAVCHARA* format);
void FltSetDefaultParaAttr(tagTAVPARA* format);
// These functions copy all properties whose bit is set in the mask of `source` to `target`.
void FltMergeCharAttr(tagTAVCHARA* target, const tagTAVCHARA* source);
void FltMergeParaAttr(tagTAVPARA* target, const tagTAVPARA* source);
// These functions return whether two formats have the same mask and the same values for all properties in it.
bool FltIsEqualCharAttr(const tagTAVCHARA* a, const tagTAVCHARA* b);
bool FltIsEqualParaAttr(const tagTAVPARA* a, const tagTAVPARA* b);
// Clears the bits of all properties that have the same value in the paragraph's style. Otherwise, later
// changes to the style would have no effect on the paragraph. Properties that the style doesn't set have
// their default values.
void FltRemoveInheritedParaAttr(tagTAVPARA* format, const tagTAVPARA& style);
// Returns whether two table formats have the same mask and the same values. The values for the borders
// between rows and columns are ignored.
bool FltIsEqualTableFormat(const tagTAVTABLE* a, const tagTAVTABLE* b);
// Returns whether the alignment, the lengths and the number of tabs are within their limits. If `correct` is
// true, invalid values are replaced.
bool FltCheckParaAttr(tagTAVPARA* format, bool correct);
// Returns whether word processors draw a single box around two adjacent paragraphs with these formats. They
// do if the paragraphs have the same borders, at least one of them visible, and the same indents. The masks
// are ignored.
bool FltShareBorderBox(const tagTAVPARA& a, const tagTAVPARA& b);
// Sets the tabs of a paragraph. If there are more than 40, only the first 40 are used.
void FltSetTabs(tagTAVPARA* format, std::span<const tagTAVTAB> tabs);
// Adds a tab stop at the left indent if the paragraph has a hanging indent, which means that the first line
// starts further to the left. Word processors always have a tab stop at this position, but infobases don't.
// Does nothing if the paragraph already has a tab stop there. If it has no tab stops of its own, there is a
// default tab stop every half inch. A default tab stop at the left indent is sufficient only if it is the
// first one in the line.
void FltAddHangingTab(tagTAVPARA* format);
// Returns the code page for a foreign character set. "Foreign" means that Windows-1252 doesn't contain its
// letters: Greek, Hebrew, Arabic, Cyrillic or Thai. Returns 0 for any other character set. Records store
// foreign text in this code page, in a font with this character set.
uint32_t FltForeignCodePage(uint8_t characterSet);
// Returns the foreign character set that uses this code page, or 0 if there is none.
uint8_t FltForeignCharacterSet(uint32_t codePage);
constexpr uint8_t kSymbolCharacterSet = 3;  // value of tagTAVCHARA::charSet for the font "Symbol"
// Windows-1252 lacks most superscripts and subscripts. They become ordinary characters above or below the
// line, such as a raised 6 in 10⁶. These two values stand for this position. Unlike real character sets, they
// are never stored in a format.
constexpr uint8_t kRaisedCharacters = 4, kLoweredCharacters = 5;
// Describes how to store a letter or symbol that doesn't exist in Windows-1252: as a byte in a font with a
// foreign character set, such as Greek or Cyrillic, or in the font "Symbol". For superscripts and subscripts,
// `characterSet` is kRaisedCharacters or kLoweredCharacters.
struct ForeignCharacter {
  uint8_t characterSet;
  char byte;
};
// Finds out whether a character must be stored in a font with a foreign character set, in the font "Symbol",
// or above or below the line. Returns nullopt if it must be written as ordinary text. This is the case if
// Windows-1252 contains the character or a similar one, or if neither a Greek or Cyrillic font nor the font
// "Symbol" contains the character. ASCII characters are always ordinary text.
// `currentSet` is the character set of the preceding text. If this set is foreign and contains the character,
// the character gets this set, even if it could be ordinary text. Therefore, dashes and quotation marks don't
// split the text into several fonts.
std::optional<ForeignCharacter> FltFindForeignCharacter(char32_t character, uint8_t currentSet = 0);
// Returns the character set in which to store the next character. 0 means the ordinary font of the text.
// `currentSet` is the character set of the preceding text, and `foreign` is the result of
// FltFindForeignCharacter for the character. In foreign text, blanks, digits, ASCII punctuation and invisible
// characters keep the foreign font. After text in the font "Symbol" and after superscripts and subscripts,
// they get the ordinary font.
uint8_t FltNextCharacterSet(char32_t character, const std::optional<ForeignCharacter>& foreign,
                            uint8_t currentSet);
// Converts a text to uppercase. `characterSet` is the tagTAVCHARA::charSet of its font, which determines the
// encoding.
std::string FltToUpper(std::string_view text, uint8_t characterSet);
// Copies a string to a buffer of `size` bytes. Text that doesn't fit is cut off, and the rest of the buffer
// is filled with zeros.
void FltStrNCopy(char* destination, std::string_view source, size_t size);

// Returns a struct in which everything except its size is zero, for example NewRecord<tagTAVTABLE>().
template <typename Record>
constexpr Record NewRecord() {
  Record record{};
  record.size = sizeof(Record);
  return record;
}

struct CFltChar : tagTAVCHARA {
  CFltChar(const tagTAVCHARA& format = NewRecord<tagTAVCHARA>()) : tagTAVCHARA(format) {}

  void setDefault() { FltSetDefaultCharAttr(this); }
  void setBold(uint8_t on) { Set(TAVCHAR_BOLD, bold, on); }
  void setItalic(uint8_t on) { Set(TAVCHAR_ITALIC, italic, on); }
  void setUnderline(uint8_t lines) { Set(TAVCHAR_UNDERLINE, underline, lines); }
  void setStrikeout(uint8_t on) { Set(TAVCHAR_STRIKEOUT, strikeout, on); }
  void setHidden(uint8_t on) { Set(TAVCHAR_HIDDEN, hidden, on); }
  void setExpanded(uint8_t on) { Set(TAVCHAR_ATTRIBUTE6, attribute6, on); }
  void setOutline(uint8_t on) { Set(TAVCHAR_OUTLINE, outline, on); }
  void setShadow(uint8_t on) { Set(TAVCHAR_SHADOW, shadow, on); }
  void setFont(std::string_view face, uint8_t family, uint8_t characterSet);
  // Selects a font that contains letters or symbols of a foreign character set (see ForeignCharacter). Keeps
  // the current font if it can have this character set.
  void setForeignFont(uint8_t characterSet);
  void setPoints(int32_t twentieths) { Set(TAVCHAR_SIZE, fontSize, twentieths); }
  void unsetPoints() { mask &= ~TAVCHAR_SIZE; }
  void setFgColorRaw(uint32_t color) { Set(TAVCHAR_TEXTCOLOR, textColor, color); }
  void setFgColor(const FLTRGB& color);
  FLTRGB GetFgColor() const;
  void setBgColorRaw(uint32_t color) { Set(TAVCHAR_BACKCOLOR, backColor, color); }
  void setOffset(int32_t twips) { Set(TAVCHAR_OFFSET, offset, twips); }
  void unsetOffset() { mask &= ~TAVCHAR_OFFSET; }
  // Removes a foreign character set, such as Greek or Cyrillic, from the format of a style. Other text may
  // use a style with the same name, and its letters would otherwise be displayed as Greek or Cyrillic
  // letters.
  void dropForeignCharacterSet() {
    if (FltForeignCodePage(charSet)) charSet = 0;
  }
  void Merge(const tagTAVCHARA& other) { FltMergeCharAttr(this, &other); }
  bool operator==(const CFltChar& other) const { return FltIsEqualCharAttr(this, &other); }

 private:
  template <typename T>
  void Set(uint32_t bit, T& member, T value) {
    member = value;
    mask |= bit;
  }
};

struct CFltPara : tagTAVPARA {
  CFltPara(const tagTAVPARA& format = NewRecord<tagTAVPARA>()) : tagTAVPARA(format) {}

  void setDefault() { FltSetDefaultParaAttr(this); }
  void setAlign(uint32_t value) { Set(TAVPARA_ALIGNMENT, alignment, value); }
  void setLineHeight(int32_t twips) { Set(TAVPARA_LINEHEIGHT, lineHeight, twips); }
  void setLineSpacing(int32_t lines) { Set(TAVPARA_LINESPACING, lineSpacing, lines); }
  void setLineWidth(int32_t twips) { Set(TAVPARA_WIDTH, width, twips); }
  void setSpaceBefore(int32_t twips) { Set(TAVPARA_SPACEBEFORE, spaceBefore, twips); }
  void setSpaceAfter(int32_t twips) { Set(TAVPARA_SPACEAFTER, spaceAfter, twips); }
  void setLeftIndent(int32_t twips) { Set(TAVPARA_LEFTINDENT, leftIndent, twips); }
  void setRightIndent(int32_t twips) { Set(TAVPARA_RIGHTINDENT, rightIndent, twips); }
  void setFirstIndent(int32_t twips) { Set(TAVPARA_FIRSTINDENT, firstIndent, twips); }
  void setTabs(std::span<const tagTAVTAB> stops) { FltSetTabs(this, stops); }
  void setBorderLeft(const tagTAVBORDER& border) { Set(TAVPARA_LEFTBORDER, leftBorder, border); }
  void setBorderTop(const tagTAVBORDER& border) { Set(TAVPARA_TOPBORDER, topBorder, border); }
  void setBorderRight(const tagTAVBORDER& border) { Set(TAVPARA_RIGHTBORDER, rightBorder, border); }
  void setBorderBottom(const tagTAVBORDER& border) { Set(TAVPARA_BOTTOMBORDER, bottomBorder, border); }
  void unsetBorderAll() {
    mask &= ~(TAVPARA_LEFTBORDER | TAVPARA_TOPBORDER | TAVPARA_RIGHTBORDER | TAVPARA_BOTTOMBORDER);
  }
  void setShading(const tagTAVSHADE& shading) { Set(TAVPARA_SHADE, shade, shading); }
  // Removes the space between a paragraph and its neighbors, for styles that have no space between paragraphs
  // of the same style. `above` and `below` say whether the previous and the next paragraph have the same
  // style.
  void removeSpacing(bool above, bool below) {
    if (above) setSpaceBefore(0);
    if (below) setSpaceAfter(0);
  }
  // Adjusts the borders of a paragraph that shares a box with the paragraph above or below. `between` is the
  // border that the document specifies between such paragraphs. It replaces the borders that the paragraphs
  // themselves have there. The space between the paragraphs becomes part of the borders, so that the left and
  // right sides of the box have no gap.
  void joinBorders(bool above, bool below, const tagTAVBORDER& between) {
    const bool hasSides = leftBorder.width || rightBorder.width;
    // True if the line between two paragraphs is the top border of the lower one. Otherwise, it is the bottom
    // border of the upper one.
    const bool isAbove = topBorder.width && !bottomBorder.width;
    const auto join = [&](uint32_t bit, tagTAVBORDER& border, bool isBetween, int32_t& space) {
      tagTAVBORDER joined = isBetween ? between : tagTAVBORDER();
      if (hasSides) joined.space += std::exchange(space, 0);
      if (border.width || joined.width || joined.space) Set(bit, border, joined);
    };
    if (above) join(TAVPARA_TOPBORDER, topBorder, isAbove, spaceBefore);
    if (below) join(TAVPARA_BOTTOMBORDER, bottomBorder, !isAbove, spaceAfter);
  }
  void setKeepTogether(uint8_t on) { Set(TAVPARA_FLAG1, flag1, on); }
  void setKeepWithNext(uint8_t on) { Set(TAVPARA_FLAG2, flag2, on); }
  void Merge(const tagTAVPARA& other) { FltMergeParaAttr(this, &other); }
  void RemoveInherited(const tagTAVPARA& style) { FltRemoveInheritedParaAttr(this, style); }
  bool operator==(const CFltPara& other) const { return FltIsEqualParaAttr(this, &other); }

 private:
  template <typename T>
  void Set(uint32_t bit, T& member, const T& value) {
    member = value;
    mask |= bit;
  }
};

static_assert(sizeof(CFltChar) == sizeof(tagTAVCHARA) && sizeof(CFltPara) == sizeof(tagTAVPARA));

}  // namespace flt
