// Modifiers are stored changes to formats. Each consists of a one-byte code and an operand. The size of the
// operand isn't stored, so it must be looked up in a table. Word 2.0 uses different codes, which are
// translated to Word 6.0 codes.
#include <algorithm>

#include "filters/word/word95_and_earlier/parsed_document.h"

namespace word::early {
namespace {

// ApplyModifier chooses the target by the kLast codes, which close the ranges for paragraphs,
// characters, pictures and sections; higher codes belong to table rows. The switches below also
// rely on runs of neighboring values, such as 85 to 92 for the character toggles, so the numbers
// can't be rearranged.
enum Code : uint8_t {
  sprmNoop = 0,
  sprmPJc = 5,
  sprmPFKeep = 7,
  sprmPFKeepFollow = 8,
  sprmPAnld = 12,
  sprmPNLvlAnm = 13,
  sprmPChgTabsPapx = 15,
  sprmPDxaRight = 16,
  sprmPDxaLeft = 17,
  sprmPDxaLeft1 = 19,
  sprmPDyaLine = 20,
  sprmPDyaBefore = 21,
  sprmPDyaAfter = 22,
  sprmPFInTable = 24,
  sprmPTtp = 25,
  sprmPDxaWidth = 28,
  sprmPBrcTop10 = 30,
  sprmPBrcBetween10 = 34,
  sprmPBrcTop = 38,
  sprmPBrcBetween = 42,
  sprmPDcs = 46,
  sprmPShd = 47,
  kLastParagraphCode = 52,

  sprmCFStrikeRM = 65,
  sprmCFRMark = 66,
  sprmCPicLocation = 68,
  sprmCFData = 71,
  sprmCChse = 73,
  sprmCSymbol = 74,
  sprmCFOle2 = 75,
  sprmCHighlight = 77,
  sprmCIstd = 80,
  sprmCFBold = 85,
  sprmCFVanish = 92,
  sprmCFtc = 93,
  sprmCKul = 94,
  sprmCIco = 98,
  sprmCHps = 99,
  sprmCHpsPos = 101,
  sprmCIss = 104,
  sprmCHpsInc1 = 106,
  sprmCHpsMul = 109,
  sprmCFSpec = 117,
  kLastCharacterCode = 118,
  kLastPictureCode = 124,

  sprmSOlstAnm = 133,
  sprmSBkc = 142,
  sprmSGprfIhdt = 153,
  kLastSectionCode = 171,

  sprmTJc = 182,
  sprmTDxaGapHalf = 184,
  sprmTFCantSplit = 185,
  sprmTTableHeader = 186,
  sprmTTableBorders = 187,
  sprmTDyaRowHeight = 189,
  sprmTDefTable = 190,
  sprmTDefTableShd = 191,
};

// The size of the operand for each code, with fifty codes per line. A digit is the size itself, and "c" means
// 12 bytes. For "b" and "w", the size is stored before the operand, in 8 or 16 bits. "-" means that there is
// no such code.
constexpr std::string_view kWord6Sizes =
    "0-2b11111111b11b2222422b11222122222221222222122222"
    "11---0-00------111b24123b1-b--2bb0-111111112132212"
    "121b1bb2b22111---111b2222------11b--33112211221122"
    "1111222211221-22222222----------22211cb2wb45424225"
    "4";
// This table is indexed by the code as stored, before FromWord2 translates it.
constexpr std::string_view kWord2Sizes =
    "0-1b11111111111b2222222b11222122222221222222121222"
    "-1-111-b0-111111112132211111b---------------1b2222"
    "---------------22112211221111222211221-2222222222-"
    "--w2wb-54242254";
// One character lost or added would shift the sizes of all later codes. The lengths are four lines
// of 50 plus one for code 200, and three lines of 50 plus 15.
static_assert(kWord6Sizes.size() == 201 && kWord2Sizes.size() == 165);

// Ranges of codes that are ignored, because infobases have no corresponding format.
constexpr std::pair<uint8_t, uint8_t> kUnused[] = {
    {0, 0},   {2, 2},     {6, 6},     {9, 11},    {14, 14},   {26, 29},   {34, 37},   {42, 51},  {67, 72},
    {96, 97}, {107, 107}, {110, 113}, {118, 118}, {131, 132}, {136, 162}, {164, 171}, {192, 192}};

// Converts a Word 2.0 code to the corresponding Word 6.0 code. Returns std::nullopt if the modifier isn't
// supported.
std::optional<uint8_t> FromWord2(uint8_t code) {
  // The first matching entry wins, so codes with special treatment must come before the wide range
  // around them: 12, 13, 37 and 46 before 1 to 49, and 117 and 128 before 115 to 145. Codes 37 and
  // 46 become 52, which neither ModifyParagraph nor kUnused lists, so they are reported when a
  // paragraph is changed.
  constexpr struct {
    // `counterpart` is the code that corresponds to `first`, or `sprmNoop` if the codes have no effect here.
    uint8_t first, last, counterpart;
  } kCodes[] = {{12, 13, sprmNoop},
                {37, 37, kLastParagraphCode},
                {46, 46, kLastParagraphCode},
                {1, 49, 1},
                {0, 0, sprmNoop},
                {53, 55, sprmCFStrikeRM},
                {60, 69, sprmCFBold},
                {71, 72, sprmNoop},
                {73, 74, sprmCIco},
                {76, 76, sprmCHpsPos},
                {117, 117, sprmSBkc},
                {128, 128, sprmSGprfIhdt},
                {115, 145, sprmNoop},
                {146, 146, sprmTJc},
                {148, 148, sprmTDxaGapHalf},
                {153, 155, sprmTDyaRowHeight}};
  for (const auto [first, last, counterpart] : kCodes) {
    // The distance from `first` is kept: 62 lies 2 after 60, so it becomes 85 + 2 = 87. A result
    // of 0 isn't an error, because kUnused contains it and Apply stays silent.
    if (code >= first && code <= last) return counterpart == sprmNoop ? 0 : counterpart + code - first;
  }
  // Codes in the gaps between the ranges end up here, such as 147.
  return std::nullopt;
}

// Converts a border from its 16-bit format: width in bits 0 to 2, kind in 3 and 4, shadow in 5, color in 6 to
// 10, space in 11 to 15.
Border MakeBorder(uint32_t word) {
  constexpr uint32_t kRemoved = 0xFFFF, kFirstDotted = 6, kUnit = 15, kShadow = 0x20;
  // Both values must be handled before the bits are decoded. 0 means that there is no border,
  // while 0xFFFF explicitly removes one and would otherwise be decoded as a line.
  if (word == 0 || word == kRemoved) return {word ? Border::kRemoved : Border::kAbsent};
  // Widths from 6 up denote dotted lines and count as a single unit of 15; other widths are
  // multiplied by the kind. In 0x082A, width 2 and kind 1 give 30, space 1 gives 20, and the
  // shadow doubles the last value to 60.
  const uint32_t width = kUnit * ((word & 7) >= kFirstDotted ? 1 : (word & 7) * (word >> 3 & 3));
  return {Border::kLine, ConvertColor(word >> 6 & 31), static_cast<int16_t>((word >> 11) * 20),
          static_cast<int16_t>(width), static_cast<int16_t>(word & kShadow ? 2 * width : width)};
}

// Repacks an older border into the 16-bit format that MakeBorder decodes, with color 0. The lines
// and the gap are added and scaled by 4/3 because MakeBorder multiplies by 15: a total of 3
// becomes 4 and finally 60, which is 20 per original unit.
Border ConvertBrc10(uint16_t word) {
  constexpr uint32_t kFirstDotted = 6, kSingle = 8;
  const EarlyBorder old(word);
  const uint32_t width = old.first >= kFirstDotted ? 1 : (old.first + old.gap + old.second) * 4 / 3 & 7;
  return MakeBorder(old.space << 11 | old.hasShadow << 5 | (width ? kSingle | width : 0));
}

bool ModifyRun(uint8_t code, std::string_view operand, Chp::Run* run) {
  constexpr uint16_t kMacintosh = 256;
  constexpr RunModifier kPlain[] = {{sprmCFStrikeRM, &Chp::Run::isDeleted},
                                    {sprmCFRMark, &Chp::Run::isInserted},
                                    {sprmCFData, &Chp::Run::isFieldData},
                                    {sprmCFSpec, &Chp::Run::isSpecial},
                                    {sprmCFOle2, &Chp::Run::isObject}};
  LittleEndianReader in(operand);
  switch (code) {
    case sprmCPicLocation:
      run->isSpecial = true;
      // A location of 0 keeps the one that was set before, but the run still becomes special.
      if (const uint32_t location = in.ReadU32()) run->location = location;
      break;
    case sprmCSymbol:
      run->isSpecial = true;
      run->symbolFont = in.ReadU16();
      run->symbol = in.ReadU8();
      break;
    case sprmCChse:
      // The 16-bit value is read only if the first byte isn't 0. Any value other than 256 clears
      // the flag.
      run->isMacintosh = in.ReadU8() && in.ReadU16() == kMacintosh;
      break;
    default:
      return ApplyPlainModifier(kPlain, code, operand, run);
  }
  return true;
}

// The result only tells whether the code is one of these three. Apply looks up the others in
// kUnused.
bool ModifySection(uint8_t code, std::string_view operand, Section* section) {
  if (code == sprmSOlstAnm) section->outline = operand;
  if (code == sprmSGprfIhdt) section->headers = LittleEndianReader(operand).ReadU8();
  if (code == sprmSBkc)
    section->startsPage = LittleEndianReader(operand).ReadU8() >= kFirstSectionTypeOnNewPage;
  return code == sprmSOlstAnm || code == sprmSGprfIhdt || code == sprmSBkc;
}

}  // namespace

Border ParsedDocument27::ReadBorder(LittleEndianReader& in) const {
  return MakeBorder(in.ReadU16());
}

// Modifiers are applied in stored order, so a later one can override an earlier one. The size
// lookup and the message use the stored code, whereas everything after the translation works with
// Word 6.0 codes.
void ParsedDocument27::Apply(std::string_view modifiers, const Targets& targets) const {
  const std::string_view sizes = isWord2_ ? kWord2Sizes : kWord6Sizes;
  for (LittleEndianReader in(modifiers); !in.GetRemainingBytes().empty();) {
    const uint8_t stored = in.ReadU8();
    const char size = stored < sizes.size() ? sizes[stored] : '-';
    // An unknown code has no known size, so nothing is skipped and the next byte is read as a
    // code. For "w", the stored size is one more than that of the operand: 5 means 4 bytes, and
    // std::max keeps 0 from wrapping around.
    const std::string_view operand = in.ReadBytes(size == '-'   ? 0
                                                  : size == 'b' ? in.ReadU8()
                                                  : size == 'w' ? std::max<size_t>(in.ReadU16(), 1) - 1
                                                  : size == 'c' ? 12
                                                                : size - '0');
    // A modifier whose operand is cut off is dropped before it can change anything.
    if (in.HasReadPastEnd()) break;
    const std::optional<uint8_t> code = isWord2_ ? FromWord2(stored) : stored;
    const auto holdsCode = [&](std::pair<uint8_t, uint8_t> range) {
      return *code >= range.first && *code <= range.second;
    };
    // ApplyModifier must be tried before kUnused, because the two overlap: 142 lies in the ignored
    // range 136 to 162, yet ModifySection handles it. The test of `code` must come first, because
    // both of them dereference it.
    if (size == '-' || !code ||
        !(ApplyModifier(*code, operand, targets) || std::ranges::any_of(kUnused, holdsCode)))
      out.LogOnce(out.GetMessageIds().unknownModifier, stored);
  }
}

// Returns true without any change if the caller gave no target for this kind of code, so a
// character modifier isn't reported when only a paragraph is being changed. The comparisons depend
// on their ascending order. Picture codes, 119 to 124, have no target and count as unknown.
bool ParsedDocument27::ApplyModifier(uint8_t code, std::string_view operand, const Targets& targets) const {
  if (code <= kLastParagraphCode) return !targets.pap || ModifyParagraph(code, operand, targets.pap);
  if (code <= kLastCharacterCode) return !targets.chp || ModifyCharacters(code, operand, targets.chp);
  if (code <= kLastPictureCode) return false;
  if (code <= kLastSectionCode) return !targets.section || ModifySection(code, operand, targets.section);
  return !targets.row || ModifyRow(code, operand, targets.row);
}

bool ParsedDocument27::ModifyParagraph(uint8_t code, std::string_view operand, Pap* pap) const {
  constexpr PlainModifier kPlain[] = {{sprmPJc, Pap::kAlignment, &Pap::jc},
                                      {sprmPFKeep, Pap::kKeep, &Pap::fKeep},
                                      {sprmPFKeepFollow, Pap::kKeepWithNext, &Pap::fKeepFollow},
                                      {sprmPDxaRight, Pap::kRightIndent, &Pap::dxaRight, true},
                                      {sprmPDxaLeft, Pap::kLeftIndent, &Pap::dxaLeft, true},
                                      {sprmPDxaLeft1, Pap::kFirstIndent, &Pap::dxaLeft1, true},
                                      {sprmPDyaBefore, Pap::kSpaceBefore, &Pap::dyaBefore},
                                      {sprmPDyaAfter, Pap::kSpaceAfter, &Pap::dyaAfter},
                                      {sprmPDxaWidth, Pap::kWidth, &Pap::dxaWidth, true}};
  LittleEndianReader in(operand);
  switch (code) {
    case sprmPDyaLine: {
      const int32_t line = in.ReadI16();
      // Word 2.0 stores only the value, so the second argument is true for it. Later versions
      // store a 16-bit flag after the value.
      pap->SetLineSpacing(line, isWord2_ || in.ReadU16());
      break;
    }
    case sprmPChgTabsPapx:
      pap->ChangeTabs(operand, false);
      break;
    case sprmPBrcTop ... sprmPBrcBetween:
      // Codes 38 to 42 give the border indexes 0 to 4. The older codes 30 to 34 give the same
      // indexes, but their operands need ConvertBrc10.
      pap->SetBorder(code - sprmPBrcTop, ReadBorder(in));
      break;
    case sprmPBrcTop10 ... sprmPBrcBetween10:
      pap->SetBorder(code - sprmPBrcTop10, ConvertBrc10(in.ReadU16()));
      break;
    case sprmPShd:
      pap->Set(Pap::kShading, &Pap::shading, ConvertShade(in.ReadU16()));
      break;
    case sprmPAnld:
      pap->anld = operand;
      break;
    case sprmPNLvlAnm:
      pap->nLvlAnm = in.ReadU8();
      break;
    case sprmPFInTable:
      pap->isInTable = in.ReadU8();
      break;
    case sprmPTtp:
      pap->isRowEnd = in.ReadU8();
      break;
    case sprmPDcs:
      // Only the lowest three bits decide; the rest of the operand is ignored.
      pap->isDropCap = in.ReadU16() & 7;
      break;
    default:
      return ApplyPlainModifier(kPlain, code, operand, pap);
  }
  return true;
}

bool ParsedDocument27::ModifyCharacters(uint8_t code, std::string_view operand, Chp* chp) const {
  // The empty entry is for small capitals, which infobases don't support.
  constexpr std::optional<Chp::Bit> kToggles[] = {Chp::kBold,   Chp::kItalic, Chp::kStrike, Chp::kOutline,
                                                  Chp::kShadow, std::nullopt, Chp::kCaps,   Chp::kHidden};
  constexpr CharacterModifier kPlain[] = {{sprmCKul, Chp::kUnderline, &Chp::kul, 7},
                                          {sprmCIss, Chp::kScript, &Chp::iss, 7}};
  LittleEndianReader in(operand);
  switch (code) {
    case sprmCIstd:
      ApplyCharacterStyle(in.ReadU16(), chp);
      break;
    case sprmCFBold ... sprmCFVanish:
      // Code 87 selects entry 2, which is strikethrough. Code 90 selects the empty entry, so it is
      // accepted without effect instead of being reported as unknown.
      if (const auto bit = kToggles[code - sprmCFBold]) chp->Toggle(*bit, in.ReadU8());
      break;
    case sprmCIco:
      chp->Set(Chp::kColor, &Chp::color, ConvertColor(in.ReadU8() & 31));
      break;
    case sprmCHighlight:
      // 0 leaves an earlier highlight in place instead of setting a color.
      if (const uint8_t ico = in.ReadU8()) chp->Set(Chp::kHighlight, &Chp::highlight, ConvertColor(ico & 31));
      break;
    case sprmCFtc:
      chp->Set(Chp::kFont, &Chp::ftc, in.ReadU16());
      break;
    case sprmCHps:
      // The operand has one byte in Word 2.0 and two since Word 6.0, as in the size tables.
      chp->Set(Chp::kSize, &Chp::hps, isWord2_ ? in.ReadU8() : in.ReadU16());
      break;
    case sprmCHpsPos:
      // The single byte of Word 2.0 is signed and must be widened as such: 0xFA is -6, not 250.
      chp->Set(Chp::kPosition, &Chp::hpsPos, isWord2_ ? static_cast<int8_t>(in.ReadU8()) : in.ReadI16());
      break;
    case sprmCHpsInc1:
      chp->IncreaseSize(in.ReadI16());
      break;
    case sprmCHpsMul:
      chp->IncreaseSizeByPercent(in.ReadU16());
      break;
    default:
      // ModifyRun gets the codes that are left over. If it doesn't know the code either, the
      // result is false and Apply consults kUnused.
      return ApplyPlainModifier(kPlain, code, operand, chp) || ModifyRun(code, operand, &chp->run);
  }
  return true;
}

bool ParsedDocument27::ModifyRow(uint8_t code, std::string_view operand, Tap* row) const {
  LittleEndianReader in(operand);
  // Marks a property as given in the row's mask. For Word 2.0, the value itself is still stored,
  // but its bit isn't set.
  const auto give = [&](Tap::Bit bit) { row->mask |= isWord2_ ? 0u : bit; };
  switch (code) {
    case sprmTJc:
      row->jc = in.ReadU16();
      give(Tap::kAlignment);
      break;
    case sprmTDxaGapHalf:
      row->SetGap(in.ReadI16());
      give(Tap::kGap);
      break;
    case sprmTDyaRowHeight:
      row->dyaRowHeight = in.ReadI16();
      give(Tap::kHeight);
      break;
    case sprmTFCantSplit:
      row->cantSplit = in.ReadU8();
      give(Tap::kCantSplit);
      break;
    case sprmTTableHeader:
      row->isHeader = in.ReadU8();
      break;
    case sprmTTableBorders:
      DefineRowBorders(operand, row);
      break;
    case sprmTDefTable:
      DefineCells(operand, TAVTABLE_MAX_COLUMNS, 2, row);
      break;
    case sprmTDefTableShd:
      DefineShadings(operand, row);
      break;
    default:
      return false;
  }
  return true;
}

}  // namespace word::early
