// Formats as a writer compares them. They are whole: every member counts, whatever the mask says.
#pragma once

#include <vector>

#include "filters/kit/formats.h"
#include "filters/wordperfect/shared/format.h"

namespace wp {

constexpr uint32_t kSwitchedAttributes = TAVCHAR_BOLD | TAVCHAR_ITALIC | TAVCHAR_UNDERLINE |
                                         TAVCHAR_STRIKEOUT | TAVCHAR_OUTLINE | TAVCHAR_SHADOW |
                                         TAVCHAR_OFFSET;
constexpr uint32_t kBordersAndShade =
    TAVPARA_LEFTBORDER | TAVPARA_TOPBORDER | TAVPARA_RIGHTBORDER | TAVPARA_BOTTOMBORDER | TAVPARA_SHADE;

// The defaults, with what `given` names.
flt::CFltChar MakeFullCharacterFormat(const tagTAVCHARA* changes = nullptr);
flt::CFltPara MakeFullParagraphFormat(const tagTAVPARA* changes = nullptr);

// The bits of the members that a document would show differently.
uint32_t FindDifferences(const tagTAVCHARA& a, const tagTAVCHARA& b);
uint32_t FindDifferences(const tagTAVPARA& a, const tagTAVPARA& b);

// A bit for each `Attribute` that is on.
uint32_t GetAttributes(const tagTAVCHARA& format);

std::string_view GetFace(const tagTAVCHARA& format);
// Black for the automatic colour.
constexpr uint32_t ToPlainColor(uint32_t color) {
  return color & TAVCOLOR_SPECIAL ? 0 : color & 0xFFFFFF;
}
uint8_t GetJustification(const tagTAVPARA& format);
// Never 0.
uint16_t GetLineSpacing(const tagTAVPARA& format);

// The first one behind this place, in twips from the margin.
int32_t FindNextTabStop(const tagTAVPARA& format, int32_t startPosition);

struct TabStop {
  int32_t position;  // in units, from the edge of the page
  uint8_t kind;
  bool hasLeader;
};
// In order. None when the format has the default stops.
std::vector<TabStop> GetTabStops(const tagTAVPARA& format);

}  // namespace wp
