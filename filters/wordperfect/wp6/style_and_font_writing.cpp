// The part of `DocumentEncoder6` that writes styles, fonts and paragraph formats.
#include "filters/wordperfect/wp6/document_encoder.h"

namespace wp::v6 {
namespace {

constexpr size_t kMaxShortName = 12, kMaxName = 54;
constexpr uint32_t kNumberedLevels = 5;
// Indexed by `Style::Kind`.
constexpr const char* kShortNames[] = {"QX Level", "PStyle", "CStyle", "CStyle", "Field", "Pen"};

// Returns data that refers to one of the document's styles, not to one of WordPerfect's built-in styles.
ByteWriter OwnStyle(uint16_t packet) {
  constexpr uint8_t kNoSystemStyle = 0xFF;
  return ByteWriter().U16(packet).U8(kNoSystemStyle);
}

void WriteParagraphCode(ByteWriter& out, uint8_t subfunction, std::string_view data) {
  WriteWPCode(out, kParagraphGroup, subfunction, ByteWriter().U8(0).U16(data.size()).Append(data));
}

// Writes the space after a paragraph. It is stored as a number of lines, which includes the last line of the
// paragraph.
void ParaAfterSpc(ByteWriter& out, int32_t space, int32_t height) {
  // Both values must be positive, because `height` is a divisor and `DefineSpecialStyles` passes 0
  // for both. Without space, the code still stores one line, the paragraph's own.
  const bool hasSpace = space > 0 && height > 0;
  // The remainder is stored in 255ths of a line. A space of 360 with a height of 240 gives 120 *
  // 255 / 240 = 127 and 360 / 240 + 1 = 2 lines. The 64-bit type keeps the multiplication from
  // overflowing.
  WriteParagraphCode(out, kSpaceAfter,
                     ByteWriter()
                         .U8(0)
                         .U8(hasSpace ? int64_t{space % height} * 255 / height : 0)
                         .Length(hasSpace ? int64_t{space} / height + 1 : 1));
}

ByteWriter TabSet(const tagTAVPARA& format) {
  constexpr uint8_t kAbsolute = 0, kDefaultStops = 40;
  const std::vector<TabStop> stops = GetTabStops(format);
  ByteWriter data;
  data.U8(kAbsolute).U16(0);
  // Without stops, two entries describe 41 default ones: the first at `kDefaultTabSpacing`, then
  // 40 more, each that far beyond the one before. `ReadTabs` expands a repeating entry in the same
  // way.
  if (stops.empty())
    return data.U8(2).U8(0).U16(kDefaultTabSpacing).U8(kTabRepeats | kDefaultStops).U16(kDefaultTabSpacing);
  data.U8(stops.size());
  for (const TabStop& stop : stops)
    data.U8(stop.kind | (stop.hasLeader ? kTabHasLeader : 0)).U16(stop.position);
  return data;
}

ByteWriter DesiredFont(const tagTAVCHARA& format) {
  struct Description {
    uint16_t family;
    uint8_t flags, kind;
  };
  constexpr Description kByFamily[] = {{0x0100, 0, 0},    {0x0900, 8, 1},   {0x4100, 4, 8},
                                       {0x0900, 0x20, 0}, {0x7100, 12, 12}, {0x9100, 0, 14}};
  constexpr uint16_t kSymbolFamily = 0x9900;
  constexpr uint8_t kSymbols = 2;
  const Description& font = kByFamily[format.fontFamily < std::size(kByFamily) ? format.fontFamily : 0];
  const bool isSymbol = format.charSet == kSymbolSet;
  // The six zero bytes count in the stored size. `ConvertWPWordToChar` stops at the first zero
  // word, so they don't get into the name.
  const ByteWriter name = EncodeAsWords(GetFontFace(format)).Zeros(6);
  ByteWriter packet;
  // The padding puts each field at its fixed offset. A symbol font replaces only the family; the
  // flags and the kind still come from the table.
  packet.ZerosUpTo(10).U16(isSymbol ? kSymbolFamily : font.family).ZerosUpTo(13).U8(isSymbol ? kSymbols : 0);
  return packet.ZerosUpTo(17)
      .U8(font.flags)
      .U8(font.kind)
      .ZerosUpTo(kFontNameSizeAt)
      .U16(name.Size())
      .Append(name);
}

}  // namespace

// Builds the three blocks of codes of a style and stores them with `AddStyle`. This must happen
// before the style is used, because the codes that begin and end it refer to `style.number`, which
// is set here.
void DocumentEncoder6::DefineStyle(Style& style) {
  // Paragraph and character styles have a common counter, which begins with 1. Levels are counted from 0.
  const uint32_t before = styleCounts_[style.kind == Style::kCharacter ? Style::kParagraph : style.kind]++;
  const uint32_t ordinal = style.kind == Style::kLevel ? before : before + 1;

  ByteWriter blocks[3];
  auto& [opening, closing, restated] = blocks;
  WriteStyleStart(opening, style);
  WriteStyleEnd(closing, style);
  if (style.IsParagraphStyle()) {
    const flt::CFltPara paragraph = MakeFullParagraphFormat(&style.paragraph);
    // Alignment, line spacing and space after are written even if they equal the defaults, the
    // other formats only if they differ.
    const uint32_t which = FindDifferences(MakeFullParagraphFormat(), paragraph) | TAVPARA_ALIGNMENT |
                           TAVPARA_LINESPACING | TAVPARA_SPACEAFTER;
    // The third block repeats the paragraph formats of the first. The font size serves as the line
    // height for the space after.
    for (ByteWriter* block : {&opening, &restated})
      WriteParagraphFormat(*block, paragraph, which, MakeFullCharacterFormat(&style.characters).fontSize);
  }
  // Level 0 gets no number. Levels 1 to 5 are stored from 0, so level 3 writes 2. The closing
  // block must switch off what the opening block switches on.
  if (style.kind == Style::kLevel && ordinal >= 1 && ordinal <= kNumberedLevels) {
    const ByteWriter level = ByteWriter().U8(1).U16(3).U8(ordinal - 1).U16(0);
    WriteWPCode(opening, kCharacterGroup, kLevelNumberOn, level);
    WriteWPCode(closing, kCharacterGroup, kLevelNumberOff, level);
  }
  // A name of at most 12 bytes is its own short name. A longer one is replaced with its kind and
  // ordinal, such as "PStyle 3".
  const std::string shortName = style.name.size() <= kMaxShortName
                                    ? style.name
                                    : kShortNames[style.kind] + (" " + std::to_string(ordinal));
  style.number =
      AddStyle(style.IsParagraphStyle() ? kParagraphStyle : kCharacterStyle, shortName, style.name, blocks);
}

uint16_t DocumentEncoder6::AddStyle(StyleType type, std::string_view shortName, std::string_view name,
                                    const ByteWriter (&blocks)[3]) {
  constexpr uint8_t kStyleFlags = 0x0B, kInDocument = 0x20;
  constexpr size_t kHeadSize = 32, kBlockWords = 4;
  // The number is reserved first because the packet contains it.
  const uint16_t number = ReservePacket(kStylePacket, kStyleFlags);
  const ByteWriter first = EncodeAsWords(shortName), second = EncodeAsWords(name.substr(0, kMaxName));
  ByteWriter packet;
  // The head has 32 bytes: 10 here, 16 for the sizes and 6 before the names. `kHeadSize` must
  // match, because the positions of the blocks and of the second name are computed from it.
  packet.U16(1).U16(0).U16(kBlockWords).U32(kHeadSize + first.Size() + second.Size());
  packet.U32(blocks[0].Size()).U32(0).U32(blocks[1].Size()).U32(blocks[2].Size());
  packet.U8(type).U8(kInDocument).U16(number).U16(kHeadSize + first.Size()).Append(first).Append(second);
  // Only the position of the first block is stored, so the blocks must follow each other without
  // gaps, in the order of their sizes above.
  for (const ByteWriter& block : blocks) packet.Append(block);
  packets_.WritePacket(number, packet);
  return number;
}

void DocumentEncoder6::DefineSpecialStyles() {
  ByteWriter blocks[3];
  // All three blocks are still empty here. The same array is used for the next style, so the space
  // must not be written into it before this call.
  AddStyle(kCharacterStyle, "Para Break", "Para Break", blocks);
  ParaAfterSpc(blocks[1], 0, 0);
  lineBreakStyle_ = {.kind = Style::kCharacter,
                     .number = AddStyle(kCharacterStyle, "Line Break", "Line Break", blocks)};
}

void DocumentEncoder6::BeginBody(ByteWriter& out) {
  WriteStyleCodes(out, kGlobalStyle, kPaired, 0, OwnStyle(0));
}

// A paragraph can have only one style. The style of its level takes precedence.
void DocumentEncoder6::BeginParagraphStyles(ByteWriter& out, const Style* level,
                                            const Style* paragraphStyle) {
  const Style* const style = level ? level : paragraphStyle;
  if (!style) return;
  WriteStyleCodes(out, kParagraphStyleOn, kEncased, packets_.AddReference(style->number),
                  OwnStyle(style->number));
  WriteStyleCodes(out, kParagraphStyleSecondPart, kEncased, packets_.AddReference(style->number),
                  ByteWriter().U16(style->number));
}

// The line end is between the two codes that end the style.
void DocumentEncoder6::EndParagraphStyles(ByteWriter& out, const Style* level, const Style* paragraphStyle,
                                          std::optional<Break> end) {
  // The choice must be the same as in `BeginParagraphStyles`, so both need the same arguments.
  const Style* const style = level ? level : paragraphStyle;
  if (style)
    WriteWPCode(out, kStyleGroup, kParagraphStyleOff,
                MakePacketList(kPaired, {packets_.AddReference(style->number)}).U16(2).U16(style->number));
  // `DocumentParser` depends on this order: the code before the line end keeps the next paragraph
  // from getting the style again, and the code after it restores the earlier formats. Without a
  // style, only the line end is written.
  if (end) EndLine(out, *end);
  if (style) WriteWPCode(out, kStyleGroup, kParagraphStyleEnded, ByteWriter().U8(kPaired).U16(0));
}

void DocumentEncoder6::BeginStyle(ByteWriter& out, const Style& style) {
  WriteStyleCodes(out, kCharacterStyleOn, kEncased, packets_.AddReference(style.number),
                  OwnStyle(style.number));
}

void DocumentEncoder6::EndStyle(ByteWriter& out, const Style& style) {
  WriteStyleCodes(out, kCharacterStyleOff, kEncased, packets_.AddReference(style.number),
                  OwnStyle(style.number));
}

// Some programs also read a size from the code for the face. So the size must be written again after each
// face.
void DocumentEncoder6::Font(ByteWriter& out, const tagTAVCHARA& format, uint32_t mask) {
  constexpr uint16_t kFontDataSize = 8;
  if (mask & TAVCHAR_HIDDEN)
    WriteWPCode(out, kCharacterGroup, format.hidden ? kHiddenOn : kHiddenOff,
                ByteWriter().U8(kEncased).U16(0));
  if (mask & TAVCHAR_TEXTCOLOR)
    WriteWPCode(out, kCharacterGroup, kColor,
                ByteWriter().U8(0).U16(3).Color(ToPlainColor(format.textColor)));
  if (mask & TAVCHAR_FONT) {
    // If the face is empty, the whole default format is used, so that the family and character set
    // belong to the same font as the name.
    const flt::CFltChar font =
        GetFontFace(format).empty() ? MakeFullCharacterFormat() : flt::CFltChar(format);
    const uint16_t packet = GetPID(kFontPacket, 0, GetFontFace(font), [&] { return DesiredFont(font); });
    WriteWPCode(out, kCharacterGroup, kFace,
                MakePacketList(0, {packet}).U16(kFontDataSize).Zeros(kFontDataSize));
  }
  // The size is written even if the mask contains only the face, so `format.fontSize` must be
  // valid then too.
  if (mask & (TAVCHAR_FONT | TAVCHAR_SIZE))
    WriteWPCode(out, kCharacterGroup, kSize,
                MakePacketList(0, {0}).U16(kFontDataSize).Length(ToFontSize(format.fontSize)).Zeros(6));
}

void DocumentEncoder6::WriteParagraphFormat(ByteWriter& out, const tagTAVPARA& to, uint32_t which,
                                            int32_t fontSize) {
  const auto indent = [&](uint32_t bit, uint8_t subfunction, int32_t twips) {
    if (which & bit) WriteParagraphCode(out, subfunction, ByteWriter().SignedLength(ToUnits(twips)));
  };
  if (which & TAVPARA_ALIGNMENT)
    WriteParagraphCode(out, kJustification, ByteWriter().U8(GetJustification(to)));
  // The high byte is the fraction in 256ths of a line, the low byte the number of whole lines. One
  // and a half lines are 0x8001, stored as the bytes 00 80 01 00.
  if (which & TAVPARA_LINESPACING)
    WriteParagraphCode(out, kLineSpacing,
                       ByteWriter().U8(0).U8(GetLineSpacing(to) >> 8).U16(GetLineSpacing(to) & 0xFF));
  if (which & TAVPARA_SPACEAFTER) ParaAfterSpc(out, to.spaceAfter, fontSize);
  if (which & TAVPARA_TABS) WriteParagraphCode(out, kTabSet, TabSet(to));
  if (which & kBordersAndShade) Border(out, to);
  indent(TAVPARA_LEFTINDENT, kLeftIndent, to.leftIndent);
  indent(TAVPARA_RIGHTINDENT, kRightIndent, to.rightIndent);
  indent(TAVPARA_FIRSTINDENT, kFirstIndent, to.firstIndent);
}

}  // namespace wp::v6
