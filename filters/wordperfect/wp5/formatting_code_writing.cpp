// The part of `DocumentEncoder5` that writes the codes of a text.
#include <utility>

#include "filters/wordperfect/wp5/document_encoder.h"

namespace wp::v5 {
namespace {

// The description of a font. A font code contains the font's number in the font table of the document and
// this description, which WordPerfect uses to find the printer's most similar font. The font table contains
// the same description.
struct FontDescriptor {
  // `Description` writes the members from height to flags in this order. In the font table the
  // width is at offset 25, so measures[4] and traits[0] land at 35 and 37, where `FindFont` reads
  // the type flags. For kFixedFont, 1024 and 17 give 0x110400, which `FamilyOf` classifies as
  // kModern. Changed numbers can therefore change the family found on import.
  uint16_t height, width, measures[5];
  uint8_t traits[4];
  uint16_t hash;
  uint32_t flags;
  uint16_t matched;
  uint8_t typeface;
};
constexpr FontDescriptor kSymbolFont{
    600, 116, {6900, 4700, 2330, 0, 4101}, {32, 80, 91, 0}, 4002, 289477298, 26002, 80},
    kSwissFont{600, 88, {6284, 4336, 1913, 0, 0}, {0, 80, 0, 0}, 0, 268636497, 0, 80},
    kScriptFont{600, 61, {5433, 3748, 2493, 0, 64}, {0, 80, 0, 0}, 0, 268636497, 0, 88},
    kFixedFont{475, 120, {7700, 5900, 2700, 0, 1024}, {17, 64, 201, 0}, 53127, 16777472, 0, 64},
    kDefaultFont{600, 80, {6906, 4700, 2330, 0, 4096}, {32, 80, 0, 0}, 0, 268636497, 0, 80};

// The symbol set is tested before the family, so it gets kSymbolFont even if the family is
// kModern.
const FontDescriptor& Describe(const tagTAVCHARA& format) {
  return format.charSet == kSymbolSet   ? kSymbolFont
         : format.fontFamily == kSwiss  ? kSwissFont
         : format.fontFamily == kScript ? kScriptFont
         : format.fontFamily == kModern ? kFixedFont
                                        : kDefaultFont;
}

ByteWriter Description(const FontDescriptor& font, int32_t width) {
  ByteWriter data;
  data.U16(font.height).U16(width);
  for (const uint16_t measure : font.measures) data.U16(measure);
  for (const uint8_t trait : font.traits) data.U8(trait);
  return data.U16(font.hash).U32(font.flags);
}

// Returns the font size in fiftieths of a point.
int32_t StoredSize(const tagTAVCHARA& format) {
  // A fontSize of 240 gives 600, which is 12 points. The product has 64 bits, so it can't
  // overflow, and the limits let callers store the result in 16 bits.
  return std::clamp<int64_t>(int64_t{format.fontSize} * 50 / 20, 0, INT16_MAX);
}

// A paragraph without stops of its own gets evenly spaced default ones. The resize then brings the
// list to exactly kTabStops entries, by padding with kNoTab or by dropping the last stops.
ByteWriter TabSet(const tagTAVPARA& format) {
  std::vector<TabStop> stops = GetTabStops(format);
  if (stops.empty())
    for (int32_t i = 1; i <= int32_t{kTabStops}; ++i) stops.push_back({kPageMargin + i * kDefaultTabSpacing});
  stops.resize(kTabStops, {kNoTab});
  ByteWriter data;
  data.ZerosUpTo(kTabPositionsAt);
  for (const TabStop& stop : stops) data.U16(stop.position);
  const auto kindOf = [&](size_t i) { return stops[i].kind | (stops[i].hasLeader ? kTabHasLeader : 0); };
  // Two stops share a byte, with the first in the high four bits, so a kind must fit in four bits
  // together with its leader flag.
  for (size_t i = 0; i < kTabStops; i += 2) data.U8(kindOf(i) << 4 | kindOf(i + 1));
  return data.ZerosUpTo(kTabOffsetAt).U16(kAbsoluteTabs);
}

// Returns the lines around the cells of a row, as a 16-bit value for each column. A line between two cells
// belongs to the right or lower one.
ByteWriter RowLines(const std::vector<Grid::GridCell>& row, size_t columns, bool isLast) {
  constexpr uint16_t kTop = 0x001, kLeft = 0x008, kBottom = 0x100, kRight = 0x800;
  constexpr uint8_t kIsList = 0x80;
  ByteWriter data;
  data.Zeros(4).U8(3).U16(0).U8(kIsList + 2 * columns);
  for (const Grid::GridCell& place : row) {
    const auto& [left, top, right, bottom] = place.lines;
    const bool isAtRight = place.column + size_t{place.columns} == columns;
    const uint16_t lines = (top > 0 ? kTop : 0) | (isLast && bottom > 0 ? kBottom : 0);
    data.U16(lines | (left > 0 ? kLeft : 0) | (isAtRight && right > 0 ? kRight : 0));
    // A cell that spans three columns yields three values. The second and third carry no left
    // line, which keeps the inside of the cell free of lines.
    for (int further = 1; further < place.columns; ++further) data.U16(lines);
  }
  return data.U16(0);
}

}  // namespace

void DocumentEncoder5::Group(ByteWriter& out, Code code, uint8_t subfunction, std::string_view data) const {
  // The length counts the data plus the tail, which repeats the length, the subfunction and the
  // code in mirrored order. It is checked against the 16-bit limit before anything is written.
  const size_t length = data.size() + kGroupTailSize;
  FailIfTooLarge(length, UINT16_MAX);
  out.U8(code).U8(subfunction).U16(length).Append(data).U16(length).U8(subfunction).U8(code);
}

void DocumentEncoder5::WriteTab(ByteWriter& out, const tagTAVTAB& stop) {
  constexpr uint8_t kLeftTab = 0x02, kCentered = 0xE0, kFlushRight = 0x60;
  // This must come before isAligned_ is set again, or the end code of the earlier alignment would
  // be lost. Positions from kTabInMiddle upward are markers, not distances, so they are written
  // with a length of 0.
  EndAlignment(out);
  isAligned_ = stop.position >= kTabInMiddle;
  const int32_t place = isAligned_ ? 0 : stop.position;
  out.U8(kTab)
      .U8(!isAligned_                        ? kLeftTab
          : stop.position == kTabAtRightEdge ? kFlushRight
                                             : kCentered)
      .U16(0)
      .Length(place ? ToUnits(place) + kPageMargin : 0)
      .U16(0)
      .U8(kTab);
}

void DocumentEncoder5::EndAlignment(ByteWriter& out) {
  // The flag is cleared as it is read, so a second call without a new aligned tab in between
  // writes nothing.
  if (std::exchange(isAligned_, false)) out.U8(kEndOfAlignment);
}

void DocumentEncoder5::WriteHangingIndent(ByteWriter& out, int32_t place) {
  const int32_t units = ToUnits(place);
  out.U8(kIndent)
      .U8(0)
      .Length(units)
      .Length(units + kPageMargin)
      .Length(units + kPageMargin)
      .U16(0)
      .U8(kIndent);
}

void DocumentEncoder5::EndLine(ByteWriter& out, Break kind) {
  out.U8(kind == Break::kPage ? kHardPage : kHardReturn);
}

void DocumentEncoder5::Font(ByteWriter& out, const tagTAVCHARA& format, uint32_t mask) {
  if (mask & (TAVCHAR_FONT | TAVCHAR_SIZE)) {
    const FontDescriptor& font = Describe(format);
    Group(out, kFontGroup, kFontChange,
          ByteWriter()
              .U8(0)
              .Append(Description(font, font.width))
              .U8(FindOrAddFont(format))
              .U16(font.matched)
              .U16(StoredSize(format))
              .U8(font.typeface));
  }
  if (mask & TAVCHAR_TEXTCOLOR)
    Group(out, kFontGroup, kColor, ByteWriter().Zeros(3).Color(ToPlainColor(format.textColor)));
}

// Returns the number of the font in the font table, after adding the font if necessary. Returns 255 if the
// font has no name or the table is full. For fonts with a fixed pitch, the table contains a width that
// depends on the size, because readers calculate the size from this width.
uint8_t DocumentEncoder5::FindOrAddFont(const tagTAVCHARA& format) {
  constexpr uint8_t kNone = 255;
  constexpr size_t kWidthsInSize = 5;
  constexpr uint8_t kBoldOrItalic = 0x88;
  const std::string face(GetFontFace(format));
  const FontDescriptor& font = Describe(format);
  const int32_t size = StoredSize(format);
  // The key goes in with 255 before the checks, so a later request for the same font returns the
  // number settled the first time. Fixed pitch is part of the key because it changes the width in
  // the entry.
  const auto [entry, isNew] = fontNumbers_.try_emplace({face, size, &font == &kFixedFont}, kNone);
  if (!isNew || face.empty() || fontNumbers_.size() > kMaxFonts) return entry->second;
  // Two sizes of one face need two table entries but share one name, so each face is stored once
  // and its offset is kept.
  const auto [name, isNewName] = fontNameOffsets_.try_emplace(face, fontNames_.Size());
  if (isNewName) fontNames_.Append(face).U8(0);
  ByteWriter data;
  data.ZerosUpTo(kFontNameAt).U16(name->second).ZerosUpTo(kFontDescriptionAt);
  // At 12 points the size is 600 and the stored width 120, from which `FindFont` gets 120 * 5 =
  // 600. The division drops a remainder, so 604 comes back as 600.
  data.Append(Description(font, &font == &kFixedFont ? size / kWidthsInSize : font.width));
  // `FindFont` reads this byte as the style. Clearing the two bits turns the 88 of kScriptFont
  // into 80, because 88 would be read as italic.
  fonts_.Append(data.U16(size).U8(font.typeface & ~kBoldOrItalic).ZerosUpTo(kFontEntrySize));
  return entry->second = static_cast<uint8_t>(fontNumbers_.size() - 1);
}

// The data of each code begins with the values that applied before the code. They are 0 here, because
// WordPerfect determines them itself.
void DocumentEncoder5::WriteParagraphFormat(ByteWriter& out, const tagTAVPARA& to, uint32_t which, int32_t) {
  // Indents are relative to the page margin, so a negative one gives a place to the left of it.
  // The sum has 64 bits, so adding the margin can't overflow.
  const auto margin = [](int32_t indent) { return int64_t{ToUnits(indent)} + kPageMargin; };
  if (which & TAVPARA_ALIGNMENT)
    Group(out, kPageGroup, kJustification, ByteWriter().U8(0).U8(GetJustification(to)));
  if (which & TAVPARA_LINEHEIGHT)
    Group(out, kPageGroup, kLineHeight, ByteWriter().U16(0).Length(ToUnits(to.lineHeight)));
  if (which & TAVPARA_LINESPACING)
    Group(out, kPageGroup, kLineSpacing, ByteWriter().U16(0).U16(SwapBytes(GetLineSpacing(to))));
  if (which & (TAVPARA_LEFTINDENT | TAVPARA_RIGHTINDENT))
    Group(out, kPageGroup, kMargins,
          ByteWriter().Zeros(4).Length(margin(to.leftIndent)).Length(margin(to.rightIndent)));
  if (which & TAVPARA_TABS) Group(out, kPageGroup, kTabSet, TabSet(to));
}

void DocumentEncoder5::BeginParagraphStyles(ByteWriter& out, const Style* level,
                                            const Style* paragraphStyle) {
  // The level is the outer style and begins first. `EndParagraphStyles` ends the two in the
  // opposite order, so that they stay nested. Either may be null.
  for (const Style* style : {level, paragraphStyle})
    if (style) BeginStyle(out, *style);
}

void DocumentEncoder5::EndParagraphStyles(ByteWriter& out, const Style* level, const Style* paragraphStyle,
                                          std::optional<Break> end) {
  EndAlignment(out);
  for (const Style* style : {paragraphStyle, level})
    if (style) EndStyle(out, *style);
  if (end) EndLine(out, *end);
}

void DocumentEncoder5::BeginStyle(ByteWriter& out, const Style& style) {
  WriteStyleCode(out, kStyleOn, 9, style);
}

void DocumentEncoder5::EndStyle(ByteWriter& out, const Style& style) {
  WriteStyleCode(out, kStyleOff, 15, style);
}

void DocumentEncoder5::WriteStyleCode(ByteWriter& out, uint8_t subfunction, size_t zeroCount,
                                      const Style& style) {
  // A style with the number 0 gets neither a begin code nor an end code, so the codes stay in
  // pairs.
  if (style.number == 0) return;
  Group(out, kStyleGroup, subfunction,
        ByteWriter()
            .Zeros(zeroCount)
            .U8(style.number)
            .Zeros(2)
            .Append(style.name.substr(0, kStyleNameSize))
            .U8(0));
  // A reader expects the style's formatting codes after the style code, and `ProcessStyleCode`
  // suppresses output until this end code arrives. No formatting codes are written here, so the
  // end code follows at once.
  Group(out, kStyleGroup, kEndOfStyleCodes, ByteWriter().U8(0));
}

void DocumentEncoder5::Destination(ByteWriter& out, std::string_view name) {
  Group(out, kGenerateGroup, kTarget, ByteWriter().Append(name).U8(0));
}

void DocumentEncoder5::BeginLink(ByteWriter& out, std::string_view destination) {
  Group(out, kGenerateGroup, kReference, ByteWriter().U8(1).Append(destination).U8(0).Append(kReferenceText));
}

void DocumentEncoder5::Generate(ByteWriter& out, uintptr_t kind) {
  if (kind == kPageNumber)
    Group(out, kDisplayGroup, kPageNumberDisplay, ByteWriter().U8(kPageNumberCode).U8(0));
  if (kind == kDate) Group(out, kDisplayGroup, kDateDisplay, "3 1, 4  8:90");
}

ByteWriter DocumentEncoder5::GetNoteNumber() const {
  return ByteWriter().U8(kNoteNumber);
}

bool DocumentEncoder5::Attach(ByteWriter& out, SideText kind, std::string_view text) {
  constexpr size_t kNoteHeadSize = 32;
  // This test comes before any output, so when it fails, neither `out` nor noteCount_ has changed.
  if (text.size() + kNoteHeadSize + kGroupTailSize > UINT16_MAX) return false;
  constexpr uint8_t kOnEveryPage = 1;
  if (kind == SideText::kFootnote) {
    Group(out, kNoteGroup, kFootnote,
          ByteWriter().U8(0).U16(++noteCount_).ZerosUpTo(kNoteHeadSize).Append(text));
  } else if (kind == SideText::kComment) {
    Group(out, kMiscellaneousGroup, kComment, ByteWriter().U8s({0, 0, 1}).Append(text));
  } else {
    // The occurrence must not be 0, because `ProcessHeader` ignores such a header or footer.
    Group(out, kHeaderGroup, kind == SideText::kHeader ? kHeaderA : kFooterA,
          ByteWriter().ZerosUpTo(kOccurrenceAt).U8(kOnEveryPage).ZerosUpTo(kHeaderTextAt).Append(text));
  }
  return true;
}

void DocumentEncoder5::WriteTable(ByteWriter& out, const Grid& grid) {
  const size_t columns = grid.widths.size();
  ByteWriter definition;
  const auto isHeader = [](const std::vector<Grid::GridCell>& row) {
    return row.front().cell && row.front().cell->spans.flags & FLTCELL_HEADER_ROW;
  };
  // Counts only the unbroken run of header rows at the top: for header, header, normal, header it
  // gives 2. The first cell of a row decides, so no row may be empty.
  const auto headerRows = std::ranges::find_if_not(grid.rows, isHeader) - grid.rows.begin();
  definition.Zeros(24).U16(0).U16(columns).Zeros(10).U8(std::min<ptrdiff_t>(headerRows, UINT8_MAX)).Zeros(9);
  for (const int32_t width : grid.widths) definition.Length(width);
  Group(out, kDefinitionGroup, kTableDefinition, definition.Zeros(3 * columns).U16(0));
  for (const std::vector<Grid::GridCell>& row : grid.rows) {
    Group(out, kTableGroup, kRow, RowLines(row, columns, &row == &grid.rows.back()));
    for (const Grid::GridCell& place : row) {
      const uint8_t covered = place.isCovered ? kCovered : 0;
      Group(
          out, kTableGroup, kCell,
          ByteWriter().U8(0).U8(place.column).U8(place.columns | covered).U8(place.rows | covered).Zeros(7));
      if (place.cell) out.Append(place.cell->content);
    }
  }
  Group(out, kTableGroup, kTableOff, ByteWriter().Zeros(13));
}

void DocumentEncoder5::PlacePicture(ByteWriter& out, const std::string& name, const tagTAVXPICTURE& frame) {
  constexpr size_t kOwnSizeAt = 34, kScaleAt = 40, kShownSizeAt = 103, kSize = 117;
  constexpr uint8_t kGraphic = 128, kPercent = 100;
  const auto found = graphics_.find(name);
  if (found == graphics_.end()) return;
  const Graphic& graphic = found->second;
  // A frame width or height of 0 is replaced by the graphic's own, each separately.
  const ByteWriter size = ByteWriter()
                              .Length(ToUnits(frame.width ? frame.width : graphic.width))
                              .Length(ToUnits(frame.height ? frame.height : graphic.height));
  // `ZerosUpTo` fills the gap before the next field, so the fields must be appended in the order
  // of their offsets.
  ByteWriter box;
  box.ZerosUpTo(kBoxWidthAt).Append(size);
  box.ZerosUpTo(kOwnSizeAt).Length(ToUnits(graphic.width)).Length(ToUnits(graphic.height));
  box.ZerosUpTo(kScaleAt).U16(kPercent).U16(kPercent).ZerosUpTo(kBoxContentAt).U8(kGraphic);
  box.ZerosUpTo(kShownSizeAt).Append(size).ZerosUpTo(kGraphicNumberAt).U16(graphic.number);
  Group(out, kBoxGroup, kFigureBox, box.ZerosUpTo(kSize));
}

}  // namespace wp::v5
