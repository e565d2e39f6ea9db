/*
 * Copies and compares format structures member by member. The `ForEachMember` overloads pair mask
 * bits with small descriptor objects, whose `Copy` and `Same` know how to treat that kind of
 * member. `Overlay` and `Differences` both walk these lists, so a member that is missing there is
 * neither copied nor compared. `Overlay` obeys the mask of the source, whereas `Differences` looks
 * only at values. `Copy` also tidies flags, font names and unused list entries, so that leftover
 * bytes don't reach the target.
 */
#include "controls/document/text/formats.h"

#include <algorithm>
#include <cstring>

#include "common/ascii.h"

namespace document {
namespace {

constexpr int32_t kDefaultGap = 108;
constexpr int32_t kDefaultPadding = 32;
constexpr int32_t kDefaultFontSize = 200;

// Each of these classes describes one kind of format member: how it is copied, and when two values count as
// equal.

template <class Format, class Value>
struct Plain {
  Value Format::*member;

  void Copy(Format& to, const Format& from) const { to.*member = from.*member; }
  bool Same(const Format& a, const Format& b) const { return a.*member == b.*member; }
};
// Deduces both template arguments from the member pointer, so that the lists below can write
// `Plain{&F::gap}` without naming the type of the value.
template <class Format, class Value>
Plain(Value Format::*) -> Plain<Format, Value>;

template <class Format>
struct Flag {
  uint8_t Format::*member;

  // Any nonzero value means on and is stored as 1. The values 1 and 255 therefore count as equal
  // and have the same byte after copying.
  void Copy(Format& to, const Format& from) const { to.*member = from.*member != 0; }
  bool Same(const Format& a, const Format& b) const { return !(a.*member) == !(b.*member); }
};

template <class Format>
struct Border {
  tagTAVBORDER Format::*member;

  void Copy(Format& to, const Format& from) const { to.*member = from.*member; }
  bool Same(const Format& a, const Format& b) const {
    const tagTAVBORDER &x = a.*member, &y = b.*member;
    const bool spaceCounts = std::is_same_v<Format, tagTAVPARA>;
    // Borders of width 0 are equal whatever their colors are. The space is compared only in
    // paragraphs, and there even if the width is 0, so spaces of 10 and 20 make two invisible
    // paragraph borders differ.
    return x.width == y.width && (x.width == 0 || x.color == y.color) && (!spaceCounts || x.space == y.space);
  }
};

struct Shade {
  // The parameters are generic because paragraphs, tables and cells all have a member called
  // `shade`.
  void Copy(auto& to, const auto& from) const { to.shade = from.shade; }
  bool Same(const auto& a, const auto& b) const {
    return a.shade.pattern == b.shade.pattern && (a.shade.pattern == 0 || a.shade.color == b.shade.color);
  }
};

struct Face {
  void Copy(tagTAVCHARA& to, const tagTAVCHARA& from) const {
    // The zeroed buffer clears whatever follows the end of the name in the source. Copying the
    // array directly would carry those bytes along, and equal names could then differ byte by
    // byte.
    char name[sizeof to.fontName] = {};
    FontName(from).copy(name, sizeof name);
    std::memcpy(to.fontName, name, sizeof name);
    to.fontFamily = from.fontFamily;
    to.charSet = from.charSet;
  }
  bool Same(const tagTAVCHARA& a, const tagTAVCHARA& b) const {
    // Only the name decides. The family and the character set are copied with it but not compared.
    return common::EqualIgnoringCase(FontName(a), FontName(b));
  }
};

// An array, and the member that contains the number of used entries.
template <class Format, class Entry, size_t kMost>
struct List {
  uint32_t Format::*count;
  Entry (Format::*entries)[kMost];

  // Limits the stored count to the size of the array, so that a count that is too large can't lead
  // past its end. With room for 4 entries, a count of 9 is treated as 4.
  size_t Count(const Format& format) const { return std::min<size_t>(format.*count, kMost); }
  void Copy(Format& to, const Format& from) const {
    const size_t used = Count(from);
    to.*count = static_cast<uint32_t>(used);
    // Entries beyond the count are reset. With a count of 2, entries 0 and 1 are copied and the
    // others become empty.
    for (size_t i = 0; i < kMost; ++i) (to.*entries)[i] = i < used ? (from.*entries)[i] : Entry{};
  }
  bool Same(const Format& a, const Format& b) const {
    return Count(a) == Count(b) && std::memcmp(a.*entries, b.*entries, Count(a) * sizeof(Entry)) == 0;
  }
};

// Each overload calls `visit` with the mask bit and the description of every member of a format.

void ForEachMember(const tagTAVCHARA&, auto visit) {
  using F = tagTAVCHARA;
  visit(TAVCHAR_BOLD, Flag<F>{&F::bold});
  visit(TAVCHAR_ITALIC, Flag<F>{&F::italic});
  // Not a `Flag`, because different nonzero values must stay distinct.
  visit(TAVCHAR_UNDERLINE, Plain{&F::underline});
  visit(TAVCHAR_STRIKEOUT, Flag<F>{&F::strikeout});
  visit(TAVCHAR_HIDDEN, Flag<F>{&F::hidden});
  visit(TAVCHAR_ATTRIBUTE6, Flag<F>{&F::attribute6});
  visit(TAVCHAR_OUTLINE, Flag<F>{&F::outline});
  visit(TAVCHAR_SHADOW, Flag<F>{&F::shadow});
  // One mask bit covers the name, the family and the character set, so they are only ever copied
  // together.
  visit(TAVCHAR_FONT, Face{});
  visit(TAVCHAR_SIZE, Plain{&F::fontSize});
  visit(TAVCHAR_TEXTCOLOR, Plain{&F::textColor});
  visit(TAVCHAR_BACKCOLOR, Plain{&F::backColor});
  visit(TAVCHAR_OFFSET, Plain{&F::offset});
}

void ForEachMember(const tagTAVPARA&, auto visit) {
  using F = tagTAVPARA;
  visit(TAVPARA_ALIGNMENT, Plain{&F::alignment});
  visit(TAVPARA_LINEHEIGHT, Plain{&F::lineHeight});
  visit(TAVPARA_LINESPACING, Plain{&F::lineSpacing});
  visit(TAVPARA_WIDTH, Plain{&F::width});
  visit(TAVPARA_SPACEBEFORE, Plain{&F::spaceBefore});
  visit(TAVPARA_SPACEAFTER, Plain{&F::spaceAfter});
  visit(TAVPARA_LEFTINDENT, Plain{&F::leftIndent});
  visit(TAVPARA_RIGHTINDENT, Plain{&F::rightIndent});
  visit(TAVPARA_FIRSTINDENT, Plain{&F::firstIndent});
  // The count and the array share one mask bit and are handled as a unit.
  visit(TAVPARA_TABS, List<F, tagTAVTAB, TAVPARA_MAX_TABS>{&F::tabCount, &F::tabs});
  visit(TAVPARA_LEFTBORDER, Border<F>{&F::leftBorder});
  visit(TAVPARA_TOPBORDER, Border<F>{&F::topBorder});
  visit(TAVPARA_RIGHTBORDER, Border<F>{&F::rightBorder});
  visit(TAVPARA_BOTTOMBORDER, Border<F>{&F::bottomBorder});
  visit(TAVPARA_SHADE, Shade{});
  visit(TAVPARA_FLAG1, Flag<F>{&F::flag1});
  visit(TAVPARA_FLAG2, Flag<F>{&F::flag2});
}

void ForEachMember(const tagTAVTABLE&, auto visit) {
  using F = tagTAVTABLE;
  visit(TAVTABLE_COLUMNS, List<F, int32_t, TAVTABLE_MAX_COLUMNS>{&F::columnCount, &F::columnWidths});
  visit(TAVTABLE_ALIGNMENT, Plain{&F::alignment});
  visit(TAVTABLE_GAP, Plain{&F::gap});
  visit(TAVTABLE_PADDING, Plain{&F::padding});
  visit(TAVTABLE_SPACEBEFORE, Plain{&F::spaceBefore});
  visit(TAVTABLE_SPACEAFTER, Plain{&F::spaceAfter});
  visit(TAVTABLE_LEFTINDENT, Plain{&F::leftIndent});
  visit(TAVTABLE_RIGHTINDENT, Plain{&F::rightIndent});
  visit(TAVTABLE_LEFTBORDER, Border<F>{&F::leftBorder});
  visit(TAVTABLE_RIGHTBORDER, Border<F>{&F::rightBorder});
  visit(TAVTABLE_TOPBORDER, Border<F>{&F::topBorder});
  visit(TAVTABLE_BOTTOMBORDER, Border<F>{&F::bottomBorder});
  visit(TAVTABLE_ROWBORDER, Border<F>{&F::rowBorder});
  visit(TAVTABLE_COLUMNBORDER, Border<F>{&F::columnBorder});
  visit(TAVTABLE_SHADE, Shade{});
}

void ForEachMember(const tagTAVCELL&, auto visit) {
  using F = tagTAVCELL;
  visit(TAVCELL_HEIGHT, Plain{&F::height});
  visit(TAVCELL_ALIGNMENT, Plain{&F::alignment});
  visit(TAVCELL_LEFTBORDER, Border<F>{&F::leftBorder});
  visit(TAVCELL_RIGHTBORDER, Border<F>{&F::rightBorder});
  visit(TAVCELL_TOPBORDER, Border<F>{&F::topBorder});
  visit(TAVCELL_BOTTOMBORDER, Border<F>{&F::bottomBorder});
  visit(TAVCELL_SHADE, Shade{});
  visit(TAVCELL_FLAG1, Flag<F>{&F::flag1});
  visit(TAVCELL_FLAG2, Flag<F>{&F::flag2});
}

}  // namespace

template <>
tagTAVTABLE EmptyFormat<tagTAVTABLE>() {
  // The mask stays 0, so these values don't count as set. If a format without the gap bit is
  // overlaid on this one, the gap remains 108, and `Overlay` never passes it on from here.
  return {.size = sizeof(tagTAVTABLE),
          .gap = kDefaultGap,
          .padding = kDefaultPadding,
          .spaceBefore = kDefaultPadding,
          .spaceAfter = kDefaultPadding};
}

const tagTAVCHARA& DefaultCharFormat() {
  static const tagTAVCHARA format = [] {
    // Members that aren't named here are 0 but still marked as set. Bold, for example, is
    // explicitly off, and overlaying this format replaces whatever the target had.
    tagTAVCHARA made{.size = sizeof made,
                     .mask = kAllMembers,
                     .fontSize = kDefaultFontSize,
                     .textColor = kAutomaticText,
                     .backColor = kAutomaticBackground};
    std::strcpy(made.fontName, "Times New Roman");
    return made;
  }();
  return format;
}

const tagTAVPARA& DefaultParaFormat() {
  static const tagTAVPARA format{.size = sizeof format, .mask = kAllMembers, .lineSpacing = 1};
  return format;
}

std::string_view FontName(const tagTAVCHARA& format) {
  // The limit leaves out the last byte of the array, so a name without a terminating zero is cut
  // off there instead of being read past the end. The result points into `format` and is valid
  // only as long as that exists.
  return {format.fontName, strnlen(format.fontName, sizeof format.fontName - 1)};
}

template <class Format>
void Overlay(Format& target, const Format& source, uint32_t members) {
  // A member must be both set in the source and requested. If the source sets bold and italic but
  // `members` contains only the bold bit, the target keeps its own italic value and mask bit.
  members &= source.mask;
  ForEachMember(source, [&](uint32_t bit, const auto& member) {
    if (!(members & bit)) return;
    member.Copy(target, source);
    // Only listed bits get here, so even a source whose mask is `kAllMembers` adds no other bits
    // to the target.
    target.mask |= bit;
  });
}

template <class Format>
uint32_t Differences(const Format& a, const Format& b) {
  uint32_t differences = 0;
  // If two formats contain the same bold value but only one marks it as set, the result has no
  // bold bit. Callers to whom this matters must compare the masks as well.
  ForEachMember(a, [&](uint32_t bit, const auto& member) { differences |= member.Same(a, b) ? 0 : bit; });
  return differences;
}

// The header only declares these templates, so each supported structure must be instantiated here.
// Another structure would also need its own `ForEachMember` overload.
template void Overlay(tagTAVCHARA&, const tagTAVCHARA&, uint32_t);
template void Overlay(tagTAVPARA&, const tagTAVPARA&, uint32_t);
template void Overlay(tagTAVTABLE&, const tagTAVTABLE&, uint32_t);
template void Overlay(tagTAVCELL&, const tagTAVCELL&, uint32_t);
template uint32_t Differences(const tagTAVCHARA&, const tagTAVCHARA&);
template uint32_t Differences(const tagTAVPARA&, const tagTAVPARA&);
template uint32_t Differences(const tagTAVTABLE&, const tagTAVTABLE&);
template uint32_t Differences(const tagTAVCELL&, const tagTAVCELL&);

}  // namespace document
