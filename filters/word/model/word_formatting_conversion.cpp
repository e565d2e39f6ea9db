/*
 * Converts Word's formats of characters, paragraphs, rows, cells and borders to the records of an
 * infobase. `ConvertChp` and `ConvertPap` start from a default record and set a member only if the
 * mask names its property, so that the rest stays at the default. Colors are resolved by
 * `ConvertColor` and `MixColors`, with `TAVCOLOR_SPECIAL` as the automatic color. `Generation`
 * selects rules that differ between old and new documents. The borders of a table must be set
 * before `FitPaddingToBorders`, which reads their widths.
 */
#include "filters/word/model/word_formatting_conversion.h"

#include <algorithm>
#include <cstdlib>

namespace word {
namespace {

constexpr uint32_t kBlack = 0, kWhite = 0xFFFFFF;
constexpr int32_t kTwipsPerHalfPoint = 10;

// The share of the foreground color in each pattern, in thousandths.
constexpr uint16_t kDensities[64] = {0,   1000, 50,  100, 200, 250, 300, 400, 500, 600, 700, 750, 800,
                                     900, 750,  750, 750, 750, 750, 750, 500, 500, 500, 500, 500, 500,
                                     0,   0,    0,   0,   0,   0,   0,   0,   0,   25,  75,  125, 150,
                                     175, 225,  275, 325, 350, 375, 425, 450, 475, 525, 550, 575, 625,
                                     650, 675,  725, 775, 825, 850, 875, 925, 950, 975, 970, 0};

uint32_t ColorOr(uint32_t color, uint32_t automatic) {
  return color & TAVCOLOR_SPECIAL ? automatic : color;
}

tagTAVSHADE ShadeOf(uint32_t color) {
  constexpr int32_t kSolid = 1;
  return {kSolid, color};
}

// Returns twips, where negative values raise the text. Superscript of 20 half points (200 twips)
// is raised by half its size, -5 * 20 = -100. Subscript of that size is lowered by 100 in old
// documents, but only by 40 in new ones. The fixed values apply if the size is 0. An unknown `iss`
// counts as subscript in old documents and as no offset in new ones.
int32_t GetOffset(const Chp& chp, Generation generation) {
  const bool isNew = generation == Generation::kNew;
  switch (chp.iss) {
    case Chp::kOnLine:
      return -kTwipsPerHalfPoint * chp.hpsPos;
    case Chp::kSuperscript:
      return chp.hps ? -5 * chp.hps : isNew ? -50 : -60;
    default:
      if (!isNew) return chp.hps ? 5 * chp.hps : 60;
      return chp.iss != Chp::kSubscript ? 0 : chp.hps ? 2 * chp.hps : 20;
  }
}

void ConvertSwitches(const Chp& chp, flt::CFltChar* format) {
  using Setter = void (flt::CFltChar::*)(uint8_t);
  constexpr std::pair<uint32_t, Setter> kSwitches[] = {
      {Chp::kBold, &flt::CFltChar::setBold},
      {Chp::kItalic, &flt::CFltChar::setItalic},
      {Chp::kStrike | Chp::kDoubleStrike, &flt::CFltChar::setStrikeout},
      {Chp::kHidden, &flt::CFltChar::setHidden},
      {Chp::kOutline, &flt::CFltChar::setOutline},
      {Chp::kShadow, &flt::CFltChar::setShadow}};
  // Strike and double strike share one setter, so either of them turns it on. A bit that is in the
  // mask but switched off writes 0, which overrides a style.
  for (const auto& [bits, set] : kSwitches)
    if (chp.mask & bits) (format->*set)(chp.switches & bits ? 0xFF : 0);
}

void ConvertTabs(const Pap& pap, flt::CFltPara* format) {
  constexpr uint8_t kLastKind = 3, kLeaders[8] = {0, 0x20, 0x30, 0x40, 0x40};
  constexpr int32_t kWidestPage = 31680;
  std::vector<tagTAVTAB> stops;
  for (const auto [position, descriptor] : pap.tabs) {
    // The low three bits are the kind and the next three the leader. For example, descriptor 0x0A
    // has kind 2 and leader 1, which gives 0x22. Kinds above 3 become 0.
    const uint8_t kind = descriptor & 7;
    stops.push_back(
        {position, static_cast<uint8_t>((kind > kLastKind ? 0 : kind) | kLeaders[descriptor >> 3 & 7])});
  }
  if (pap.dxaTab > 0) {
    // Default stops begin at the first multiple of `dxaTab` behind the last stop in the list.
    // Without such stops, they begin at the left indent, and the -1 allows a stop exactly there:
    // with an indent of 1440 and a distance of 720, 1439 / 720 + 1 = 2 gives 1440.
    const int32_t last = std::max(0, stops.empty() ? pap.dxaLeft - 1 : stops.back().position);
    // Stops at the widest page or when the record has no room for more tabs.
    for (int32_t position = (last / pap.dxaTab + 1) * pap.dxaTab;
         position <= kWidestPage && stops.size() < TAVPARA_MAX_TABS; position += pap.dxaTab)
      stops.push_back({position});
  }
  format->setTabs(stops);
}

// Returns the line spacing in the format of an infobase: whole lines in the low byte, 256ths of a line in the
// next byte.
int32_t LineSpacingOf(int32_t dyaLine) {
  // For example, 360 (one and a half lines) gives 384 parts, which is 1 line and 128 parts, stored
  // as 0x8001. The sign is ignored, and anything below one line becomes one line.
  const int32_t parts = std::max(std::abs(dyaLine) * 256 / 240, 256);
  return parts >> 8 | (parts & 0xFF) << 8;
}

}  // namespace

uint32_t ConvertColor(uint32_t ico) {
  constexpr uint32_t kColors[] = {TAVCOLOR_SPECIAL, kBlack,   0xFF0000, 0xFFFF00, 0x00FF00, 0xFF00FF,
                                  0x0000FF,         0x00FFFF, kWhite,   0x800000, 0x808000, 0x008000,
                                  0x800080,         0x000080, 0x008080, 0x808080, 0xC0C0C0};
  // Index 0 and indexes behind the table give the automatic color.
  return ico < std::size(kColors) ? kColors[ico] : TAVCOLOR_SPECIAL;
}

uint32_t MixColors(uint32_t fore, uint32_t back, uint32_t pattern) {
  // An unknown pattern shows only the background. Automatic colors are replaced before mixing,
  // since their value isn't a mixture of red, green and blue. With pattern 4 (density 200), black
  // on white gives 255 * 800 / 1000 = 204 in each channel, or 0xCCCCCC.
  const uint32_t density = pattern < std::size(kDensities) ? kDensities[pattern] : 0;
  fore = ColorOr(fore, kBlack);
  back = ColorOr(back, kWhite);
  uint32_t color = 0;
  for (const uint32_t shift : {0, 8, 16})
    color |= ((back >> shift & 0xFF) * (1000 - density) + (fore >> shift & 0xFF) * density) / 1000 << shift;
  return color;
}

uint32_t ConvertShade(uint16_t shd) {
  constexpr uint16_t kNoShading = 0xFFFF;
  // Bits 0 to 4 are the foreground, 5 to 9 the background and 10 to 15 the pattern. Pattern 0 with
  // an automatic background means no shading, while pattern 0 with another background gives just
  // that color.
  const uint32_t pattern = shd >> 10;
  if (shd == kNoShading || (pattern == 0 && !(shd >> 5 & 31))) return TAVCOLOR_SPECIAL;
  return MixColors(ConvertColor(shd & 31), ConvertColor(shd >> 5 & 31), pattern);
}

tagTAVBORDER ConvertBorder(const Border& border, bool withShadow) {
  // An absent border and a removed one both give an empty record. Only `SetCellBorder` tells them
  // apart.
  if (border.kind != Border::kLine) return {};
  return {border.space, withShadow ? border.widthWithShadow : border.width, border.color};
}

void SetFont(const Font& font, flt::CFltChar* format) {
  constexpr uint8_t kLastFamily = 5, kAnsi = 0, kOem = 255;
  // Maps Word's character set to the infobase's number. Other sets are kept if they have a foreign
  // code page, and otherwise become 0.
  const uint8_t charSet = font.charSet == kAnsi                   ? 1
                          : font.charSet == kOem                  ? 2
                          : font.charSet == Font::kSymbols        ? 3
                          : flt::FltForeignCodePage(font.charSet) ? font.charSet
                                                                  : 0;
  format->setFont(font.name == "Tms Rmn" ? "Times New Roman" : std::string_view(font.name),
                  font.family > kLastFamily ? 0 : font.family, charSet);
}

flt::CFltChar ConvertChp(const Chp& chp, std::span<const Font> fonts, Generation generation) {
  constexpr uint8_t kDoubleUnderline = 3;
  constexpr int32_t kTwipsPerScriptHalfPoint = 8;
  const bool isNew = generation == Generation::kNew;
  flt::CFltChar format;
  format.setDefault();
  ConvertSwitches(chp, &format);
  if (chp.mask & Chp::kUnderline)
    format.setUnderline(isNew && chp.kul == kDoubleUnderline ? 2 : chp.kul != 0);
  if (chp.mask & Chp::kFont && !fonts.empty()) {
    // A font number behind the end of the list falls back to the first font, which is why the list
    // must not be empty.
    SetFont(fonts[chp.ftc < fonts.size() ? chp.ftc : 0], &format);
    // New documents store their text in Unicode, so a font doesn't need a character set.
    if (isNew && flt::FltForeignCodePage(format.charSet)) format.charSet = 0;
  }
  // New documents show superscript and subscript at 80 percent: 20 half points become 160 twips
  // instead of 200. The script bit alone must therefore also set the size.
  if (chp.mask & Chp::kSize || (isNew && chp.mask & Chp::kScript))
    format.setPoints(chp.hps * (isNew && chp.iss ? kTwipsPerScriptHalfPoint : kTwipsPerHalfPoint));
  // Word makes embossed and engraved text white, and draws only its shadow.
  const bool isRelief = chp.Is(Chp::kEmbossed) || chp.Is(Chp::kEngraved);
  if (chp.mask & Chp::kColor)
    format.setFgColorRaw(isRelief && chp.color == kWhite ? uint32_t{TAVCOLOR_SPECIAL} : chp.color);
  // Word draws highlighting over the shading.
  const bool isHighlighted = chp.mask & Chp::kHighlight && chp.highlight != TAVCOLOR_SPECIAL;
  // Both share the background color, so a highlight that is switched off uncovers the shading.
  if (chp.mask & (Chp::kHighlight | Chp::kShading))
    format.setBgColorRaw(isHighlighted ? chp.highlight : chp.shading);
  if (chp.mask & (Chp::kPosition | Chp::kScript)) format.setOffset(GetOffset(chp, generation));
  return format;
}

// `pap` is a copy because a tab stop may be added to it below.
flt::CFltPara ConvertPap(Pap pap, Generation generation) {
  constexpr int32_t kJustified = 3;
  flt::CFltPara format;
  format.setDefault();
  if (pap.mask & Pap::kAlignment) format.setAlign(std::min(pap.jc, kJustified));
  if (pap.mask & Pap::kLineSpacing) format.setLineSpacing(LineSpacingOf(pap.dyaLine));
  // A negative `dyaLeast` means that no height was ever given.
  if (pap.mask & Pap::kLineSpacing && pap.dyaLeast >= 0) format.setLineHeight(pap.dyaLeast);
  if (pap.mask & Pap::kWidth) format.setLineWidth(pap.dxaWidth);
  if (pap.mask & Pap::kSpaceBefore) format.setSpaceBefore(pap.dyaBefore);
  if (pap.mask & Pap::kSpaceAfter) format.setSpaceAfter(pap.dyaAfter);
  if (pap.mask & Pap::kLeftIndent)
    format.setLeftIndent(generation == Generation::kOld ? std::max(pap.dxaLeft, 0) : pap.dxaLeft);
  if (pap.mask & Pap::kRightIndent) format.setRightIndent(pap.dxaRight);
  if (pap.mask & Pap::kFirstIndent) format.setFirstIndent(pap.dxaLeft1);

  // In Word, the left indent of a paragraph with a hanging indent also acts as a tab stop.
  const bool changesStops = pap.mask & (Pap::kLeftIndent | Pap::kFirstIndent | Pap::kTabs);
  // An indent of 720 with a first line of -360 gets a stop at 720. This must happen before
  // `ConvertTabs` reads the list. Paragraphs with old-style numbering don't get the stop.
  if (changesStops && pap.dxaLeft1 < 0 && !pap.nLvlAnm) pap.AddTab({static_cast<int16_t>(pap.dxaLeft)});
  if (pap.mask & (Pap::kTabs | Pap::kDefaultTabs)) ConvertTabs(pap, &format);

  if (pap.mask & Pap::kTopBorder) format.setBorderTop(ConvertBorder(pap.borders[kTop]));
  if (pap.mask & Pap::kLeftBorder) format.setBorderLeft(ConvertBorder(pap.borders[kLeft]));
  // The bottom and right borders use the width that includes the shadow.
  if (pap.mask & Pap::kBottomBorder) format.setBorderBottom(ConvertBorder(pap.borders[kBottom], true));
  if (pap.mask & Pap::kRightBorder) format.setBorderRight(ConvertBorder(pap.borders[kRight], true));
  if (pap.mask & Pap::kShading) format.setShading(ShadeOf(pap.shading));
  if (pap.mask & Pap::kKeep) format.setKeepTogether(pap.fKeep != 0);
  if (pap.mask & Pap::kKeepWithNext) format.setKeepWithNext(pap.fKeepFollow != 0);
  return format;
}

tagTAVTABLE ConvertRow(const Tap& tap) {
  // The infobase numbers alignments 1 and 2 the other way round. Unknown values become 0.
  constexpr uint32_t kAlignments[] = {0, 2, 1};
  auto table = flt::NewRecord<tagTAVTABLE>();
  if (tap.mask & Tap::kAlignment) {
    table.mask |= TAVTABLE_ALIGNMENT;
    table.alignment = tap.jc < std::size(kAlignments) ? kAlignments[tap.jc] : 0;
  }
  if (tap.mask & Tap::kGap) {
    table.mask |= TAVTABLE_GAP;
    table.gap = tap.dxaGapHalf;
  }
  return table;
}

tagTAVCELL ConvertCell(const Tap& tap, size_t index) {
  auto cell = flt::NewRecord<tagTAVCELL>();
  if (tap.mask & Tap::kHeight) {
    cell.mask |= TAVCELL_HEIGHT;
    cell.height = std::abs(tap.dyaRowHeight);  // a negative height is exact, a positive one is a minimum
  }
  // Shading has no bit in the row's mask; each cell has an optional value instead.
  if (const std::optional<uint32_t> shading = tap.GetShading(index)) {
    cell.mask |= TAVCELL_SHADE;
    cell.shade = ShadeOf(*shading);
  }
  if (tap.mask & Tap::kCantSplit) {
    cell.mask |= TAVCELL_FLAG1;
    cell.flag1 = tap.cantSplit;
  }
  return cell;
}

void FitPaddingToBorders(tagTAVTABLE* table) {
  constexpr int32_t kMinPadding = 10;
  table->mask |= TAVTABLE_PADDING;
  // Takes half of the widest horizontal border, but at least 10: a row border of 30 gives 15. The
  // left, right and column borders don't count.
  table->padding = std::max(
      {kMinPadding, table->topBorder.width / 2, table->bottomBorder.width / 2, table->rowBorder.width / 2});
}

void SetTableBorder(Side side, const Border& border, tagTAVTABLE* table) {
  // Must have the same order as `Side`, which is the index.
  constexpr std::pair<uint32_t, tagTAVBORDER tagTAVTABLE::*> kSides[] = {
      {TAVTABLE_TOPBORDER, &tagTAVTABLE::topBorder},
      {TAVTABLE_LEFTBORDER, &tagTAVTABLE::leftBorder},
      {TAVTABLE_BOTTOMBORDER, &tagTAVTABLE::bottomBorder},
      {TAVTABLE_RIGHTBORDER, &tagTAVTABLE::rightBorder},
      {TAVTABLE_ROWBORDER, &tagTAVTABLE::rowBorder},
      {TAVTABLE_COLUMNBORDER, &tagTAVTABLE::columnBorder}};
  table->mask |= kSides[side].first;
  table->*kSides[side].second = ConvertBorder(border, side == kBottom || side == kRight);
}

void SetCellBorder(Side side, const Border& border, tagTAVCELL* cell) {
  // Has only the four outer sides, so `side` must not be `kBetweenRows` or `kBetweenColumns`.
  constexpr std::pair<uint32_t, tagTAVBORDER tagTAVCELL::*> kSides[] = {
      {TAVCELL_TOPBORDER, &tagTAVCELL::topBorder},
      {TAVCELL_LEFTBORDER, &tagTAVCELL::leftBorder},
      {TAVCELL_BOTTOMBORDER, &tagTAVCELL::bottomBorder},
      {TAVCELL_RIGHTBORDER, &tagTAVCELL::rightBorder}};
  // An absent border leaves the mask alone. A removed one sets its bit with an empty border, so
  // that the cell explicitly has none.
  if (border.kind == Border::kAbsent) return;
  cell->mask |= kSides[side].first;
  cell->*kSides[side].second = ConvertBorder(border);
}

}  // namespace word
