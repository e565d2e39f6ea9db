// The export filters find out what has changed by comparing complete formats. In these formats, all members
// are valid, not only those that the mask selects.
#pragma once

#include <vector>

#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/wordperfect/shared/common_file_format_structures.h"

namespace wp {

constexpr uint32_t kSwitchedAttributes = TAVCHAR_BOLD | TAVCHAR_ITALIC | TAVCHAR_UNDERLINE |
                                         TAVCHAR_STRIKEOUT | TAVCHAR_OUTLINE | TAVCHAR_SHADOW |
                                         TAVCHAR_OFFSET;
constexpr uint32_t kBordersAndShade =
    TAVPARA_LEFTBORDER | TAVPARA_TOPBORDER | TAVPARA_RIGHTBORDER | TAVPARA_BOTTOMBORDER | TAVPARA_SHADE;

// These functions return the default format with the changes that the mask of `changes` selects.
flt::CFltChar MakeFullCharacterFormat(const tagTAVCHARA* changes = nullptr);
flt::CFltPara MakeFullParagraphFormat(const tagTAVPARA* changes = nullptr);

// These functions compare two formats. They return the bits of the members that would look different in a
// document.
uint32_t FindDifferences(const tagTAVCHARA& a, const tagTAVCHARA& b);
uint32_t FindDifferences(const tagTAVPARA& a, const tagTAVPARA& b);

// Returns a bit for each `Attribute` that is on.
uint32_t GetAttributeBits(const tagTAVCHARA& format);

std::string_view GetFontFace(const tagTAVCHARA& format);
// Returns black for the automatic color.
constexpr uint32_t ToPlainColor(uint32_t color) {
  return color & TAVCOLOR_SPECIAL ? 0 : color & 0xFFFFFF;
}
uint8_t GetJustification(const tagTAVPARA& format);
// Returns the line spacing, but at least 1.
uint16_t GetLineSpacing(const tagTAVPARA& format);

// Returns the first tab stop after this position, in twips from the margin.
int32_t FindNextTabStop(const tagTAVPARA& format, int32_t startPosition);

struct TabStop {
  int32_t position;  // in units of 1/1200 inch, from the edge of the page
  uint8_t kind;
  bool hasLeader;
};
// Returns the tab stops in ascending order. Returns none if the format has the default tab stops.
std::vector<TabStop> GetTabStops(const tagTAVPARA& format);

}  // namespace wp
