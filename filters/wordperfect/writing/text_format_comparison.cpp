/*
 * Tells which parts of two text formats differ, as a set of mask bits, and reads single properties
 * in a normalized form. The comparisons go by the values and ignore the masks of both formats, so
 * they need complete formats, such as those that the two functions for full formats build from the
 * defaults. Values that look the same count as equal.
 */
#include "filters/wordperfect/writing/text_format_comparison.h"

#include <algorithm>
#include <cstring>

namespace wp {
namespace {

constexpr int32_t kLineWidth = 9360;  // in twips, if both margins are one inch

uint32_t BitIf(bool condition, uint32_t bit) {
  return condition ? bit : 0;
}

// The count may be larger than the array, so it is limited here for all users of the tabs.
std::span<const tagTAVTAB> GetTabs(const tagTAVPARA& format) {
  return {format.tabs, std::min<size_t>(format.tabCount, TAVPARA_MAX_TABS)};
}

// The color of a line without width doesn't matter.
bool AreSame(const tagTAVBORDER& a, const tagTAVBORDER& b) {
  return a.width == b.width && (a.width == 0 || a.color == b.color);
}

}  // namespace

flt::CFltChar MakeFullCharacterFormat(const tagTAVCHARA* changes) {
  flt::CFltChar format;
  format.setDefault();
  if (changes) format.Merge(*changes);
  return format;
}

flt::CFltPara MakeFullParagraphFormat(const tagTAVPARA* changes) {
  flt::CFltPara format;
  format.setDefault();
  if (changes) format.Merge(*changes);
  return format;
}

// Offsets count only by their sign: -60 and -120 are both superscript and give no difference. One
// bit stands for all switched attributes together.
uint32_t FindDifferences(const tagTAVCHARA& a, const tagTAVCHARA& b) {
  return BitIf(GetAttributeBits(a) != GetAttributeBits(b), kSwitchedAttributes) |
         BitIf(GetFontFace(a) != GetFontFace(b) || a.fontFamily != b.fontFamily || a.charSet != b.charSet,
               TAVCHAR_FONT) |
         BitIf(a.fontSize != b.fontSize, TAVCHAR_SIZE) | BitIf(!a.hidden != !b.hidden, TAVCHAR_HIDDEN) |
         BitIf(ToPlainColor(a.textColor) != ToPlainColor(b.textColor), TAVCHAR_TEXTCOLOR);
}

uint32_t FindDifferences(const tagTAVPARA& a, const tagTAVPARA& b) {
  const bool haveSameTabs = std::ranges::equal(
      GetTabs(a), GetTabs(b),
      [](const tagTAVTAB& x, const tagTAVTAB& y) { return x.position == y.position && x.kind == y.kind; });
  const bool haveSameFrame = AreSame(a.leftBorder, b.leftBorder) && AreSame(a.topBorder, b.topBorder) &&
                             AreSame(a.rightBorder, b.rightBorder) &&
                             AreSame(a.bottomBorder, b.bottomBorder) && a.shade.pattern == b.shade.pattern &&
                             (!a.shade.pattern || a.shade.color == b.shade.color);
  return BitIf(a.alignment != b.alignment, TAVPARA_ALIGNMENT) |
         BitIf(a.lineHeight != b.lineHeight, TAVPARA_LINEHEIGHT) |
         BitIf(GetLineSpacing(a) != GetLineSpacing(b), TAVPARA_LINESPACING) |
         BitIf(a.spaceAfter != b.spaceAfter, TAVPARA_SPACEAFTER) |
         BitIf(a.leftIndent != b.leftIndent, TAVPARA_LEFTINDENT) |
         BitIf(a.rightIndent != b.rightIndent, TAVPARA_RIGHTINDENT) |
         BitIf(a.firstIndent != b.firstIndent, TAVPARA_FIRSTINDENT) | BitIf(!haveSameTabs, TAVPARA_TABS) |
         BitIf(!haveSameFrame, kBordersAndShade);
}

uint32_t GetAttributeBits(const tagTAVCHARA& format) {
  return BitIf(format.bold, 1 << kBold) | BitIf(format.italic, 1 << kItalic) |
         BitIf(format.underline, 1 << kUnderline) | BitIf(format.strikeout, 1 << kStrikeout) |
         BitIf(format.outline, 1 << kOutline) | BitIf(format.shadow, 1 << kShadow) |
         BitIf(format.offset < 0, 1 << kSuperscript) | BitIf(format.offset > 0, 1 << kSubscript);
}

// A name that fills the whole array has no terminating null. The view points into `format`, which
// must outlive it.
std::string_view GetFontFace(const tagTAVCHARA& format) {
  return {format.fontName, strnlen(format.fontName, sizeof format.fontName)};
}

// An unknown alignment is found at the end, and the remainder turns that index into 0, the first
// justification.
uint8_t GetJustification(const tagTAVPARA& format) {
  return (std::ranges::find(kJustifications, format.alignment) - kJustifications) %
         std::size(kJustifications);
}

uint16_t GetLineSpacing(const tagTAVPARA& format) {
  return std::max<uint16_t>(static_cast<uint16_t>(format.lineSpacing), 1);
}

std::vector<TabStop> GetTabStops(const tagTAVPARA& format) {
  std::vector<TabStop> stops;
  for (const tagTAVTAB& tab : GetTabs(format)) {
    // The two special positions are tested before the clamp, which is only meant for real
    // distances. They become 4680 and 9360 twips, and the margin is added below, so stops count
    // from the edge of the page.
    const int32_t twips = tab.position == kTabInMiddle      ? kLineWidth / 2
                          : tab.position == kTabAtRightEdge ? kLineWidth
                                                            : std::clamp(tab.position, 0, kTabAtRightEdge);
    stops.push_back({ToUnits(twips) + kPageMargin, static_cast<uint8_t>(tab.kind & kTabKindBits),
                     (tab.kind & kLeaderBits) != 0});
  }
  // FindNextTabStop() takes the first stop that fits, so it depends on this order.
  std::ranges::stable_sort(stops, {}, &TabStop::position);
  return stops;
}

// A stop exactly at the start is passed over. Behind the last stop, default stops follow at
// multiples of the spacing: if that were 720, a start of 1000 would give (1 + 1) * 720 = 1440. A
// negative start leads to the first of them.
int32_t FindNextTabStop(const tagTAVPARA& format, int32_t startPosition) {
  constexpr int32_t kSpacing = ToTwips(kDefaultTabSpacing);
  for (const TabStop& stop : GetTabStops(format))
    if (const int32_t position = ToTwips(stop.position - kPageMargin); position > startPosition)
      return position;
  return (std::max(startPosition, 0) / kSpacing + 1) * kSpacing;
}

}  // namespace wp
