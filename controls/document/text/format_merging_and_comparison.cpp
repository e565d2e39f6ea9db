/*
 * Copies and compares character, paragraph, table and cell formats member by member, each member
 * or group of members standing for one mask bit. The `ForEachMember` overloads pair every bit with
 * a small object that knows how to copy and compare its part. `OverlayFormat` and
 * `GetDifferingMembers` both walk these lists, so a member added to a list takes part in both. The
 * rest supplies starting values and reads font names within the bounds of their array.
 */
#include "controls/document/text/format_merging_and_comparison.h"

#include <algorithm>
#include <cstring>

#include "common/ascii_case.h"

namespace document {
namespace {

constexpr int32_t kDefaultGap = 108;
// Also serves as the space before and after an empty table format.
constexpr int32_t kDefaultPadding = 32;
constexpr int32_t kDefaultFontSize = 200;

// Each of these classes describes one kind of format member: how to copy it, and when two values are equal.

template <class Format, class Value>
struct PlainMember {
  // Says which member is meant, not whose, so one object works for both formats passed to it.
  Value Format::*member;

  void Copy(Format& to, const Format& from) const { to.*member = from.*member; }
  bool IsEqual(const Format& a, const Format& b) const { return a.*member == b.*member; }
};
// Lets the lists below write `PlainMember{&F::underline}` and have both types deduced.
template <class Format, class Value>
PlainMember(Value Format::*) -> PlainMember<Format, Value>;

// Any value but 0 means that the flag is set. Copying turns a 2 into 1, and 1 and 2 compare as
// equal.
template <class Format>
struct FlagMember {
  uint8_t Format::*member;

  void Copy(Format& to, const Format& from) const { to.*member = from.*member != 0; }
  bool IsEqual(const Format& a, const Format& b) const { return !(a.*member) == !(b.*member); }
};

// A border of width 0 is invisible, so two of them are equal whatever their colors. The space
// counts in paragraph formats only, and does so even at width 0.
template <class Format>
struct BorderMember {
  tagTAVBORDER Format::*member;

  void Copy(Format& to, const Format& from) const { to.*member = from.*member; }
  bool IsEqual(const Format& a, const Format& b) const {
    const tagTAVBORDER &x = a.*member, &y = b.*member;
    const bool spaceCounts = std::is_same_v<Format, tagTAVPARA>;
    return x.width == y.width && (x.width == 0 || x.color == y.color) && (!spaceCounts || x.space == y.space);
  }
};

// Pattern 0 means that the color doesn't matter: two such shades are equal even if their colors
// differ.
struct ShadeMember {
  void Copy(auto& to, const auto& from) const { to.shade = from.shade; }
  bool IsEqual(const auto& a, const auto& b) const {
    return a.shade.pattern == b.shade.pattern && (a.shade.pattern == 0 || a.shade.color == b.shade.color);
  }
};

struct FontMember {
  // The name goes through a zeroed buffer, so no rest of a longer old name stays behind the new
  // one. `FontName` returns at least one character less than the array holds, so the copy always
  // ends in a zero.
  void Copy(tagTAVCHARA& to, const tagTAVCHARA& from) const {
    char name[sizeof to.fontName] = {};
    FontName(from).copy(name, sizeof name);
    std::memcpy(to.fontName, name, sizeof name);
    to.fontFamily = from.fontFamily;
    to.charSet = from.charSet;
  }
  // Family and character set are copied along with the name but don't count here; "ARIAL" and
  // "Arial" are equal.
  bool IsEqual(const tagTAVCHARA& a, const tagTAVCHARA& b) const {
    return common::EqualIgnoringAsciiCase(FontName(a), FontName(b));
  }
};

// An array, and the member that says how many of its entries are used.
template <class Format, class Entry, size_t kCapacity>
struct ArrayMember {
  uint32_t Format::*count;
  Entry (Format::*entries)[kCapacity];

  // The count comes from the format and may exceed the array. With a capacity of 4, a count of 9
  // is treated as 4, and `Copy` stores the 4.
  size_t Count(const Format& format) const { return std::min<size_t>(format.*count, kCapacity); }
  void Copy(Format& to, const Format& from) const {
    const size_t used = Count(from);
    to.*count = static_cast<uint32_t>(used);
    // Entries past the used ones are cleared, so that nothing of the target's former list remains.
    for (size_t i = 0; i < kCapacity; ++i) (to.*entries)[i] = i < used ? (from.*entries)[i] : Entry{};
  }
  bool IsEqual(const Format& a, const Format& b) const {
    return Count(a) == Count(b) && std::memcmp(a.*entries, b.*entries, Count(a) * sizeof(Entry)) == 0;
  }
};

// Each overload calls `visit` for every member of a format. It passes the member's mask bit, and an object
// that can copy and compare the member.

void ForEachMember(const tagTAVCHARA&, auto visit) {
  using F = tagTAVCHARA;
  visit(TAVCHAR_BOLD, FlagMember<F>{&F::bold});
  visit(TAVCHAR_ITALIC, FlagMember<F>{&F::italic});
  // Compared by value, unlike the flags around it: underlines 1 and 2 are different.
  visit(TAVCHAR_UNDERLINE, PlainMember{&F::underline});
  visit(TAVCHAR_STRIKEOUT, FlagMember<F>{&F::strikeout});
  visit(TAVCHAR_HIDDEN, FlagMember<F>{&F::hidden});
  visit(TAVCHAR_ATTRIBUTE6, FlagMember<F>{&F::attribute6});
  visit(TAVCHAR_OUTLINE, FlagMember<F>{&F::outline});
  visit(TAVCHAR_SHADOW, FlagMember<F>{&F::shadow});
  // One bit stands for name, family and character set, so they can only be overlaid together.
  visit(TAVCHAR_FONT, FontMember{});
  visit(TAVCHAR_SIZE, PlainMember{&F::fontSize});
  visit(TAVCHAR_TEXTCOLOR, PlainMember{&F::textColor});
  visit(TAVCHAR_BACKCOLOR, PlainMember{&F::backColor});
  visit(TAVCHAR_OFFSET, PlainMember{&F::offset});
}

void ForEachMember(const tagTAVPARA&, auto visit) {
  using F = tagTAVPARA;
  visit(TAVPARA_ALIGNMENT, PlainMember{&F::alignment});
  visit(TAVPARA_LINEHEIGHT, PlainMember{&F::lineHeight});
  visit(TAVPARA_LINESPACING, PlainMember{&F::lineSpacing});
  visit(TAVPARA_WIDTH, PlainMember{&F::width});
  visit(TAVPARA_SPACEBEFORE, PlainMember{&F::spaceBefore});
  visit(TAVPARA_SPACEAFTER, PlainMember{&F::spaceAfter});
  visit(TAVPARA_LEFTINDENT, PlainMember{&F::leftIndent});
  visit(TAVPARA_RIGHTINDENT, PlainMember{&F::rightIndent});
  visit(TAVPARA_FIRSTINDENT, PlainMember{&F::firstIndent});
  visit(TAVPARA_TABS, ArrayMember<F, tagTAVTAB, TAVPARA_MAX_TABS>{&F::tabCount, &F::tabs});
  visit(TAVPARA_LEFTBORDER, BorderMember<F>{&F::leftBorder});
  visit(TAVPARA_TOPBORDER, BorderMember<F>{&F::topBorder});
  visit(TAVPARA_RIGHTBORDER, BorderMember<F>{&F::rightBorder});
  visit(TAVPARA_BOTTOMBORDER, BorderMember<F>{&F::bottomBorder});
  visit(TAVPARA_SHADE, ShadeMember{});
  visit(TAVPARA_FLAG1, FlagMember<F>{&F::flag1});
  visit(TAVPARA_FLAG2, FlagMember<F>{&F::flag2});
}

void ForEachMember(const tagTAVTABLE&, auto visit) {
  using F = tagTAVTABLE;
  // The bit covers both the number of columns and their widths.
  visit(TAVTABLE_COLUMNS, ArrayMember<F, int32_t, TAVTABLE_MAX_COLUMNS>{&F::columnCount, &F::columnWidths});
  visit(TAVTABLE_ALIGNMENT, PlainMember{&F::alignment});
  visit(TAVTABLE_GAP, PlainMember{&F::gap});
  visit(TAVTABLE_PADDING, PlainMember{&F::padding});
  visit(TAVTABLE_SPACEBEFORE, PlainMember{&F::spaceBefore});
  visit(TAVTABLE_SPACEAFTER, PlainMember{&F::spaceAfter});
  visit(TAVTABLE_LEFTINDENT, PlainMember{&F::leftIndent});
  visit(TAVTABLE_RIGHTINDENT, PlainMember{&F::rightIndent});
  visit(TAVTABLE_LEFTBORDER, BorderMember<F>{&F::leftBorder});
  visit(TAVTABLE_RIGHTBORDER, BorderMember<F>{&F::rightBorder});
  visit(TAVTABLE_TOPBORDER, BorderMember<F>{&F::topBorder});
  visit(TAVTABLE_BOTTOMBORDER, BorderMember<F>{&F::bottomBorder});
  visit(TAVTABLE_ROWBORDER, BorderMember<F>{&F::rowBorder});
  visit(TAVTABLE_COLUMNBORDER, BorderMember<F>{&F::columnBorder});
  visit(TAVTABLE_SHADE, ShadeMember{});
}

void ForEachMember(const tagTAVCELL&, auto visit) {
  using F = tagTAVCELL;
  visit(TAVCELL_HEIGHT, PlainMember{&F::height});
  visit(TAVCELL_ALIGNMENT, PlainMember{&F::alignment});
  visit(TAVCELL_LEFTBORDER, BorderMember<F>{&F::leftBorder});
  visit(TAVCELL_RIGHTBORDER, BorderMember<F>{&F::rightBorder});
  visit(TAVCELL_TOPBORDER, BorderMember<F>{&F::topBorder});
  visit(TAVCELL_BOTTOMBORDER, BorderMember<F>{&F::bottomBorder});
  visit(TAVCELL_SHADE, ShadeMember{});
  visit(TAVCELL_FLAG1, FlagMember<F>{&F::flag1});
  visit(TAVCELL_FLAG2, FlagMember<F>{&F::flag2});
}

}  // namespace

// The mask stays 0: the values are usable, but none counts as set. Overlaying this format onto
// another would copy nothing.
template <>
tagTAVTABLE EmptyFormat<tagTAVTABLE>() {
  return {.size = sizeof(tagTAVTABLE),
          .gap = kDefaultGap,
          .padding = kDefaultPadding,
          .spaceBefore = kDefaultPadding,
          .spaceAfter = kDefaultPadding};
}

// All mask bits are set, so an overlay from this format can supply any member. It is built at the
// first call, and the reference stays valid afterwards.
const tagTAVCHARA& DefaultCharFormat() {
  static const tagTAVCHARA format = [] {
    tagTAVCHARA result{.size = sizeof result,
                       .mask = kAllMembers,
                       .fontSize = kDefaultFontSize,
                       .textColor = kAutomaticText,
                       .backColor = kAutomaticBackground};
    std::strcpy(result.fontName, "Times New Roman");
    return result;
  }();
  return format;
}

const tagTAVPARA& DefaultParaFormat() {
  static const tagTAVPARA format{.size = sizeof format, .mask = kAllMembers, .lineSpacing = 1};
  return format;
}

// The result points into `format` and is valid only as long as that is. A name without a
// terminating zero is cut one character short of the array's size.
std::string_view FontName(const tagTAVCHARA& format) {
  return {format.fontName, strnlen(format.fontName, sizeof format.fontName - 1)};
}

// Copies only what is both asked for and set in the source. If bold and italic are asked for and
// the source has bold and size, only bold is copied. The target keeps its other members, and its
// mask only gains bits.
template <class Format>
void OverlayFormat(Format& target, const Format& source, uint32_t members) {
  members &= source.mask;
  ForEachMember(source, [&](uint32_t bit, const auto& member) {
    if (!(members & bit)) return;
    member.Copy(target, source);
    target.mask |= bit;
  });
}

// Looks at the values and ignores both masks, so a member that neither format has set can still be
// reported as different.
template <class Format>
uint32_t GetDifferingMembers(const Format& a, const Format& b) {
  uint32_t differences = 0;
  ForEachMember(a, [&](uint32_t bit, const auto& member) { differences |= member.IsEqual(a, b) ? 0 : bit; });
  return differences;
}

// The templates are defined in this file, so other files can link only to the instances listed
// here. A new format type needs a `ForEachMember` overload and a line in each group.
template void OverlayFormat(tagTAVCHARA&, const tagTAVCHARA&, uint32_t);
template void OverlayFormat(tagTAVPARA&, const tagTAVPARA&, uint32_t);
template void OverlayFormat(tagTAVTABLE&, const tagTAVTABLE&, uint32_t);
template void OverlayFormat(tagTAVCELL&, const tagTAVCELL&, uint32_t);
template uint32_t GetDifferingMembers(const tagTAVCHARA&, const tagTAVCHARA&);
template uint32_t GetDifferingMembers(const tagTAVPARA&, const tagTAVPARA&);
template uint32_t GetDifferingMembers(const tagTAVTABLE&, const tagTAVTABLE&);
template uint32_t GetDifferingMembers(const tagTAVCELL&, const tagTAVCELL&);

}  // namespace document
