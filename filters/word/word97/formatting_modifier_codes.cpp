// Modifiers are stored changes to formats. Each consists of a 16-bit code and an operand. Bits 10 to 12 of
// the code specify what kind of format is changed, and bits 13 to 15 the size of the operand. If later
// versions of Word have introduced another code for a property, they usually write both codes, the older one
// first. Colors are taken from the newer code, because the older one has only sixteen.
#include <algorithm>
#include <utility>

#include "filters/word/word97/parsed_document.h"

namespace word::modern {
namespace {

// Lists of modifiers become changes to the formats of characters, paragraphs and rows.
// ForEachModifier cuts a list into codes and operands; the functions that apply a list pick the
// codes of their groups and pass them to ModifyCharacters, ModifyParagraph or ModifyRow. These
// return false for a code they don't support, which leads to LogUnknownModifier. Modifiers take
// effect in stored order, so a later one overrides an earlier one for the same property, and some
// calculate from values that earlier ones have set.
enum Group : uint32_t { kParagraphGroup = 1, kCharacterGroup = 2, kPictureGroup, kSectionGroup, kRowGroup };

// 0x4A43, for example, has 2 in bits 10 to 12, so it belongs to characters, and 2 in bits 13 to
// 15, which means an operand of 2 bytes. Border codes that run from a top to a last side must stay
// consecutive, because case ranges cover them and their distance from the first one serves as an
// index.
enum Code : uint16_t {
  sprmCFRMarkDel = 0x0800,
  sprmCFRMark = 0x0801,
  sprmCPicLocation = 0x6A03,
  sprmCFData = 0x0806,
  sprmCChs = 0xEA08,
  sprmCSymbol = 0x6A09,
  sprmCFOle2 = 0x080A,
  sprmCHighlight = 0x2A0C,
  sprmCObjLocation = 0x680E,
  sprmCIstd = 0x4A30,
  sprmCFBold = 0x0835,
  sprmCFItalic = 0x0836,
  sprmCFStrike = 0x0837,
  sprmCFOutline = 0x0838,
  sprmCFShadow = 0x0839,
  sprmCFCaps = 0x083B,
  sprmCFVanish = 0x083C,
  sprmCFImprint = 0x0854,
  sprmCFEmboss = 0x0858,
  sprmCKul = 0x2A3E,
  sprmCSizePos = 0xEA3F,
  sprmCIco = 0x2A42,
  sprmCHps = 0x4A43,
  sprmCHpsPos = 0x4845,
  sprmCIss = 0x2A48,
  sprmCHpsNew50 = 0xCA49,
  sprmCHpsInc1 = 0xCA4A,
  sprmCHpsMul = 0x4A4D,
  sprmCRgFtc0 = 0x4A4F,
  sprmCFDStrike = 0x2A53,
  sprmCFSpec = 0x0855,
  sprmCShd = 0x4866,
  sprmCCv = 0x6870,
  sprmCShdLater = 0xCA71,

  sprmPJc = 0x2403,
  sprmPFKeep = 0x2405,
  sprmPFKeepFollow = 0x2406,
  sprmPFPageBreakBefore = 0x2407,
  sprmPIlvl = 0x260A,
  sprmPIlfo = 0x460B,
  sprmPChgTabsPapx = 0xC60D,
  sprmPDxaRight = 0x840E,
  sprmPDxaLeft = 0x840F,
  sprmPNest = 0x4610,
  sprmPDxaLeft1 = 0x8411,
  sprmPDyaLine = 0x6412,
  sprmPDyaBefore = 0xA413,
  sprmPDyaAfter = 0xA414,
  sprmPChgTabs = 0xC615,
  sprmPFInTable = 0x2416,
  sprmPFTtp = 0x2417,
  sprmPDxaAbs = 0x8418,
  sprmPFInnerTableCell = 0x244B,
  sprmPFInnerTtp = 0x244C,
  sprmPBrcTop10 = 0x461C,
  sprmPBrcBetween10 = 0x4620,
  sprmPBrcTop = 0x6424,
  sprmPBrcBetween = 0x6428,
  sprmPDcs = 0x442C,
  sprmPShd = 0x442D,
  sprmPShdLater = 0xC64D,
  sprmPOutLvl = 0x2640,
  sprmPBrcTopLater = 0xC64E,
  sprmPBrcBetweenLater = 0xC652,
  sprmPAnld = 0xC63E,
  sprmPDxaRightLater = 0x845D,  // LibreOffice writes indents only with this code and the next two
  sprmPDxaLeftLater = 0x845E,
  sprmPDxaLeft1Later = 0x8460,
  sprmPFContextualSpacing = 0x246D,
  sprmPHugePapx = 0x6645,
  sprmPHugePapxLater = 0x6646,

  sprmSBkc = 0x3009,
  sprmSFTitlePage = 0x300A,

  sprmTJc = 0x5400,
  sprmTDxaLeft = 0x9601,
  sprmTDxaGapHalf = 0x9602,
  sprmTFCantSplit = 0x3403,
  sprmTTableHeader = 0x3404,
  sprmTTableBorders = 0xD605,
  sprmTDefTable10 = 0xD606,
  sprmTDyaRowHeight = 0x9407,
  sprmTDefTable = 0xD608,
  sprmTDefTableShd = 0xD609,
  sprmTDefTableShd3Later = 0xD60C,  // shadings from the 45th cell on
  sprmTDefTableShdLater = 0xD612,
  sprmTTableBordersLater = 0xD613,
  sprmTDefTableShd2Later = 0xD616,  // shadings from the 23rd cell on
  sprmTBrcTopCv = 0xD61A,
  sprmTBrcRightCv = 0xD61D,
  sprmTSetBrc = 0xD620,
  sprmTSetBrc10 = 0xD626,
  sprmTSetBrcLater = 0xD62F,
  sprmTCellPadding = 0xD634,
};

uint32_t GetGroup(uint16_t code) {
  return code >> 10 & 7;
}

// Reports whether an unsupported modifier can be ignored without a message. Ordinary documents contain many
// modifiers for which infobases have no corresponding format. The table contains the numbers (bits 0 to 8 of
// the code) that Word and LibreOffice use in each group.
bool IsHarmless(uint16_t code) {
  // Numbers outside these ranges lead to a message, for example 1 in the paragraph group or 6 in
  // the row group. Bit 9 isn't part of the number and is masked off below.
  constexpr struct {
    uint32_t group, first, last;
  } kNumbers[] = {{kParagraphGroup, 0x00, 0x00},
                  {kParagraphGroup, 0x02, 0x73},
                  {kCharacterGroup, 0x02, 0x1A},
                  {kCharacterGroup, 0x33, 0x9A},
                  {kRowGroup, 0x0A, 0x90}};
  return std::ranges::any_of(kNumbers, [&](const auto& numbers) {
    return GetGroup(code) == numbers.group && (code & 0x1FFu) >= numbers.first &&
           (code & 0x1FFu) <= numbers.last;
  });
}

// Returns the number of operand bytes that follow. For sizes of kind 6, which kSizes marks with 0,
// the length is stored before the operand and is consumed here, so that the reader then stands at
// the operand itself.
size_t TakeOperandSize(uint16_t code, LittleEndianReader& in) {
  constexpr uint8_t kSizes[8] = {1, 1, 2, 4, 2, 2, 0, 3}, kTooLongToSay = 255;
  if (const size_t fixed = kSizes[code >> 13]) return fixed;
  // These two codes have a length of 16 bits that is one more than the number of bytes after it:
  // 10 means 9 bytes. The maximum keeps a stored 0 from wrapping around to a huge size.
  if (code == sprmTDefTable || code == sprmTDefTable10) return std::max<size_t>(in.ReadU16(), 1) - 1;
  const size_t size = in.ReadU8();
  if (code != sprmPChgTabs || size != kTooLongToSay) return size;
  // A tab list too long for its length byte has to be measured by its contents. The copy of the
  // reader looks ahead without consuming anything, because the two counts belong to the operand.
  // They take 2 bytes, each deleted tab 4 and each added one 3: 60 deleted and 10 added tabs give
  // 2 + 240 + 30 = 272.
  LittleEndianReader tabs = in;
  const size_t deleted = tabs.ReadU8(), added = tabs.Skip(4 * deleted).ReadU8();
  return 2 + 4 * deleted + 3 * added;
}

// Calls `visit` for each modifier in the list. Stops at a modifier that is incomplete.
template <typename Visit>
void ForEachModifier(std::string_view list, Visit visit) {
  for (LittleEndianReader in(list); in.GetRemainingBytes().size() >= 2;) {
    const uint16_t code = in.ReadU16();
    // TakeOperandSize may move the reader past a length, and does so before ReadBytes begins. An
    // operand that is cut off isn't passed on, so visitors see complete ones only.
    const std::string_view operand = in.ReadBytes(TakeOperandSize(code, in));
    if (!in.HasReadPastEnd()) visit(code, operand);
  }
}

// Returns the total width of a border of this kind if a single line has the width `line`.
int32_t GetWidth(uint8_t kind, int32_t line) {
  // The index is the kind. The width is `lines` times the single line plus a fixed `more`: with a
  // line of 15 twips, kind 3 gives 45, kind 10 gives 75 and kind 11 gives 55. Kind 5 is always 20.
  // Kinds beyond the table count as a single line.
  constexpr struct {
    uint8_t lines, more;
  } kKinds[] = {{0, 0},  {1, 0},  {2, 0},  {3, 0},  {1, 0},  {0, 20}, {1, 0}, {1, 0}, {1, 0},
                {1, 0},  {5, 0},  {1, 40}, {1, 40}, {1, 80}, {2, 0},  {2, 0}, {3, 0}, {1, 60},
                {1, 60}, {2, 80}, {1, 0},  {1, 0},  {1, 0},  {1, 0},  {2, 0}, {2, 0}};
  return kind < std::size(kKinds) ? kKinds[kind].lines * line + kKinds[kind].more : line;
}

// Builds a border in twips from a width in eighths of a point and a space in points. Kind 0 means
// that there is no border, while 0xFF means that one was removed; the two remain distinct.
Border MakeBorder(uint32_t eighthsOfPoint, uint8_t kind, uint32_t color, uint32_t spaceInPoints,
                  bool hasShadow) {
  constexpr uint8_t kNil = 0xFF;
  if (kind == 0 || kind == kNil) return {kind ? Border::kRemoved : Border::kAbsent};
  // An eighth of a point is 2.5 twips, and the fraction is dropped: 6 becomes 15, but 1 becomes 2.
  // A border of kind 3 and width 6 is thus 45 twips wide, and the last value below is 90 if it has
  // a shadow, since the line is doubled first.
  const int32_t line = static_cast<int32_t>(eighthsOfPoint * 5 / 2);
  return {Border::kLine, color, static_cast<int16_t>(spaceInPoints * 20),
          static_cast<int16_t>(GetWidth(kind, line)),
          static_cast<int16_t>(GetWidth(kind, hasShadow ? 2 * line : line))};
}

// The early format packs a border into 16 bits and has no color, so the color is automatic. Each
// unit of `first` counts as 8 eighths of a point: 1 gives a line of 20 twips, or a total of 60 if
// `second` is set, because kind 3 is three lines wide.
Border ConvertBrc10(uint16_t word) {
  constexpr uint8_t kSingle = 1, kDouble = 3;
  const EarlyBorder old(word);
  return MakeBorder(8 * old.first, old.second ? kDouble : kSingle, TAVCOLOR_SPECIAL, old.space,
                    old.hasShadow);
}

// Reads red, green, blue and a fourth byte. If the fourth byte isn't 0, the color is automatic.
uint32_t TakeColor(LittleEndianReader& in) {
  const uint32_t color = in.ReadU32();
  // Red is the first byte and therefore ends up in the lowest bits: FF 00 00 00 becomes 0x0000FF.
  return color >> 24 ? TAVCOLOR_SPECIAL : color;
}

// Consumes 8 bytes, starting with the color, unlike ReadBorder. In the last 16 bits, the lower
// five are the space in points and the next one is the shadow: 0x24 means 4 points with a shadow.
Border TakeLaterBorder(LittleEndianReader& in) {
  const uint32_t color = TakeColor(in);
  const uint8_t width = in.ReadU8(), kind = in.ReadU8();
  const uint16_t spaceAndShadow = in.ReadU16();
  return MakeBorder(width, kind, color, spaceAndShadow & 31, spaceAndShadow & 32);
}

// Returns std::nullopt if the shading has no pattern and its background is transparent.
std::optional<uint32_t> TakeLaterShade(LittleEndianReader& in) {
  constexpr uint16_t kNil = 0xFFFF;
  // All 10 bytes are consumed whatever the result is, so that SetLaterShadings remains aligned
  // with the entries.
  const uint32_t fore = TakeColor(in), back = TakeColor(in);
  const uint16_t pattern = in.ReadU16();
  if (pattern == kNil || (pattern == 0 && back & TAVCOLOR_SPECIAL)) return std::nullopt;
  return MixColors(fore, back, pattern);
}

// Stores one shading of 10 bytes per cell, beginning with the cell `first`. The list only grows:
// 30 bytes with `first` 22 fill the cells 22 to 24 and make it at least 25 long. An incomplete
// entry at the end is ignored, and a transparent entry erases the shading that its cell had.
void SetLaterShadings(std::string_view operand, size_t first, Tap* row) {
  constexpr size_t kSize = 10;
  const size_t count = operand.size() / kSize;
  row->shadings.resize(std::max(row->shadings.size(), first + count));
  LittleEndianReader in(operand);
  for (size_t i = 0; i < count; ++i) row->shadings[first + i] = TakeLaterShade(in);
}

// Handles the character modifiers that describe what a run is rather than how it looks.
// ModifyCharacters calls it last, so its false makes the code count as unsupported.
bool ModifyRun(uint16_t code, std::string_view operand, Chp::Run* run) {
  constexpr uint16_t kMacintosh = 256;
  constexpr RunModifier kPlain[] = {{sprmCFRMarkDel, &Chp::Run::isDeleted},
                                    {sprmCFRMark, &Chp::Run::isInserted},
                                    {sprmCFData, &Chp::Run::isFieldData},
                                    {sprmCFSpec, &Chp::Run::isSpecial},
                                    {sprmCFOle2, &Chp::Run::isObject}};
  LittleEndianReader in(operand);
  switch (code) {
    case sprmCPicLocation:
      // A picture's location also marks the run as special; otherwise it is stored in the same
      // field as an object's location.
      run->isSpecial = true;
      [[fallthrough]];
    case sprmCObjLocation:
      run->location = in.ReadU32();
      break;
    case sprmCSymbol:
      run->isSpecial = true;
      run->symbolFont = in.ReadU16();
      run->symbol = in.ReadU16();
      break;
    case sprmCChs:
      // The 16 bits are read only if bit 0 of the first byte is set. The operand 01 00 01 yields
      // 256 and thus true; any other character set resets the flag.
      run->isMacintosh = in.ReadU8() & 1 && in.ReadU16() == kMacintosh;
      break;
    default:
      return ApplyPlainModifier(kPlain, code, operand, run);
  }
  return true;
}

}  // namespace

// Consumes 4 bytes. The color is an index here, which ConvertColor translates, and the last byte
// holds the space in its lower five bits and the shadow in the next one.
Border ParsedDocument97::ReadBorder(LittleEndianReader& in) const {
  const uint8_t width = in.ReadU8(), kind = in.ReadU8(), ico = in.ReadU8(), spaceAndShadow = in.ReadU8();
  return MakeBorder(width, kind, ConvertColor(ico), spaceAndShadow & 31, spaceAndShadow & 32);
}

void ParsedDocument97::LogUnknownModifier(uint16_t code) const {
  if (!IsHarmless(code)) out.LogOnce(out.GetMessageIds().unknownModifier, code);
}

// Codes of other groups are skipped without a message, so a list of mixed modifiers may be passed.
void ParsedDocument97::ApplyToCharacters(std::string_view modifiers, Chp* chp) const {
  ForEachModifier(modifiers, [&](uint16_t code, std::string_view operand) {
    if (GetGroup(code) == kCharacterGroup && !ModifyCharacters(code, operand, chp)) LogUnknownModifier(code);
  });
}

// The section's entry has the position of its modifiers in the main stream after 2 bytes; there, a
// length of 16 bits precedes the list. Only the first byte of an operand counts. If the property
// occurs more than once, the last value is returned, and `defaultValue` if it doesn't occur.
uint8_t ParsedDocument97::GetSectionProperty(size_t sectionIndex, uint16_t property,
                                             uint8_t defaultValue) const {
  LittleEndianReader in(
      SliceAvailable(main_, LittleEndianReader(sections.GetEntry(sectionIndex)).Skip(2).ReadU32()));
  uint8_t value = defaultValue;
  ForEachModifier(in.ReadBytes(in.ReadU16()), [&](uint16_t code, std::string_view operand) {
    if (code == property) value = LittleEndianReader(operand).ReadU8();
  });
  return value;
}

bool ParsedDocument97::StartsPage(size_t sectionIndex) const {
  // The default makes a section start a page if it says nothing about its type.
  return GetSectionProperty(sectionIndex, sprmSBkc, kFirstSectionTypeOnNewPage) >= kFirstSectionTypeOnNewPage;
}

bool ParsedDocument97::HasTitlePage(size_t sectionIndex) const {
  return GetSectionProperty(sectionIndex, sprmSFTitlePage, 0);
}

void ParsedDocument97::ApplyToParagraph(std::string_view modifiers, Paragraph* paragraph, Tap* row) const {
  ApplyModifiers(modifiers, false, &paragraph->pap, row);
  // The heading depends on the paragraph's format and must be determined after the modifiers have
  // changed it.
  paragraph->heading = paragraph->pap.GetHeadingDepth();
}

// Applies paragraph modifiers to `pap` and row modifiers to `row`, which may be null; row
// modifiers are then skipped without a message. `isInDataStream` tells whether a reference to a
// list in the picture stream has already been followed.
void ParsedDocument97::ApplyModifiers(std::string_view modifiers, bool isInDataStream, Pap* pap,
                                      Tap* row) const {
  ForEachModifier(modifiers, [&](uint16_t code, std::string_view operand) {
    if (code == sprmPHugePapx || code == sprmPHugePapxLater) {
      // Only the first reference in a list is followed, and none in the list it leads to. So the
      // recursion is never deeper than one level, even if damaged data refers to itself.
      if (std::exchange(isInDataStream, true)) return;
      const std::string* data = GetPictureStream();
      if (!data) return;
      LittleEndianReader in(SliceAvailable(*data, LittleEndianReader(operand).ReadU32()));
      // The outer list continues after this, so its remaining modifiers override those from the
      // stream.
      ApplyModifiers(in.ReadBytes(in.ReadU16()), true, pap, row);
    } else if (GetGroup(code) == kParagraphGroup) {
      if (!ModifyParagraph(code, operand, pap)) LogUnknownModifier(code);
    } else if (GetGroup(code) == kRowGroup && row) {
      if (!ModifyRow(code, operand, row)) LogUnknownModifier(code);
    }
  });
}

// Tries the cases first, then the toggles, then the plain modifiers and finally those of the run.
// It returns false only if none of them knows the code.
bool ParsedDocument97::ModifyCharacters(uint16_t code, std::string_view operand, Chp* chp) const {
  constexpr std::pair<Code, Chp::Bit> kToggles[] = {
      {sprmCFBold, Chp::kBold},       {sprmCFItalic, Chp::kItalic},    {sprmCFStrike, Chp::kStrike},
      {sprmCFOutline, Chp::kOutline}, {sprmCFShadow, Chp::kShadow},    {sprmCFCaps, Chp::kCaps},
      {sprmCFVanish, Chp::kHidden},   {sprmCFImprint, Chp::kEngraved}, {sprmCFEmboss, Chp::kEmbossed}};
  constexpr CharacterModifier kPlain[] = {{sprmCKul, Chp::kUnderline, &Chp::kul, 15},
                                          {sprmCIss, Chp::kScript, &Chp::iss, 7}};
  constexpr uint8_t kSamePosition = 0x80;
  LittleEndianReader in(operand);
  switch (code) {
    case sprmCIstd:
      ApplyCharacterStyle(in.ReadU16(), chp);
      break;
    case sprmCFDStrike:
      chp->Switch(Chp::kDoubleStrike, in.ReadU8() & 1);
      break;
    case sprmCHps:
    // This code has a length byte, unlike sprmCHps, but TakeOperandSize has already consumed it.
    // Both operands therefore look the same here.
    case sprmCHpsNew50:
      chp->Set(Chp::kSize, &Chp::hps, in.ReadU16());
      break;
    case sprmCHpsMul:
      chp->IncreaseSizeByPercent(in.ReadU16());
      break;
    case sprmCHpsInc1:
      chp->IncreaseSize(in.ReadI16());
      break;
    case sprmCSizePos:
      // Each half has a value that means "unchanged": 0 for the size, 0x80 for the position. The
      // byte between them is ignored. The operand 00 00 FA keeps the size and sets the position to
      // -6.
      if (const uint8_t size = in.ReadU8()) chp->hps = size;
      if (const uint8_t position = in.Skip(1).ReadU8(); position != kSamePosition)
        chp->hpsPos = static_cast<int8_t>(position);
      break;
    case sprmCHpsPos:
      chp->Set(Chp::kPosition, &Chp::hpsPos, in.ReadI16());
      break;
    case sprmCRgFtc0:
      chp->Set(Chp::kFont, &Chp::ftc, in.ReadU16());
      break;
    case sprmCShd:
      chp->Set(Chp::kShading, &Chp::shading, ConvertShade(in.ReadU16()));
      break;
    case sprmCShdLater:
      // A transparent shading without a pattern leaves the one from earlier modifiers in place.
      if (const auto shade = TakeLaterShade(in)) chp->Set(Chp::kShading, &Chp::shading, *shade);
      break;
    case sprmCIco:
      chp->Set(Chp::kColor, &Chp::color, ConvertColor(in.ReadU8() & 31));
      break;
    case sprmCCv:
      // Usually follows sprmCIco for the same text and replaces its color with the exact one.
      chp->Set(Chp::kColor, &Chp::color, TakeColor(in));
      break;
    case sprmCHighlight:
      chp->Set(Chp::kHighlight, &Chp::highlight, ConvertColor(in.ReadU8() & 31));
      break;
    default: {
      const auto* toggle = std::ranges::find(kToggles, code, &std::pair<Code, Chp::Bit>::first);
      if (toggle == std::end(kToggles))
        return ApplyPlainModifier(kPlain, code, operand, chp) || ModifyRun(code, operand, &chp->run);
      // The whole byte is passed on, not just whether it is 0.
      chp->Toggle(toggle->second, in.ReadU8());
    }
  }
  return true;
}

// Older and later codes for an indent write the same field, so the one that comes last in the list
// counts.
bool ParsedDocument97::ModifyParagraph(uint16_t code, std::string_view operand, Pap* pap) const {
  constexpr PlainModifier kPlain[] = {{sprmPJc, Pap::kAlignment, &Pap::jc},
                                      {sprmPFKeep, Pap::kKeep, &Pap::fKeep},
                                      {sprmPFKeepFollow, Pap::kKeepWithNext, &Pap::fKeepFollow},
                                      {sprmPDxaRight, Pap::kRightIndent, &Pap::dxaRight, true},
                                      {sprmPDxaLeft, Pap::kLeftIndent, &Pap::dxaLeft, true},
                                      {sprmPDxaLeft1, Pap::kFirstIndent, &Pap::dxaLeft1, true},
                                      {sprmPDxaRightLater, Pap::kRightIndent, &Pap::dxaRight, true},
                                      {sprmPDxaLeftLater, Pap::kLeftIndent, &Pap::dxaLeft, true},
                                      {sprmPDxaLeft1Later, Pap::kFirstIndent, &Pap::dxaLeft1, true},
                                      {sprmPDyaBefore, Pap::kSpaceBefore, &Pap::dyaBefore},
                                      {sprmPDyaAfter, Pap::kSpaceAfter, &Pap::dyaAfter}};
  LittleEndianReader in(operand);
  switch (code) {
    case sprmPNest:
      // The operand is relative to the indent reached so far and may be negative. The result stays
      // within 0 and 32767: an indent of 360 changed by -720 becomes 0.
      pap->Set(Pap::kLeftIndent, &Pap::dxaLeft, std::clamp(pap->dxaLeft + in.ReadI16(), 0, INT16_MAX));
      break;
    case sprmPDyaLine: {
      // The signed line height is read in a statement of its own because C++ doesn't specify the
      // order in which arguments are evaluated.
      const int32_t line = in.ReadI16();
      pap->SetLineSpacing(line, in.ReadU16());
      break;
    }
    case sprmPChgTabsPapx:
    case sprmPChgTabs:
      pap->ChangeTabs(operand, code == sprmPChgTabs);
      break;
    case sprmPBrcTop ... sprmPBrcBetween:
      // The distance from the first code is the number of the border: 0 for sprmPBrcTop up to 4
      // for sprmPBrcBetween. The next two cases count in the same way and differ only in how the
      // border is stored.
      pap->SetBorder(code - sprmPBrcTop, ReadBorder(in));
      break;
    case sprmPBrcTopLater ... sprmPBrcBetweenLater:
      pap->SetBorder(code - sprmPBrcTopLater, TakeLaterBorder(in));
      break;
    case sprmPBrcTop10 ... sprmPBrcBetween10:
      pap->SetBorder(code - sprmPBrcTop10, ConvertBrc10(in.ReadU16()));
      break;
    case sprmPShd:
      pap->Set(Pap::kShading, &Pap::shading, ConvertShade(in.ReadU16()));
      break;
    case sprmPShdLater:
      if (const auto shade = TakeLaterShade(in)) pap->Set(Pap::kShading, &Pap::shading, *shade);
      break;
    case sprmPFPageBreakBefore:
      pap->startsPage = in.ReadU8();
      break;
    case sprmPIlfo:
      pap->ilfo = in.ReadU16();
      break;
    case sprmPIlvl:
      pap->ilvl = in.ReadU8();
      break;
    case sprmPOutLvl:
      // Levels beyond kBodyText are treated as body text.
      pap->lvl = std::min(in.ReadU8(), Pap::kBodyText);
      break;
    case sprmPAnld:
      pap->anld = operand;
      break;
    case sprmPFInTable:
      pap->isInTable = in.ReadU8();
      break;
    case sprmPFTtp:
      pap->isRowEnd = in.ReadU8();
      break;
    case sprmPDcs:
      pap->isDropCap = in.ReadU16() & 7;
      break;
    case sprmPDxaAbs: {
      constexpr int32_t kCentered = -4, kRight = -8, kOutside = -16;
      const int32_t position = in.ReadI16();
      // Some negative positions are codes for an alignment: -4 gives 1, and -8 and -16 both give
      // 2. Ordinary distances give 0.
      pap->frameAlignment = position == kCentered ? 1 : position == kRight || position == kOutside ? 2 : 0;
      break;
    }
    case sprmPFContextualSpacing:
      pap->omitsSpaceWithinStyle = in.ReadU8();
      break;
    case sprmPFInnerTableCell:
      pap->isNestedCellEnd = in.ReadU8();
      break;
    case sprmPFInnerTtp:
      pap->isNestedRowEnd = in.ReadU8();
      break;
    default:
      return ApplyPlainModifier(kPlain, code, operand, pap);
  }
  return true;
}

// The bits in `mask` record which properties the row has set itself. Modifiers for cells depend on
// the cells and edges that earlier modifiers have defined.
bool ParsedDocument97::ModifyRow(uint16_t code, std::string_view operand, Tap* row) const {
  LittleEndianReader in(operand);
  switch (code) {
    case sprmTJc:
      row->jc = in.ReadU16();
      row->mask |= Tap::kAlignment;
      break;
    case sprmTDxaLeft: {
      // Moves all edges by the same distance, so that the widths of the cells are kept. The first
      // edge ends up at the operand minus half the gap: with the operand 0, half a gap of 108 and
      // a first edge at 0, the shift is -108. Without edges there is nothing to move.
      const int32_t shift = row->edges.empty() ? 0 : in.ReadI16() - row->dxaGapHalf - row->edges[0];
      for (int32_t& edge : row->edges) edge += shift;
      break;
    }
    case sprmTDxaGapHalf:
      row->SetGap(in.ReadI16());
      row->mask |= Tap::kGap;
      break;
    case sprmTDyaRowHeight:
      row->dyaRowHeight = in.ReadI16();
      row->mask |= Tap::kHeight;
      break;
    case sprmTFCantSplit:
      row->cantSplit = in.ReadU8();
      row->mask |= Tap::kCantSplit;
      break;
    case sprmTTableHeader:
      row->isHeader = in.ReadU8();
      break;
    case sprmTTableBorders:
      DefineRowBorders(operand, row);
      break;
    case sprmTDefTable:
      DefineCells(operand, kMaxCells, 4, row);
      break;
    case sprmTDefTableShd:
      DefineShadings(operand, row);
      break;
    case sprmTDefTableShdLater:
      SetLaterShadings(operand, 0, row);
      break;
    case sprmTDefTableShd2Later:
      // Cells are counted from 0, so 22 is the 23rd cell and 44, used below, the 45th.
      SetLaterShadings(operand, 22, row);
      break;
    case sprmTDefTableShd3Later:
      SetLaterShadings(operand, 44, row);
      break;
    case sprmTTableBordersLater:
      for (Border& border : row->borders) border = TakeLaterBorder(in);
      row->mask |= Tap::kBorders;
      break;
    case sprmTBrcTopCv ... sprmTBrcRightCv:
      // The operand has 4 bytes per cell for a single side, which follows from the code. Only the
      // color changes; cells for which the operand has no more bytes keep theirs.
      for (Cell& cell : row->cells)
        if (Border& border = cell.borders[code - sprmTBrcTopCv]; in.GetRemainingBytes().size() >= 4)
          border.color = TakeColor(in);
      break;
    case sprmTSetBrc:
    case sprmTSetBrc10:
    case sprmTSetBrcLater: {
      // `end` is the cell after the last one and is limited to the cells that exist: in a row of 4
      // cells, 1 and 9 mean the cells 1 to 3. Each bit of `sides` stands for the side with that
      // number.
      const size_t first = in.ReadU8(), end = in.ReadU8(), sides = in.ReadU8();
      const Border border = code == sprmTSetBrc     ? ReadBorder(in)
                            : code == sprmTSetBrc10 ? ConvertBrc10(in.ReadU16())
                                                    : TakeLaterBorder(in);
      for (size_t cell = first; cell < std::min(end, row->cells.size()); ++cell)
        for (const Side side : {kTop, kLeft, kBottom, kRight})
          if (sides >> side & 1) row->cells[cell].borders[side] = border;
      break;
    }
    case sprmTCellPadding: {
      constexpr uint8_t kTwips = 3;
      const uint8_t sides = in.Skip(2).ReadU8(), unit = in.ReadU8();
      // Padding in another unit is ignored altogether.
      if (unit != kTwips) break;
      const int16_t padding = in.ReadI16();
      if (sides >> kTop & 1) row->paddingAbove = padding;
      if (sides >> kBottom & 1) row->paddingBelow = padding;
      // LibreOffice stores the gap between cells only here.
      if (row->mask & Tap::kGap || !(sides >> kLeft & 1)) break;
      // Left padding serves as half the gap only if none has been set before. A later
      // sprmTDxaGapHalf still replaces it.
      row->dxaGapHalf = padding;
      row->mask |= Tap::kGap;
      break;
    }
    default:
      return false;
  }
  return true;
}

}  // namespace word::modern
