// The style sheet of Word 2.0. Each style has a one-byte code: 223 to 255 for built-in styles, 0 for the
// normal style, and 1 to 221 for the user's styles. Each of the four tables begins with the built-in styles
// and continues with code 0:
//
//   number of built-in styles in each table | names | character formats | paragraph formats |
//   number of entries, and for each style the next style and the base style
//
// The first three tables begin with their size. If the length of an entry is 255, the entry is missing.
#include <algorithm>
#include <utility>

#include "filters/word/word95_and_earlier/parsed_document.h"

namespace word::early {
namespace {

enum StyleCode : uint32_t {
  kNormal = 0,
  kNoStyle = 222,
  kCommentReference = 223,
  kCommentText = 224,
  kContents8 = 225,
  kContents1 = 232,
  kIndex7 = 233,
  kIndex1 = 239,
  kLineNumber = 240,
  kIndexHeading = 241,
  kFooter = 242,
  kHeader = 243,
  kFootnoteReference = 244,
  kFootnoteText = 245,
  kHeading9 = 246,
  kHeading1 = 254,
  kNormalIndent = 255,
  kCodeCount
};

// A missing entry leaves its optional empty, which differs from an entry of length 0. A style
// without a base entry rests on kNoStyle.
struct Stored {
  std::optional<std::string_view> name, characters, paragraph;
  uint8_t base = kNoStyle;
  bool isReached = false;
};
using Sheet = std::array<Stored, kCodeCount>;

bool IsBuiltIn(uint32_t code) {
  return code == kNormal || code >= kNoStyle;
}

// Returns the heading level, or 0 for other styles. The codes run backwards: 254 is level 1 and
// 246 is level 9.
uint32_t HeadingOf(uint32_t code) {
  return code >= kHeading9 && code <= kHeading1 ? kHeading1 + 1 - code : 0;
}

std::string BuiltInName(uint32_t code) {
  constexpr std::pair<StyleCode, const char*> kNames[] = {{kCommentReference, "annotation reference"},
                                                          {kCommentText, "annotation text"},
                                                          {kLineNumber, "line number"},
                                                          {kIndexHeading, "index heading"},
                                                          {kFooter, "footer"},
                                                          {kHeader, "header"},
                                                          {kFootnoteReference, "footnote reference"},
                                                          {kFootnoteText, "footnote text"},
                                                          {kNormalIndent, "Normal indent"}};
  if (code >= kContents8 && code <= kContents1) return "toc " + std::to_string(kContents1 + 1 - code);
  if (code >= kIndex7 && code <= kIndex1) return "index " + std::to_string(kIndex1 + 1 - code);
  if (HeadingOf(code)) return "heading " + std::to_string(HeadingOf(code));
  for (const auto& [named, name] : kNames)
    if (named == code) return name;
  return {};
}

std::string GetName(uint32_t code, std::string_view stored) {
  if (code == kNormal) return kNormalLevel;
  const std::string builtIn = BuiltInName(code), own = DecodeName(stored, false);
  // The comma appears only between two names that aren't empty: "heading 1" and "Title" become
  // "heading 1,Title".
  return (builtIn + (builtIn.empty() || own.empty() ? "" : ",") + own).substr(0, kMaxNameLength);
}

Sheet ReadSheet(std::string_view bytes) {
  constexpr uint8_t kNotGiven = 255;
  Sheet sheet;
  LittleEndianReader in(bytes);
  // Negating the number of built-in styles modulo 256 gives the code of the first entry: 33 styles
  // begin at 223. The 8-bit code then wraps from 255 to 0, where the normal style follows, and is
  // a valid index into the sheet for any count.
  const auto first = static_cast<uint8_t>(-in.ReadU16());
  for (const auto member : {&Stored::name, &Stored::characters, &Stored::paragraph}) {
    // The stored size includes its own two bytes. The lower limit keeps the subtraction from
    // wrapping around for sizes 0 and 1.
    LittleEndianReader table(in.ReadBytes(std::max<size_t>(in.ReadU16(), 2) - 2));
    for (uint8_t code = first; !table.GetRemainingBytes().empty(); ++code)
      if (const uint8_t length = table.ReadU8(); length != kNotGiven)
        sheet[code].*member = table.ReadBytes(length);
  }
  uint8_t code = first;
  // Each entry here has two bytes, the next style and the base style. Only the base matters for
  // resolving formats.
  for (LittleEndianReader table(in.ReadBytes(2 * in.ReadU16())); !table.GetRemainingBytes().empty(); ++code)
    sheet[code].base = table.Skip(1).ReadU8();
  return sheet;
}

// Applies the formats in which a built-in style differs from the normal style by default.
void ApplyDefaults(uint32_t code, Chp* chp) {
  const uint32_t heading = HeadingOf(code);
  const auto setSize = [&](int32_t halfPoints) { chp->Set(Chp::kSize, &Chp::hps, halfPoints); };
  // Sizes are in half-points, so headings 1 to 4 get 12 points and the others 10.
  if (heading) setSize(heading <= 4 ? 24 : 20);
  if (heading == 1 || heading == 2) chp->Set(Chp::kFont, &Chp::ftc, 2);
  if (heading == 1 || heading == 4 || heading == 6) chp->Set(Chp::kUnderline, &Chp::kul, 1);
  // Italic and bold are inverted rather than set, so that the heading stands out from the normal
  // style. If that is already bold, heading 1 isn't.
  if (heading >= 7) chp->Switch(Chp::kItalic, !chp->Is(Chp::kItalic));
  if (heading && heading <= 5 && heading != 4) chp->Switch(Chp::kBold, !chp->Is(Chp::kBold));
  if (code == kCommentText || code == kFootnoteText) setSize(20);
  if (code == kCommentReference || code == kFootnoteReference) setSize(16);
  if (code == kFootnoteReference) chp->Set(Chp::kPosition, &Chp::hpsPos, 6);
}

void ApplyDefaults(uint32_t code, Pap* pap) {
  constexpr int32_t kHalfInch = 720, kQuarterInch = 360;
  constexpr uint8_t kCentered = 1, kRightAligned = 2, kDotted = 8;
  const auto setTabs = [&](Tab first, Tab second) {
    pap->tabs = {first, second};
    pap->mask |= Pap::kTabs;
  };
  const uint32_t heading = HeadingOf(code);
  if (code >= kContents8 && code <= kContents1) {
    // Each level is indented by another half inch: "toc 1" (232) gets 0 and "toc 3" (230) gets
    // 1440 twips.
    pap->dxaLeft = static_cast<int32_t>(kContents1 - code) * kHalfInch;
    pap->dxaRight = kHalfInch;
    setTabs({8280, kDotted}, {8640, kRightAligned});
  }
  if (code >= kIndex7 && code <= kIndex1) pap->dxaLeft = static_cast<int32_t>(kIndex1 - code) * kQuarterInch;
  if (code == kHeader || code == kFooter) setTabs({4320, kCentered}, {8640, kCentered});
  if (heading == 1 || heading == 2) pap->dyaBefore = heading == 1 ? 240 : 120;
  if (heading >= 3 || code == kNormalIndent)
    pap->dxaLeft = heading == 3 || heading == 4 ? kQuarterInch : kHalfInch;
}

// Builds complete styles from the stored differences. Resolve handles a base before the styles
// that depend on it, whatever the order of their codes, and isReached ensures that each style is
// built once.
class Resolver {
 public:
  using Apply = std::function<void(std::string_view, Pap*)>;
  Resolver(std::string_view bytes, uint16_t tabWidth, Apply apply)
      : sheet_(ReadSheet(bytes)), apply_(std::move(apply)) {
    // kNoStyle is the root of the base chains. It contributes only the default tabs, and marking
    // it as reached ends the recursion there and keeps it from being built like a stored style.
    styles_[kNoStyle].pap = MakeRootStyle(0, tabWidth).pap;
    styles_[kNoStyle].pap.mask &= Pap::kDefaultTabs;
    sheet_[kNoStyle].isReached = true;
  }

  std::vector<Style> ResolveAll() && {
    for (uint32_t code = 0; code < kCodeCount; ++code) Resolve(code);
    return std::move(styles_);
  }

 private:
  // Returns the style with all formats from its base styles. If the base styles form a loop, the style that
  // closes the loop is based on an empty one.
  const Style& Resolve(uint32_t code) {
    constexpr size_t kCodeAndHeightSize = 7;
    Style& style = styles_[code];
    Stored& stored = sheet_[code];
    // The mark is set before the recursion. If 5 is based on 7 and 7 on 5, resolving 5 starts 7,
    // which gets the still empty style 5 as its base.
    if (std::exchange(stored.isReached, true)) return style;
    const Style& base = Resolve(stored.base);
    // The starting point for a format that isn't stored. A user's style copies its base. The
    // normal style and "Normal indent" start empty, and other built-in styles start from the
    // normal style, to which their defaults are relative.
    const Style& plain = !IsBuiltIn(code)                           ? base
                         : code == kNormal || code == kNormalIndent ? empty_
                                                                    : Resolve(kNormal);

    // Character and paragraph formats are chosen separately. A heading can have stored characters
    // on top of its base and still get default paragraph spacing on top of the normal style. For a
    // user's style, ApplyDefaults changes nothing.
    style.chp = stored.characters ? base.chp : plain.chp;
    if (stored.characters)
      ApplyWord2Chpx(*stored.characters, &style.chp);
    else
      ApplyDefaults(code, &style.chp);
    style.pap = stored.paragraph ? base.pap : plain.pap;
    if (stored.paragraph)
      apply_(SliceAvailable(*stored.paragraph, kCodeAndHeightSize), &style.pap);
    else
      ApplyDefaults(code, &style.pap);

    style.kind = Style::kParagraph;
    style.heading = HeadingOf(code);
    style.isDefault = code == kNormal;
    // A style without a stored name is still resolved, since others may be based on it.
    if (stored.name) style.name = GetName(code, *stored.name);
    return style;
  }

  Sheet sheet_;
  const Apply apply_;
  const Style empty_;
  // Has its full size from the start, so the references that Resolve holds during its recursion
  // stay valid.
  std::vector<Style> styles_{kCodeCount};
};

}  // namespace

// The record of differences contains: flags to invert (2 bytes), flags for the values that are set (2), font
// (2), size (2), spacing, color and underline (2), position (2), language (2), offset of a picture (3).
void ApplyWord2Chpx(std::string_view formatDifferences, Chp* chp) {
  constexpr std::pair<uint16_t, Chp::Bit> kSwitches[] = {{0x1, Chp::kBold},    {0x2, Chp::kItalic},
                                                         {0x8, Chp::kOutline}, {0x40, Chp::kCaps},
                                                         {0x80, Chp::kHidden}, {0x400, Chp::kStrike}};
  enum : uint16_t { kDeleted = 0x4, kInserted = 0x100, kSpecial = 0x200 };
  enum : uint16_t { kHasColor = 1, kHasFont = 2, kHasSize = 4, kHasUnderline = 8, kHasPosition = 0x10 };
  constexpr size_t kRecordSize = 18;
  // Omitted bytes become 0, which means no inversion and no value given. Longer records are cut.
  std::string record(formatDifferences);
  record.resize(kRecordSize);
  LittleEndianReader in(record);

  // The reads must stay in this order, which is that of the fields in the record.
  const uint16_t inverted = in.ReadU16(), given = in.ReadU16(), font = in.ReadU16(), size = in.ReadU16(),
                 lines = in.ReadU16();
  for (const auto& [flag, bit] : kSwitches)
    if (inverted & flag) chp->Switch(bit, !chp->Is(bit));
  chp->run.isDeleted ^= (inverted & kDeleted) != 0;
  chp->run.isInserted ^= (inverted & kInserted) != 0;
  chp->run.isSpecial ^= (inverted & kSpecial) != 0;
  // The color is in bits 8 to 12 of this field and the underline in bits 13 to 15: 0x4600 means
  // color 6 and underline 2.
  if (given & kHasColor) chp->Set(Chp::kColor, &Chp::color, ConvertColor(lines >> 8 & 31));
  if (given & kHasFont) chp->Set(Chp::kFont, &Chp::ftc, font);
  if (given & kHasSize) chp->Set(Chp::kSize, &Chp::hps, size);
  if (given & kHasUnderline) chp->Set(Chp::kUnderline, &Chp::kul, lines >> 13);
  // The byte is read even if its flag isn't set, so that the reader advances to the next field. It
  // is signed: 0xFA is -6.
  if (const auto position = static_cast<int8_t>(in.ReadU8()); given & kHasPosition)
    chp->Set(Chp::kPosition, &Chp::hpsPos, position);
  // The offset takes bytes 14 to 16. The mask removes the padding byte read with them, and an
  // offset of 0 keeps the earlier location.
  if (const uint32_t location = in.Skip(3).ReadU32() & 0xFFFFFF) chp->run.location = location;
}

void ParsedDocument27::ReadWord2Styles(uint16_t tabWidth) {
  const auto apply = [&](std::string_view modifiers, Pap* pap) { Apply(modifiers, {.pap = pap}); };
  styles = Resolver(Table(kStyleSheet), tabWidth, apply).ResolveAll();
}

}  // namespace word::early
