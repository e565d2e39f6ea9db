/*
 * Turns character, paragraph, table, cell and placement formats into the text of markup codes such
 * as <TA:...> and <CE...>. The methods that write a whole format create a Members object, which
 * holds the delimiters, the mask of attributes to consider and the text so far, and let its Add
 * methods decide what is written. Borders, indents and measures go through shared methods, because
 * several formats contain them. The unit and the switch for version 3.1 select the spelling: the
 * old form uses lists with fixed positions where the new one names its parameters.
 */
#include "filters/flat_file/writing/markup_tag_formatter.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <tuple>
#include <utility>

#include "common/message.h"
#include "filters/kit/character_and_paragraph_formats.h"
#include "platform/code_page.h"

namespace flat {
namespace {

// Lengths are in twips, 1440 to the inch. The default font size is therefore 12 points, the
// default window size 2 inches and the older page width 8 inches.
constexpr int32_t kInch = 1440, kDefaultFontSize = 240, kDefaultWindowSize = 2880, kOlderPageWidth = 11520;
constexpr uint8_t kDoubleLine = 2, kLastLatinCharSet = 1;

// Gives six significant digits without trailing zeros, and with a point whatever the locale is:
// 2000 twips in inches become 1.38889.
std::string FormatNumber(double value) {
  char digits[32];
  return {digits, std::to_chars(digits, std::end(digits), value, std::chars_format::general, 6).ptr};
}
// The division must be done in double; with integers, 720 twips would give 0 instead of 0.5.
std::string FormatInches(int32_t twips) {
  return FormatNumber(twips / double{kInch});
}
// The lowest byte comes first, so 0x0000FF gives 255,0,0. Bits above the lower 24 are ignored,
// which lets callers pass a color that still has its flag bits.
std::string FormatRgb(uint32_t color) {
  return common::FormatPrintf("%u,%u,%u", {color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF});
}
// A lookup that finds no word yields an empty word, and the parameter is then left out together
// with its comma.
std::string FormatWordAfterComma(CodeWord word) {
  return word ? ',' + GetLetters(word) : "";
}
// The length is bounded because a name may fill the whole array without a terminating null.
std::string_view GetFontName(const tagTAVCHARA& format) {
  return {format.fontName, strnlen(format.fontName, sizeof format.fontName)};
}
// A border that has a color but neither width nor space counts as invisible.
bool IsVisible(const std::optional<tagTAVBORDER>& border) {
  return border && (border->width || border->space);
}

// Positions are in inches whatever the unit of the formatter is. Without tabs the result is empty,
// so that the caller writes the bare code word.
std::string FormatTabs(const tagTAVPARA& format) {
  std::string text;
  for (const tagTAVTAB& tab : std::span(format.tabs, std::min<size_t>(format.tabCount, TAVPARA_MAX_TABS))) {
    text += text.empty() ? ':' : ',';
    text += tab.position == kCenterTab  ? "Center"
            : tab.position == kRightTab ? "Right"
                                        : FormatInches(std::max(tab.position, 0));
    // One byte holds both values: the low four bits are the kind, the high four the leader. The
    // leader is looked up without shifting, so its table has to contain values such as 0x10.
    const CodeWord kind = FindWord(kTabKinds, tab.kind & 0x0F),
                   leader = FindWord(kTabLeaders, tab.kind & 0xF0);
    text += FormatWordAfterComma(kind ? kind : "NM"_w) + FormatWordAfterComma(leader ? leader : "NO"_w);
  }
  return text;
}

// Builds the single list for version 3.1: four widths, one color, four spaces and the shade. Each
// position must be filled, so a missing side counts as 0. If only the first side exists, with a
// width of 20 twips, no space and the color 255, and there is no shade, the result is
// :0.0138889,0,0,0,255,0,0,0,0,0,0,DC.
std::string FormatOldBorders(const Borders& borders) {
  const auto sides = std::span(borders.sides).first(4);
  const auto color = [](uint32_t value) { return value & TAVCOLOR_SPECIAL ? "0,0,0,DC" : FormatRgb(value); };
  std::string widths, spaces;
  for (const std::optional<tagTAVBORDER>& side : sides) {
    widths += (widths.empty() ? ':' : ',') + FormatInches(side ? std::clamp(side->width, 0, kInch) : 0);
    spaces += ',' + FormatInches(side ? std::clamp(side->space, 0, kInch) : 0);
  }
  // The list has room for one color, so the first side that exists supplies it for all four.
  const auto first = std::ranges::find_if(sides, [](const auto& side) { return side.has_value(); });
  const bool isShaded = borders.shade && borders.shade->pattern == 1;
  return widths + ',' + color(first == sides.end() ? TAVCOLOR_SPECIAL : (*first)->color) + spaces + ',' +
         (isShaded ? color(borders.shade->color) : "DC");
}

}  // namespace

// Collects the codes of one format. The checked Add methods share one rule: an attribute is
// written if its bit is in the mask and its value either isn't the default or defaults are wanted.
// Add itself checks nothing and is for callers that have already decided.
class MarkupTagFormatter::Members {
 public:
  Members(const MarkupTagFormatter& spelling, const Delimiters& delimiters, uint32_t mask)
      : delimiters(delimiters), spelling_(spelling), mask_(mask) {}

  // Reports whether an attribute must be written.
  bool MustWrite(uint32_t bit, bool isDefault) const {
    return mask_ & bit && (delimiters.includesDefaults || !isDefault);
  }
  void Add(CodeWord word, std::string_view value = {}) {
    text.append(delimiters.before).append(GetLetters(word)).append(value).append(delimiters.after);
  }
  // Off is the default, so a minus sign appears only if the delimiters include defaults.
  void AddSwitch(uint32_t bit, CodeWord word, uint8_t value) {
    if (MustWrite(bit, !value)) Add(word, value ? "+" : "-");
  }
  void AddMeasure(uint32_t bit, CodeWord word, int32_t twips) {
    if (MustWrite(bit, twips <= 0)) Add(word, ':' + spelling_.FormatMeasure(std::max(twips, 0)));
  }
  // Adds a size. If it is 0, only the word is written, without a value.
  void AddSize(uint32_t bit, CodeWord word, int32_t twips) {
    if (MustWrite(bit, twips <= 0)) Add(word, twips > 0 ? ':' + spelling_.FormatMeasure(twips) : "");
  }
  // A special color is the default one, which is why it is normally left out.
  void AddColor(uint32_t bit, CodeWord word, uint32_t color) {
    if (MustWrite(bit, color & TAVCOLOR_SPECIAL)) Add(word, spelling_.FormatColor(color));
  }
  // A value that has no word in the table is dropped, even if defaults are included.
  template <size_t kCount>
  void AddChoice(uint32_t bit, CodeWord word, const WordValue (&table)[kCount], uint32_t value) {
    if (MustWrite(bit, value == 0) && FindWord(table, value))
      Add(word, ':' + GetLetters(FindWord(table, value)));
  }

  const Delimiters delimiters;
  std::string text;

 private:
  // This is a reference, so the formatter must outlive the object; the methods below keep it as a
  // local variable.
  const MarkupTagFormatter& spelling_;
  const uint32_t mask_;
};

std::string MarkupTagFormatter::Quote(std::string_view text) {
  std::string quoted = "\"";
  // A quotation mark is doubled and a control character becomes a space, so a line break can't
  // split the string. The cast keeps bytes from 0x80 on intact where char is signed; they would
  // otherwise compare as less than a space.
  for (const char c : text) quoted.append(c == '"' ? 2 : 1, static_cast<uint8_t>(c) < ' ' ? ' ' : c);
  return quoted + '"';
}

// A name stays bare only if it consists of letters and can't be taken for a code word. Heading is
// written as it is, while AB, Heading 1 and an empty name are put in quotation marks.
std::string FormatName(std::string_view name) {
  const bool isWord = name.size() == 2 && IsCapital(name[0]) && IsCapital(name[1]);
  return name.empty() || isWord || !std::ranges::all_of(name, IsLetter) ? MarkupTagFormatter::Quote(name)
                                                                        : std::string(name);
}

// The short form is used if the identifier equals one that is made from its serial alone. A serial
// of 31 then gives ID:1F.
std::string MarkupTagFormatter::FormatId(const tagTAVID& id) {
  if (id == tagTAVID{id.serial}) return common::FormatPrintf("ID:%X", {id.serial});
  return common::FormatPrintf("ID:%X.%X.%X.%X", {id.replicaHigh, id.replicaLow, id.second, id.serial});
}

// Version 3.1 gets no mode parameter, and neither does a mode other than these three.
std::string MarkupTagFormatter::FormatMode(uintptr_t mode) const {
  return isVersion31_             ? ""
         : mode == FLTDEF_REPLACE ? ",RP+"
         : mode == FLTDEF_KEEP    ? ",RP-"
         : mode == FLTDEF_APPEND  ? ",RP++"
                                  : "";
}

// Zero needs no unit, and inches are the unit without a letter. For 720 twips the results are
// 720t, 36p, 1.27c and 0.5.
std::string MarkupTagFormatter::FormatMeasure(int32_t twips) const {
  if (twips == 0) return "0";
  switch (unit_) {
    case kTwips:
      return std::to_string(twips) + 't';
    case kPoints:
      return FormatNumber(twips * 0.05) + 'p';
    case kCentimeters:
      return FormatNumber(twips * 0.0017638888884479167) + 'c';
    default:
      return FormatInches(twips);
  }
}

// A size of 0 stands for the default; of other sizes the low 16 bits are used. Two zeros give ,2,2
// in inches.
std::string MarkupTagFormatter::FormatWindowSize(uint32_t width, uint32_t height) const {
  const auto size = [&](uint32_t twips) {
    return ',' + FormatMeasure(twips ? static_cast<uint16_t>(twips) : kDefaultWindowSize);
  };
  return size(width) + size(height);
}

// In version 3.1 the marker DC follows the three color numbers, whereas the newer form has the
// marker alone.
std::string MarkupTagFormatter::FormatColor(uint32_t color) const {
  return !(color & TAVCOLOR_SPECIAL) ? ':' + FormatRgb(color)
         : isVersion31_              ? ':' + FormatRgb(color) + ",DC"
                                     : ":DC";
}

// Returns the parameters for the font in a format. If there is no word for the character set, its number is
// written.
std::string MarkupTagFormatter::Font(const tagTAVCHARA& format) const {
  const CodeWord charSet = FindWord(kCharSets, format.charSet);
  const bool hasNumber = !charSet && format.charSet > kLastLatinCharSet && !isVersion31_;
  return ':' + FormatName(GetFontName(format)) +
         FormatWordAfterComma(FindWord(kFamilies, format.fontFamily)) +
         (hasNumber ? ',' + std::to_string(format.charSet) : FormatWordAfterComma(charSet));
}

// An attribute in removedMask is written as its bare word, without a value. This is independent of
// the format's own mask, so the two checks follow each other for each attribute.
std::string MarkupTagFormatter::FormatCharacterFormat(const tagTAVCHARA& format, const Delimiters& delimiters,
                                                      uint32_t removedMask) const {
  Members members(*this, delimiters, format.mask);
  for (const auto& [word, bit, member] : kAttributes) {
    // AddSwitch would write a plus sign for any value except 0, and the double line would become a
    // single one.
    if (bit == TAVCHAR_UNDERLINE && format.mask & bit && format.underline == kDoubleLine) {
      members.Add(word, ":2+");
    } else {
      members.AddSwitch(bit, word, format.*member);
    }
    if (removedMask & bit) members.Add(word);
  }

  // The family doesn't matter here: the name, compared without regard to case, and a character set
  // of 0 or 1 make the font the default.
  const bool isDefaultFont =
      platform::EqualNoCase(GetFontName(format), "Times New Roman") && format.charSet <= kLastLatinCharSet;
  if (members.MustWrite(TAVCHAR_FONT, isDefaultFont)) members.Add("FT"_w, Font(format));
  if (removedMask & TAVCHAR_FONT) members.Add("FT"_w);
  const int32_t size = std::max(format.fontSize, 0);
  // Sizes are in twips, 20 to the point. Version 3.1 gets whole points through integer division:
  // 210 twips give 10 there and 10.5 otherwise.
  if (members.MustWrite(TAVCHAR_SIZE, size == kDefaultFontSize))
    members.Add("PT"_w, ':' + FormatNumber(isVersion31_ ? size / 20 : size * 0.05));
  if (removedMask & TAVCHAR_SIZE) members.Add("PT"_w);
  members.AddColor(TAVCHAR_TEXTCOLOR, "FC"_w, format.textColor);
  if (removedMask & TAVCHAR_TEXTCOLOR) members.Add("FC"_w);
  members.AddColor(TAVCHAR_BACKCOLOR, "BC"_w, format.backColor);
  if (removedMask & TAVCHAR_BACKCOLOR) members.Add("BC"_w);

  // The sign selects the word and the value is written without it, so -60 gives SP with 3p.
  // Offsets are in points even if the unit is inches or centimeters. The limit of -INT32_MAX is
  // needed because the absolute value of the smallest integer would overflow.
  if (members.MustWrite(TAVCHAR_OFFSET, format.offset == 0)) {
    const MarkupTagFormatter inPoints(unit_ == kTwips ? kTwips : kPoints, isVersion31_);
    members.Add(format.offset > 0 ? "SB"_w : "SP"_w,
                ':' + inPoints.FormatMeasure(std::abs(std::max(format.offset, -INT32_MAX))));
  }
  // This is a complete tag, so it is appended directly instead of through Add, which would put the
  // delimiters around it.
  if (removedMask & TAVCHAR_OFFSET) members.text += "</SS>";
  return members.text;
}

// Builds both spellings in one pass. With a left indent of 720 and a first indent of -360 twips,
// the new form in inches is :LF:0.5,FI:-0.25 and the old one :0.5,0,-0.25. The old form has three
// fixed positions and permits a negative value only in the last.
std::string MarkupTagFormatter::FormatIndents(const tagTAVPARA& format, bool includesDefaults) const {
  const std::tuple<uint32_t, const char*, int32_t> kIndents[] = {
      {TAVPARA_LEFTINDENT, "LF:", format.leftIndent},
      {TAVPARA_RIGHTINDENT, "RT:", format.rightIndent},
      {TAVPARA_FIRSTINDENT, "FI:", format.firstIndent}};
  std::string text, oldForm;
  for (const auto& [bit, word, twips] : kIndents) {
    if (format.mask & bit && (twips || includesDefaults))
      text += (text.empty() ? ":" : ",") + (word + FormatMeasure(twips));
    oldForm += (oldForm.empty() ? ':' : ',') +
               FormatInches(format.mask & bit && (twips > 0 || bit == TAVPARA_FIRSTINDENT) ? twips : 0);
  }
  // The new form also serves as the test of whether there is anything to write, since the old one
  // is never empty.
  return isVersion31_ && !text.empty() ? oldForm : text;
}

std::string MarkupTagFormatter::FormatBorders(const Borders& borders, bool includesDefaults) const {
  // The check starts with the first side. If that is missing, it ends there, before the comparison
  // can dereference it for another side.
  const bool areEqual =
      std::all_of(borders.sides, borders.sides + 4, [&](const std::optional<tagTAVBORDER>& side) {
        return side && std::memcmp(&*side, &*borders.sides[0], sizeof *side) == 0;
      });
  std::string text;
  for (uint32_t side = 0; side < Borders::kSideCount; ++side) {
    const std::optional<tagTAVBORDER>& border = borders.sides[side];
    const bool coversAllSides = areEqual && side <= Borders::kBottom;
    // If the four outer sides are equal, the first one is written for all of them as AL, and the
    // other three are skipped. In points, a width of 20 and a space of 100 twips give :AL:1p,5p.
    // Sides after the bottom one are still written separately.
    if (!border || (coversAllSides && side > 0) || !(includesDefaults || IsVisible(border))) continue;
    text +=
        (text.empty() ? ':' : ',') + GetLetters(coversAllSides ? "AL"_w : FindWord(Borders::kWords, side));
    text += ':' + FormatMeasure(std::max(border->width, 0)) + ',' + FormatMeasure(std::max(border->space, 0));
    if (includesDefaults || !(border->color & TAVCOLOR_SPECIAL)) text += ",FC" + FormatColor(border->color);
  }
  return text;
}

// Borders don't depend on the mask in Members; what counts is which sides and shade are present.
// Callers can therefore pass a mask of 0 and still get them.
void MarkupTagFormatter::AddBorders(Members& members, const Borders& borders) const {
  const bool writesDefaults = members.delimiters.includesDefaults,
             isShaded = borders.shade && borders.shade->pattern == 1;
  if (isVersion31_) {
    const auto isWritten = [&](const auto& side) {
      return writesDefaults ? side.has_value() : IsVisible(side);
    };
    // The old list contains the shade as well, so a shade without borders is enough to require the
    // code.
    if (isShaded || std::any_of(borders.sides, borders.sides + 4, isWritten))
      members.Add("BR"_w, FormatOldBorders(borders));
    return;
  }
  if (const std::string lines = FormatBorders(borders, writesDefaults); !lines.empty())
    members.Add("BR"_w, lines);
  if (isShaded) members.Add("SD"_w, FormatColor(borders.shade->color));
  // Pattern 0 means no shade. It is worth writing only where defaults are, for example to state it
  // explicitly.
  if (borders.shade && borders.shade->pattern == 0 && writesDefaults) members.Add("SD"_w, ":NO");
}

std::string MarkupTagFormatter::FormatParagraphFormat(const tagTAVPARA& original,
                                                      const Delimiters& delimiters) const {
  // The check below changes the format in place, so it works on a copy.
  tagTAVPARA format = original;
  flt::FltCheckParaAttr(&format, true);  // corrects invalid values in the same way as an infobase
  Members members(*this, delimiters, format.mask);
  members.AddChoice(TAVPARA_ALIGNMENT, "JU"_w, kAlignments, format.alignment);
  members.AddSize(TAVPARA_LINEHEIGHT, "LH"_w, format.lineHeight);
  // A spacing of 0 is treated as 1, the default.
  const int32_t spacing = format.lineSpacing ? format.lineSpacing : 1;
  // The low byte holds whole lines and the next byte 256ths of a line: 0x8001 gives 1 + 128 / 256
  // = 1.5.
  if (members.MustWrite(TAVPARA_LINESPACING, spacing == 1))
    members.Add("LS"_w, ':' + FormatNumber((spacing & 0xFF) + (spacing >> 8 & 0xFF) / 256.0));
  members.AddSize(TAVPARA_WIDTH, "LW"_w, format.width);
  members.AddMeasure(TAVPARA_SPACEBEFORE, "BP"_w, format.spaceBefore);
  members.AddMeasure(TAVPARA_SPACEAFTER, "AP"_w, format.spaceAfter);
  // FormatIndents applies the mask and the rule for defaults itself, so its result needs no
  // further check.
  if (const std::string indents = FormatIndents(format, delimiters.includesDefaults); !indents.empty())
    members.Add("IN"_w, indents);
  // An empty list of tabs is written as the bare word, but left out for version 3.1.
  if (members.MustWrite(TAVPARA_TABS, format.tabCount == 0) && (format.tabCount || !isVersion31_))
    members.Add("TS"_w, FormatTabs(format));
  AddBorders(members, GetBorders(format));
  members.AddSwitch(TAVPARA_FLAG1, "KT"_w, format.flag1);
  members.AddSwitch(TAVPARA_FLAG2, "KN"_w, format.flag2);
  return members.text;
}

// The format may be null, which has the same effect as an empty mask. Version 3.1 needs a width
// for each column, so columnCount columns of one inch are assumed until the format supplies its
// own: three columns begin with 3,1,1,1 in inches.
std::string MarkupTagFormatter::Table(const tagTAVTABLE* original, uint32_t columnCount) const {
  const tagTAVTABLE format = original ? *original : tagTAVTABLE{};
  Members members(*this, List(), format.mask);
  std::vector<int32_t> widths(isVersion31_ ? columnCount : 0, kInch);
  if (format.mask & TAVTABLE_COLUMNS)
    widths.assign(format.columnWidths,
                  format.columnWidths + std::min<size_t>(format.columnCount, TAVTABLE_MAX_COLUMNS));
  if (isVersion31_ || format.mask & TAVTABLE_COLUMNS) members.text = std::to_string(widths.size());
  // A negative width is a share of the page in hundredths of a percent. -2500 is written as 25%,
  // or for version 3.1 as 11520 * 2500 / 10000 = 2880 twips. The 64-bit type prevents an overflow
  // in the negation and the product.
  for (const int64_t width : widths) {
    members.text +=
        ',' + (width >= 0     ? FormatMeasure(static_cast<int32_t>(width))
               : isVersion31_ ? FormatMeasure(static_cast<int32_t>(kOlderPageWidth * -width / 10000))
                              : FormatNumber(static_cast<double>(-width) * 0.01) + '%');
  }
  if (!isVersion31_) {
    members.AddChoice(TAVTABLE_ALIGNMENT, "JU"_w, kTableAlignments, format.alignment);
    members.AddMeasure(TAVTABLE_GAP, "HG"_w, format.gap);
    members.AddMeasure(TAVTABLE_PADDING, "VG"_w, format.padding);
    members.AddMeasure(TAVTABLE_SPACEBEFORE, "BP"_w, format.spaceBefore);
    members.AddMeasure(TAVTABLE_SPACEAFTER, "AP"_w, format.spaceAfter);
    // The indents are copied to a paragraph format so that FormatIndents can write them. Those
    // that aren't set stay out of its mask, and a set indent of 0 is written too.
    flt::CFltPara indents;
    if (format.mask & TAVTABLE_LEFTINDENT) indents.setLeftIndent(format.leftIndent);
    if (format.mask & TAVTABLE_RIGHTINDENT) indents.setRightIndent(format.rightIndent);
    if (indents.mask) members.Add("IN"_w, FormatIndents(indents, true));
  }
  AddBorders(members, GetBorders(format));
  return "<TA:" + members.text + '>';
}

std::string MarkupTagFormatter::Cell(const tagTAVCELL* original, flt::CellAttributes attributes) const {
  const tagTAVCELL format = original ? *original : tagTAVCELL{};
  // For version 3.1 the empty mask suppresses height, alignment and switches. Header flags, spans
  // and borders don't use the mask and are written in both forms.
  Members members(*this, List(), isVersion31_ ? 0 : format.mask);
  if (attributes.flags & FLTCELL_HEADER_COLUMN) members.text += ",HE";
  if (attributes.flags & FLTCELL_HEADER_ROW) members.text += ",HR";
  if (attributes.extraColumns) members.Add("MR"_w, ':' + std::to_string(attributes.extraColumns));
  if (attributes.extraRows) members.Add("MD"_w, ':' + std::to_string(attributes.extraRows));
  members.AddSize(TAVCELL_HEIGHT, "HI"_w, format.height);
  members.AddChoice(TAVCELL_ALIGNMENT, "VA"_w, kCellAlignments, format.alignment);
  AddBorders(members, GetBorders(format));
  members.AddSwitch(TAVCELL_FLAG1, "KT"_w, format.flag1);
  members.AddSwitch(TAVCELL_FLAG2, "KN"_w, format.flag2);
  // The codes are collected with a comma before each, and the first comma is turned into the colon
  // after the tag's name: ,HE,HR becomes <CE:HE,HR>. Without codes the tag is just <CE>.
  if (!members.text.empty()) members.text[0] = ':';
  return "<CE" + members.text + '>';
}

std::string MarkupTagFormatter::FormatPlacement(const tagTAVXPICTURE* placement) const {
  if (!placement) return "";
  Members members(*this, {",", "", false}, 0);
  // One nonzero dimension is enough to write both, as the values are identified by their position.
  if (placement->width || placement->height)
    members.text = ',' + FormatMeasure(std::max(placement->width, 0)) + ',' +
                   FormatMeasure(std::max(placement->height, 0));
  Borders borders = GetBorders(*placement), shading;
  // The shade is moved out of the borders so that it can be written with delimiters of its own. In
  // version 3.1 it must stay, because it is part of the border list; the second AddBorders then
  // adds nothing.
  if (!isVersion31_) shading.shade = std::exchange(borders.shade, std::nullopt);
  AddBorders(members, borders);
  Members shadingCodes(*this, List(false), 0);
  AddBorders(shadingCodes, shading);
  return members.text + shadingCodes.text;
}

uint32_t FindChangedAttributes(const tagTAVCHARA& before, const tagTAVCHARA& after) {
  // An attribute that is set in just one of the formats has changed, whatever its value. This
  // includes removed ones, which can be recognized by a bit that is in the result but not in
  // after.mask.
  uint32_t changes = before.mask ^ after.mask;
  // Values matter only for attributes that are set afterwards; a leftover value of an unset
  // attribute must not count as a change.
  const auto compare = [&](uint32_t bit, bool isEqual) { changes |= isEqual ? 0 : bit & after.mask; };
  for (const auto& [word, bit, member] : kAttributes) compare(bit, before.*member == after.*member);
  compare(TAVCHAR_FONT, platform::EqualNoCase(GetFontName(before), GetFontName(after)) &&
                            before.fontFamily == after.fontFamily && before.charSet == after.charSet);
  compare(TAVCHAR_SIZE, before.fontSize == after.fontSize);
  compare(TAVCHAR_TEXTCOLOR, before.textColor == after.textColor);
  compare(TAVCHAR_BACKCOLOR, before.backColor == after.backColor);
  compare(TAVCHAR_OFFSET, before.offset == after.offset);
  return changes;
}

}  // namespace flat
