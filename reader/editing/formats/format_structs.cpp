#include "reader/editing/formats/format_structs.h"

#include <cstddef>
#include <cstring>
#include <vector>

#include "common/text_attribute_serialization.h"

namespace reader {
namespace {

struct Member {
  uint32_t bit;
  size_t offset;
  size_t size;
};
using Members = std::vector<Member>;

size_t GetSize(common::SifMemberType shape) {
  using enum common::SifMemberType;
  switch (shape) {
    case kFlag:
      return sizeof(uint8_t);
    case kBorder:
      return sizeof(tagTAVBORDER);
    case kShade:
      return sizeof(tagTAVSHADE);
    case kFont:
      return offsetof(tagTAVCHARA, reserved) - offsetof(tagTAVCHARA, fontName);
    case kTabs:
      return sizeof tagTAVPARA::tabCount + sizeof tagTAVPARA::tabs;
    case kColumns:
      return sizeof tagTAVTABLE::columnCount + sizeof tagTAVTABLE::columnWidths;
    default:
      return sizeof(int32_t);
  }
}

Members ToMembers(std::span<const common::SifMember> stored) {
  Members members;
  for (const common::SifMember& member : stored)
    members.push_back({member.mask, member.offset, GetSize(member.type)});
  return members;
}

Members GetMembers(const tagTAVCHARA&) {
  Members members = ToMembers(common::kCharMembers);
  for (size_t flag = 0; (1u << flag) <= TAVCHAR_SHADOW; ++flag)
    members.push_back({1u << flag, offsetof(tagTAVCHARA, bold) + flag, sizeof(uint8_t)});
  return members;
}
Members GetMembers(const tagTAVPARA&) {
  return ToMembers(common::kParaMembers);
}
Members GetMembers(const tagTAVTABLE&) {
  return ToMembers(common::kTableMembers);
}
Members GetMembers(const tagFULLBORDER&) {
  Members members = {{kShading, offsetof(tagFULLBORDER, shade), sizeof(tagTAVSHADE)}};
  for (size_t side = 0; side < kSideCount; ++side) {
    const size_t line = offsetof(tagFULLBORDER, lines) + side * sizeof(tagTAVBORDER);
    members.insert(members.end(),
                   {{GetWidthMask(1u << side), line + offsetof(tagTAVBORDER, width), sizeof(int32_t)},
                    {GetSpaceMask(1u << side), line + offsetof(tagTAVBORDER, space), sizeof(int32_t)},
                    {GetColorMask(1u << side), line + offsetof(tagTAVBORDER, color), sizeof(uint32_t)}});
  }
  return members;
}
Members GetMembers(const CellSettings&) {
  return {{CellSettings::kHeight, offsetof(CellSettings, height), sizeof(int32_t)},
          {CellSettings::kAlignment, offsetof(CellSettings, alignment), sizeof(uint32_t)},
          {CellSettings::kHeaderColumn, offsetof(CellSettings, headerColumn), sizeof(uint8_t)},
          {CellSettings::kHeaderRow, offsetof(CellSettings, headerRow), sizeof(uint8_t)}};
}
Members GetMembers(const PictureSize&) {
  return {{PictureSize::kWidth, offsetof(PictureSize, width), sizeof(int32_t)},
          {PictureSize::kHeight, offsetof(PictureSize, height), sizeof(int32_t)}};
}

template <class Format>
constexpr bool kHasMask = requires(Format format) {
  format.mask;
};

// Calls `visit` for each line and for the shading of a border. The arguments are the bits in the mask of
// `border`, the bit in the mask of `format`, and the corresponding members of `border` and `format`.
template <class Format>
void ForEachBorderMember(auto& border, Format& format, auto visit) {
  // The masks of tables and cells use the same bits.
  constexpr bool kIsGrid = !std::is_same_v<std::remove_const_t<Format>, tagTAVPARA>;
  const auto bit = [](uint32_t inGrid, uint32_t inParagraph) { return kIsGrid ? inGrid : inParagraph; };
  visit(GetLineMask(kLeftSide), bit(TAVTABLE_LEFTBORDER, TAVPARA_LEFTBORDER), border.lines[0],
        format.leftBorder);
  visit(GetLineMask(kTopSide), bit(TAVTABLE_TOPBORDER, TAVPARA_TOPBORDER), border.lines[1], format.topBorder);
  visit(GetLineMask(kRightSide), bit(TAVTABLE_RIGHTBORDER, TAVPARA_RIGHTBORDER), border.lines[2],
        format.rightBorder);
  visit(GetLineMask(kBottomSide), bit(TAVTABLE_BOTTOMBORDER, TAVPARA_BOTTOMBORDER), border.lines[3],
        format.bottomBorder);
  visit(kShading, bit(TAVTABLE_SHADE, TAVPARA_SHADE), border.shade, format.shade);
  if constexpr (requires { format.rowBorder; }) {
    visit(GetLineMask(kBetweenRows), TAVTABLE_ROWBORDER, border.lines[4], format.rowBorder);
    visit(GetLineMask(kBetweenColumns), TAVTABLE_COLUMNBORDER, border.lines[5], format.columnBorder);
  }
}

}  // namespace

template <class Format>
void CopyMembers(const Format& from, uint32_t memberMask, Format* to) {
  for (const Member& member : GetMembers(from)) {
    if (!(memberMask & member.bit)) continue;
    std::memcpy(reinterpret_cast<char*>(to) + member.offset,
                reinterpret_cast<const char*>(&from) + member.offset, member.size);
  }
  to->mask = (to->mask & ~memberMask) | (from.mask & memberMask);
}

tagFULLBORDER ResetColorsOfInvisibleLines(tagFULLBORDER border) {
  for (tagTAVBORDER& line : border.lines) {
    if (line.width == 0) line.color = TAVCOLOR_SPECIAL;
  }
  return border;
}

template <class Format>
tagFULLBORDER GetBorder(const Format& format) {
  uint32_t specified = kAllFormatMembers;
  if constexpr (kHasMask<Format>) specified = format.mask;
  tagFULLBORDER border{};
  ForEachBorderMember(border, format, [&](uint32_t members, uint32_t bit, auto& inBorder, auto& inFormat) {
    inBorder = inFormat;
    if (specified & bit) border.mask |= members;
  });
  return border;
}

template <class Format>
void SetBorder(const tagFULLBORDER& border, Format* format) {
  tagFULLBORDER whole = ResetColorsOfInvisibleLines(GetBorder(*format));
  CopyMembers(border, border.mask, &whole);
  uint32_t specified = 0;
  ForEachBorderMember(whole, *format, [&](uint32_t members, uint32_t bit, auto& inBorder, auto& inFormat) {
    if (!(border.mask & members)) return;
    inFormat = inBorder;
    specified |= bit;
  });
  if constexpr (kHasMask<Format>) format->mask |= specified;
}

template void CopyMembers(const tagTAVCHARA&, uint32_t, tagTAVCHARA*);
template void CopyMembers(const tagTAVPARA&, uint32_t, tagTAVPARA*);
template void CopyMembers(const tagTAVTABLE&, uint32_t, tagTAVTABLE*);
template void CopyMembers(const tagFULLBORDER&, uint32_t, tagFULLBORDER*);
template void CopyMembers(const CellSettings&, uint32_t, CellSettings*);
template void CopyMembers(const PictureSize&, uint32_t, PictureSize*);
template tagFULLBORDER GetBorder(const tagTAVPARA&);
template tagFULLBORDER GetBorder(const tagTAVTABLE&);
template tagFULLBORDER GetBorder(const tagTAVCELL&);
template tagFULLBORDER GetBorder(const tagTAVXPICTURE&);
template void SetBorder(const tagFULLBORDER&, tagTAVPARA*);
template void SetBorder(const tagFULLBORDER&, tagTAVTABLE*);
template void SetBorder(const tagFULLBORDER&, tagTAVCELL*);
template void SetBorder(const tagFULLBORDER&, tagTAVXPICTURE*);

}  // namespace reader
