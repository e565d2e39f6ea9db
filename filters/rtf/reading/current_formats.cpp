/*
 * Converts the character and paragraph states at the current position into complete formats, and
 * computes the change that leads from one format to another. Both GetFormat methods work on copies
 * and leave the state as it is. The two GetFormatChanges functions share one template, in which
 * the mask bits decide which members take part.
 */
#include "filters/rtf/reading/current_formats.h"

#include <algorithm>

namespace rtf::reading {
namespace {

constexpr int32_t kWholeShare = 10000, kSolid = 1, kTwipsPerPoint = 20, kLastTabPosition = 32767;
constexpr uint32_t kCharacterMembers = 2 * TAVCHAR_OFFSET - 1, kParagraphMembers = 2 * TAVPARA_FLAG2 - 1;

void AddDefaultTabs(int64_t width, flt::CFltPara& format) {
  int64_t last = format.tabCount ? format.tabs[format.tabCount - 1].position : 0;
  const auto add = [&](int64_t position) {
    if (position > kLastTabPosition || format.tabCount == TAVPARA_MAX_TABS) return false;
    format.tabs[format.tabCount++] = {static_cast<int32_t>(last = position)};
    format.mask |= TAVPARA_TABS;
    return true;
  };
  if (format.firstIndent < 0 && format.leftIndent > last) add(format.leftIndent);
  const int64_t first = std::max<int64_t>(last + 1, format.tabCount ? 0 : format.leftIndent);
  // Rounds up to a multiple of the width, where last + 1 keeps the new stop beyond the last one:
  // with a width of 500 and a last tab at 1200, (1201 + 499) / 500 * 500 is 1500. The width must
  // be positive, which GetFormat checks before the call.
  for (int64_t position = (first + width - 1) / width * width; add(position);) position += width;
}

template <typename Format>
Format GetDifference(Format base, Format wanted, uint32_t members) {
  const uint32_t ofBase = base.mask & members, ofWanted = wanted.mask & members;
  uint32_t same = 0;
  for (uint32_t shared = ofBase & ofWanted; shared; shared &= shared - 1) {
    // Both masks hold a single bit here, because == has to judge that member alone. This
    // overwrites them, so the original masks are saved in ofBase and ofWanted first.
    base.mask = wanted.mask = shared & -shared;
    if (base == wanted) same |= base.mask;
  }
  Format difference;
  difference.setDefault();
  wanted.mask = ofWanted & ~same;
  difference.Merge(wanted);
  difference.mask |= ofBase & ~ofWanted;
  return difference;
}

}  // namespace

tagTAVSHADE Shading::GetMixedShade() const {
  const auto part = static_cast<uint32_t>(std::clamp(foregroundShare, 0, kWholeShare));
  if (part == 0 && back & TAVCOLOR_SPECIAL) return {};
  // Each channel is mixed separately: black at a share of 2500 on white gives 255 * 7500 / 10000 =
  // 191.
  uint32_t color = 0;
  for (const int shift : {0, 8, 16})
    color |= ((fore >> shift & 0xFF) * part / kWholeShare +
              (back >> shift & 0xFF) * (kWholeShare - part) / kWholeShare)
             << shift;
  return {kSolid, color};
}

flt::CFltChar CharacterState::GetFormat() const {
  if (script == Script::kNone) return format;
  flt::CFltChar small = format;
  const int32_t shift = (script == Script::kSuper ? -1 : 1) * format.fontSize / 2;
  // The division cuts the offset to whole points, toward zero: for superscript at a font size of
  // 250 with no other offset, -125 becomes -120.
  small.setOffset((shift + format.offset) / kTwipsPerPoint * kTwipsPerPoint);
  small.setPoints(format.fontSize * 3 / 5);
  return small;
}

flt::CFltPara ParagraphState::GetFormat(int32_t defaultTabWidth) const {
  flt::CFltPara whole = normal ? *normal : format;
  if (normal) whole.Merge(format);
  if (isBoxed) {
    whole.setBorderLeft(format.topBorder);
    whole.setBorderRight(format.topBorder);
    whole.setBorderBottom(format.topBorder);
  }
  if (const tagTAVSHADE shade = shading.GetMixedShade(); shade.pattern) whole.setShading(shade);
  if (defaultTabWidth > 0 && defaultTabWidth != kDefaultTabWidth) AddDefaultTabs(defaultTabWidth, whole);
  return whole;
}

flt::CFltChar GetFormatChanges(const flt::CFltChar& base, const flt::CFltChar& target) {
  return GetDifference(base, target, kCharacterMembers);
}

flt::CFltPara GetFormatChanges(const flt::CFltPara& base, const flt::CFltPara& target) {
  flt::CFltPara difference = GetDifference(base, target, kParagraphMembers);
  // In an infobase, a hanging indent can't be larger than the left indent that the same format specifies.
  // Therefore, both indents must be sent together.
  if (difference.firstIndent < 0 && target.mask & TAVPARA_LEFTINDENT)
    difference.setLeftIndent(target.leftIndent);
  return difference;
}

}  // namespace rtf::reading
