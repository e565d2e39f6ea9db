/*
 * Turns the parameters of formatting codes into changes to a `Formats` object, and that object
 * into paragraph, table and cell records. The public readers pull parameters from the
 * `TagParameterReader` in the order of the text, so the order of the calls is the syntax. Table
 * and cell codes without a case of their own go on to the paragraph reader, which stores their
 * values in `para` and `borders`. The getters later copy what applies into the requested record.
 * In the records, a bit in `mask` tells that a value was specified, which keeps an explicit 0
 * apart from no value.
 */
#include "filters/flat_file/reading/formatting_tag_reader.h"

#include <algorithm>
#include <cmath>

#include "filters/flat_file/flat.enu.h"

namespace flat {
namespace {

constexpr uint32_t kAutomaticTextColor = TAVCOLOR_SPECIAL, kAutomaticBackground = TAVCOLOR_SPECIAL | 0xFFFFFF;
constexpr uint8_t kAnsi = 1, kDoubleLine = 2;

// A sign sets the attribute on or off and marks it as specified. Without a sign, the mask bit is
// cleared, so the attribute counts as not specified rather than as off.
void ReadAttribute(const Attribute& attribute, TagParameterReader& in, tagTAVCHARA& format) {
  // The number comes before the sign. The test for underlining must stay first, because the calls
  // after it consume input.
  const bool isDouble =
      attribute.bit == TAVCHAR_UNDERLINE && in.AcceptBeforeNumber(kColon) && in.ReadByte() == kDoubleLine;
  const std::optional<uint8_t> state = in.ReadSign();
  format.*attribute.member = state == 1 && isDouble ? kDoubleLine : state.value_or(0);
  format.mask = state ? format.mask | attribute.bit : format.mask & ~attribute.bit;
}

// The family and the character set may follow the name in any order. If one is repeated, the last
// value wins, and a plain number counts as a character set.
void ReadFont(TagParameterReader& in, flt::CFltChar& format) {
  const std::string name = in.Accept(kColon) ? in.ReadOptionalName() : "";
  uint32_t family = 0, charSet = kAnsi;
  while (true) {
    if (const auto value = in.Accept(kComma, kFamilies)) {
      family = *value;
    } else if (const auto set = in.Accept(kComma, kCharSets)) {
      charSet = *set;
    } else if (in.AcceptBeforeNumber(kComma)) {
      charSet = in.ReadByte();
    } else {
      break;
    }
  }
  format.setFont(name, static_cast<uint8_t>(family), static_cast<uint8_t>(charSet));
  // Without a name, the code withdraws the font. This comes after `setFont` so that the bit ends
  // up cleared in any case.
  if (name.empty()) format.mask &= ~TAVCHAR_FONT;
}

// Returns nothing if the code has no color, even if a colon stands before the ">". Callers then
// clear the mask bit instead of setting a color.
std::optional<uint32_t> AcceptColor(TagParameterReader& in, uint32_t automatic) {
  if (!in.Accept(kColon) || in.IsNext('>')) return std::nullopt;
  return in.ReadColor(automatic);
}

// Skips a colon, unless a word follows it, and reports whether a number comes next. In some codes, the number
// after the colon may be missing.
bool HasNumber(TagParameterReader& in) {
  return !in.PeekWord(kColon) && in.Accept(kColon) && in.IsNumberNext();
}

int32_t ReadMeasureOrZero(TagParameterReader& in) {
  return HasNumber(in) ? in.ReadMeasure() : 0;
}

// Reads the indents of a paragraph or table. A paragraph's left and right indents can't be negative, but a
// table's can.
void ReadIndents(TagParameterReader& in, flt::CFltPara& para, bool isTable) {
  enum { kLeft, kRight, kFirst };
  constexpr WordValue kIndents[] = {{"LF"_w, kLeft}, {"RT"_w, kRight}, {"FI"_w, kFirst}};
  // Collects the indents of this code separately, so that the check at the end can tell whether
  // this code gave a first-line indent.
  flt::CFltPara indents;
  if (FindValue(kIndents, in.PeekWord(kSeparator))) {
    while (const auto which = in.Accept(kSeparator, kIndents)) {
      const int32_t twips = which == kFirst || isTable ? in.Expect(kColon).ReadSignedMeasure()
                                                       : in.Expect(kColon).ReadMeasure();
      if (which == kLeft)
        indents.setLeftIndent(twips);
      else if (which == kRight)
        indents.setRightIndent(twips);
      else
        indents.setFirstIndent(twips);
    }
  } else {
    // Without words, the order is fixed: left, right, first line.
    indents.setLeftIndent(in.Expect(kColon).ReadMeasure());
    indents.setRightIndent(in.Expect(kComma).ReadMeasure());
    indents.setFirstIndent(in.Expect(kComma).ReadSignedMeasure());
  }
  // Merge first, because the check adds the new first-line indent to the left indent now in
  // effect, which may come from an earlier code. For example, 360 and -720 give -360 and a
  // warning, but the values are kept.
  para.Merge(indents);
  // Check the indent of the first line only if the left indent is also specified here. Otherwise, a style may
  // determine the left indent.
  if (indents.mask & TAVPARA_FIRSTINDENT && para.mask & TAVPARA_LEFTINDENT &&
      para.leftIndent + indents.firstIndent < 0)
    in.Warn(msg::kFirstIndentRange);
}

int32_t ReadLineSpacing(TagParameterReader& in) {
  const double lines = in.Expect(kColon).ReadNumber();
  if (lines < 0 || lines >= 256) throw BadCode{msg::kOutOfRange};
  // Counts in 1/256 of a line. The limit matters just below 256: 255.999 lines would round to
  // 65536, which doesn't fit in two bytes.
  const auto parts = std::min(static_cast<int32_t>(std::lround(lines * 256)), 0xFFFF);
  // Swaps the two bytes, so that the low one holds whole lines and the high one the fraction. For
  // example, 1.5 lines are 384 or 0x0180, which becomes 0x8001.
  return parts >> 8 | (parts & 0xFF) << 8;
}

template <size_t kCount>
uint32_t ReadKeywordOrZero(TagParameterReader& in, const WordValue (&table)[kCount]) {
  // An unknown keyword causes only a warning and counts as 0, so the rest of the code is still
  // read.
  const std::optional<uint32_t> value = FindValue(table, in.Expect(kComma).ReadKeyword());
  if (!value) in.Warn(msg::kBadParameter);
  return value.value_or(0);
}

void ReadTabs(TagParameterReader& in, flt::CFltPara& para) {
  std::vector<tagTAVTAB> tabs;
  // A separator with a word after it belongs to the next code in a list, so it must not be
  // consumed here.
  for (size_t count = 0; !in.PeekWord(kSeparator) && in.Accept(kSeparator) && !in.IsNext('>'); ++count) {
    tagTAVTAB tab{in.ReadTabPosition()};
    tab.kind = static_cast<uint8_t>(ReadKeywordOrZero(in, kTabKinds));
    // The kind and the leader share one byte, so the values of the two tables must use different
    // bits.
    tab.kind |= static_cast<uint8_t>(ReadKeywordOrZero(in, kTabLeaders));
    // Warns once, at the first tab too many. Further tabs are still read, to get past them, but
    // dropped.
    if (count == TAVPARA_MAX_TABS) in.Warn(msg::kTooManyTabs);
    if (count < TAVPARA_MAX_TABS) tabs.push_back(tab);
  }
  // Sorting comes after the limit, so the tabs dropped are the last ones typed, not the rightmost
  // ones.
  std::ranges::stable_sort(tabs, {}, &tagTAVTAB::position);
  para.setTabs(tabs);
}

// Reads borders in the older form: the widths of the four sides, a color for all of them, their distances
// from the text, and the color of the shading.
void ReadOlderBorders(TagParameterReader& in, Borders& borders) {
  const auto inches = [&](Delimiter delimiter) {
    const double number = in.Expect(delimiter).ReadNumber();
    if (number < 0 || number > 1) throw BadCode{msg::kOutOfRange};
    // Converts inches to twips, so 0.05 becomes 72.
    return static_cast<int32_t>(std::lround(number * 1440));
  };
  // The sides are collected here and copied at the end, so an error in a later parameter leaves
  // `borders` unchanged.
  tagTAVBORDER sides[4] = {};
  for (tagTAVBORDER& side : sides) side.width = inches(&side == sides ? kColon : kComma);
  const uint32_t color = in.Expect(kComma).ReadColor(kAutomaticTextColor);
  // The new value is complete before it is assigned, so `side.width` is still the width read
  // above.
  for (tagTAVBORDER& side : sides) side = {inches(kComma), side.width, color};
  const uint32_t shade = in.Expect(kComma).ReadColor(kAutomaticBackground);
  std::ranges::copy(sides, borders.sides);
  // An automatic color carries the `TAVCOLOR_SPECIAL` bit and gives 0 as the first member, any
  // other color gives 1.
  borders.shade = {shade & TAVCOLOR_SPECIAL ? 0 : 1, shade};
}

void ReadBorders(TagParameterReader& in, Borders& borders) {
  const auto isSide = [](CodeWord word) { return word == "AL"_w || FindValue(Borders::kWords, word); };
  if (!isSide(in.PeekWord(kColon))) return ReadOlderBorders(in, borders);
  for (Delimiter before = kColon; isSide(in.PeekWord(before)); before = kComma) {
    // "AL" is the one accepted word that may have no entry in `kWords`. No side therefore means
    // all four, and a side named later replaces its part.
    const std::optional<uint32_t> side = FindValue(Borders::kWords, in.ReadWord(before));
    tagTAVBORDER border{.color = kAutomaticTextColor};
    border.width = in.Expect(kColon).ReadMeasure();
    border.space = in.Expect(kComma).ReadMeasure();
    if (in.Accept(kComma, "FC"_w)) border.color = in.Expect(kColon).ReadColor(kAutomaticTextColor);
    std::fill_n(borders.sides + side.value_or(0), side ? 1 : 4, border);
  }
}

}  // namespace

// `code` must have a case here or an entry in `kAttributes`, because the result of the search is
// used without a check.
void ReadCharacterCode(CodeWord code, TagParameterReader& parameters, Formats& formats) {
  flt::CFltChar& format = formats.character;
  switch (code) {
    case "FT"_w:
      return ReadFont(parameters, format);
    case "PT"_w:
      return HasNumber(parameters) ? format.setPoints(parameters.ReadPoints()) : format.unsetPoints();
    case "FC"_w:
      if (const auto color = AcceptColor(parameters, kAutomaticTextColor))
        return format.setFgColorRaw(*color);
      format.mask &= ~TAVCHAR_TEXTCOLOR;
      return;
    case "BC"_w:
      if (const auto color = AcceptColor(parameters, kAutomaticBackground))
        return format.setBgColorRaw(*color);
      format.mask &= ~TAVCHAR_BACKCOLOR;
      return;
    case "SP"_w:
      // A negative offset raises the text, as in `SendCharacterFormat`.
      return format.setOffset(-parameters.Expect(kColon).ReadMeasure());
    case "SB"_w:
      return format.setOffset(parameters.Expect(kColon).ReadMeasure());
    case "SS"_w:
      return format.unsetOffset();
    case "ID"_w:
      formats.id = parameters.ReadId();
      return;
    case "RP"_w:
      formats.mode = parameters.ReadReplaceMode();
      return;
    default:
      return ReadAttribute(*std::ranges::find(kAttributes, code, &Attribute::word), parameters, format);
  }
}

// Also serves table and cell codes. Any code that reaches the default case must be in
// `kNextKinds`.
void ReadParagraphCode(CodeWord code, TagParameterReader& parameters, Formats& formats) {
  flt::CFltPara& para = formats.para;
  switch (code) {
    case "JU"_w:
      return para.setAlign(parameters.Expect(kColon).ReadKeyword(kAlignments));
    case "IN"_w:
      return ReadIndents(parameters, para, false);
    case "BP"_w:
      return para.setSpaceBefore(parameters.Expect(kColon).ReadMeasure());
    case "AP"_w:
      return para.setSpaceAfter(parameters.Expect(kColon).ReadMeasure());
    case "LH"_w:
      return para.setLineHeight(ReadMeasureOrZero(parameters));
    case "LW"_w:
      return para.setLineWidth(ReadMeasureOrZero(parameters));
    case "LS"_w:
      return para.setLineSpacing(ReadLineSpacing(parameters));
    case "KN"_w:
      // Without a sign, the property is turned on, unlike a character attribute, which is then
      // withdrawn.
      return para.setKeepWithNext(parameters.ReadSign().value_or(1));
    case "KT"_w:
      return para.setKeepTogether(parameters.ReadSign().value_or(1));
    case "TS"_w:
      return ReadTabs(parameters, para);
    case "BR"_w:
      return ReadBorders(parameters, formats.borders);
    case "SD"_w:
      formats.borders.shade = parameters.Accept(kColon, "NO"_w)
                                  ? tagTAVSHADE{}
                                  : tagTAVSHADE{1, parameters.Expect(kColon).ReadColor(kAutomaticBackground)};
      return;
    default:
      formats.nextKind = *FindValue(kNextKinds, code);
      formats.nextName = parameters.Expect(kColon).ReadName();
  }
}

void ReadTableCode(CodeWord code, TagParameterReader& parameters, Formats& formats) {
  tagTAVTABLE& table = formats.table;
  // Table indents are kept in `para` too, until `GetTable` copies them.
  if (code == "IN"_w) return ReadIndents(parameters, formats.para, true);
  if (code != "HG"_w && code != "VG"_w) return ReadParagraphCode(code, parameters, formats);
  (code == "HG"_w ? table.gap : table.padding) = parameters.Expect(kColon).ReadMeasure();
  table.mask |= code == "HG"_w ? TAVTABLE_GAP : TAVTABLE_PADDING;
}

void ReadCellCode(CodeWord code, TagParameterReader& parameters, Formats& formats) {
  switch (code) {
    case "HI"_w:
      formats.cell.height = ReadMeasureOrZero(parameters);
      // The bit is set even if there is no number, so the height is then specified as 0.
      formats.cell.mask |= TAVCELL_HEIGHT;
      break;
    case "VA"_w:
      if (const auto alignment = FindValue(kCellAlignments, parameters.Expect(kColon).ReadKeyword())) {
        formats.cell.alignment = *alignment;
        formats.cell.mask |= TAVCELL_ALIGNMENT;
      } else {
        // An earlier alignment stays in effect.
        parameters.Warn(msg::kBadParameter);
      }
      break;
    case "MD"_w:
      formats.cellAttributes.extraRows = parameters.Expect(kColon).ReadByte();
      break;
    case "MR"_w:
      formats.cellAttributes.extraColumns = parameters.Expect(kColon).ReadByte();
      break;
    case "HE"_w:
    case "HR"_w:
      formats.cellAttributes.flags |= code == "HE"_w ? FLTCELL_HEADER_COLUMN : FLTCELL_HEADER_ROW;
      break;
    // Has no effect, but needs its own case. Otherwise, it would end up in the default case of
    // `ReadParagraphCode`.
    case "HC"_w:
      break;
    default:
      ReadParagraphCode(code, parameters, formats);
  }
}

tagTAVPARA Formats::GetPara() const {
  tagTAVPARA format = para;
  SetBorders(format, borders);
  return format;
}

tagTAVTABLE Formats::GetTable() const {
  tagTAVTABLE format = table;
  // Copies a paragraph property to the table only if it was specified, and sets the table's own
  // bit for it.
  const auto setMember = [&](uint32_t paraBit, auto value, uint32_t bit, auto& member) {
    if (!(para.mask & paraBit)) return;
    member = value;
    format.mask |= bit;
  };
  // Paragraphs and tables number their alignments differently, so the value is translated through
  // its keyword. An alignment that tables don't have becomes 0.
  const uint32_t alignment = FindValue(kTableAlignments, FindWord(kAlignments, para.alignment)).value_or(0);
  setMember(TAVPARA_ALIGNMENT, alignment, TAVTABLE_ALIGNMENT, format.alignment);
  setMember(TAVPARA_SPACEBEFORE, para.spaceBefore, TAVTABLE_SPACEBEFORE, format.spaceBefore);
  setMember(TAVPARA_SPACEAFTER, para.spaceAfter, TAVTABLE_SPACEAFTER, format.spaceAfter);
  setMember(TAVPARA_LEFTINDENT, para.leftIndent, TAVTABLE_LEFTINDENT, format.leftIndent);
  setMember(TAVPARA_RIGHTINDENT, para.rightIndent, TAVTABLE_RIGHTINDENT, format.rightIndent);
  SetBorders(format, borders);
  return format;
}

tagTAVCELL Formats::GetCell() const {
  tagTAVCELL format = cell;
  format.flag1 = para.flag1;
  format.flag2 = para.flag2;
  // The values above are copied in any case, and these bits tell whether they count.
  if (para.mask & TAVPARA_FLAG1) format.mask |= TAVCELL_FLAG1;
  if (para.mask & TAVPARA_FLAG2) format.mask |= TAVCELL_FLAG2;
  SetBorders(format, borders);
  return format;
}

}  // namespace flat
