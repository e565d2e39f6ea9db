// Character, paragraph and table formats as filters build and compare them. A member counts when its bit of
// the mask is set; every setter sets it.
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

// The defaults have an empty mask.
void FltSetDefaultCharAttr(tagTAVCHARA* format);
void FltSetDefaultParaAttr(tagTAVPARA* format);
// Copies what the source's mask names.
void FltMergeCharAttr(tagTAVCHARA* target, const tagTAVCHARA* source);
void FltMergeParaAttr(tagTAVPARA* target, const tagTAVPARA* source);
// Equal masks, and equal in what those name.
bool FltIsEqualCharAttr(const tagTAVCHARA* a, const tagTAVCHARA* b);
bool FltIsEqualParaAttr(const tagTAVPARA* a, const tagTAVPARA* b);
// The borders between rows and columns do not count.
bool FltIsEqualTableFormat(const tagTAVTABLE* a, const tagTAVTABLE* b);
// Whether the alignment, the measures and the number of tabs are within their limits. With `correct`, what is
// not is replaced.
bool FltCheckParaAttr(tagTAVPARA* format, bool correct);
// Whether word processors draw one box around both when they stand next to each other: they have the same
// borders and indents. Every member counts.
bool FltShareBorderBox(const tagTAVPARA& a, const tagTAVPARA& b);
// Tabs beyond the fortieth are dropped.
void FltSetTabs(tagTAVPARA* format, std::span<const tagTAVTAB> tabs);
// A word processor ends the tab in a hanging first line at the left indent. An infobase needs a stop for
// that, unless one of its own, at each half inch, is there.
void FltAddHangingTab(tagTAVPARA* format);
// The code page of a Windows character set whose letters have no form in Windows-1252: Greek, Hebrew, Arabic,
// Cyrillic and Thai. A record keeps text that is stored in one, in a font of that set. 0 for any other set.
uint32_t FltForeignCodePage(uint8_t characterSet);
// The other way round; 0 for a code page that is none of those.
uint8_t FltForeignCharacterSet(uint32_t codePage);
// The way to keep a letter or sign that has no form in Windows-1252: as a byte of the Greek or Cyrillic set,
// or of the face "Symbol", which is kSymbolCharacterSet.
constexpr uint8_t kSymbolCharacterSet = 3;  // as formats count it
struct ForeignCharacter {
  uint8_t characterSet;
  char byte;
};
// Behind characters of the set `current`, one that this has stays in it, so that dashes and quotation marks
// part no text.
std::optional<ForeignCharacter> FltFindForeignCharacter(char32_t character, uint8_t currentSet = 0);
// The set of the font for a character behind one in `current`: 0 for the text's own. Blanks, digits,
// ASCII signs and what shows nothing stay in a foreign font, but not in Symbol.
uint8_t FltNextCharacterSet(char32_t character, const std::optional<ForeignCharacter>& foreign,
                            uint8_t currentSet);
// Text in a font of that character set, as formats count it.
std::string FltToUpper(std::string_view text, uint8_t characterSet);
// Cut to fit; the rest of the buffer becomes zero.
void FltStrNCopy(char* destination, std::string_view source, size_t size);

// A record that is all zero but for its size: NewRecord<tagTAVTABLE>().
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
  void setPoints(int32_t twentieths) { Set(TAVCHAR_SIZE, fontSize, twentieths); }
  void unsetPoints() { mask &= ~TAVCHAR_SIZE; }
  void setFgColorRaw(uint32_t color) { Set(TAVCHAR_TEXTCOLOR, textColor, color); }
  void setFgColor(const FLTRGB& color);
  FLTRGB GetFgColor() const;
  void setBgColorRaw(uint32_t color) { Set(TAVCHAR_BACKCOLOR, backColor, color); }
  void setOffset(int32_t twips) { Set(TAVCHAR_OFFSET, offset, twips); }
  void unsetOffset() { mask &= ~TAVCHAR_OFFSET; }
  // For definitions: others may share the name, and their text would turn into letters of that set.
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
  // For one that keeps no space to its like: on which sides that stands.
  void removeSpacing(bool above, bool below) {
    if (above) setSpaceBefore(0);
    if (below) setSpaceAfter(0);
  }
  // For a paragraph in one box with its neighbours. Between them stands only the border that the document has
  // for this place, and the lines at the sides meet across the space.
  void joinBorders(bool above, bool below, const tagTAVBORDER& between) {
    const bool hasSides = leftBorder.width || rightBorder.width;
    const bool isAbove = topBorder.width && !bottomBorder.width;  // the one between them is a top border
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
