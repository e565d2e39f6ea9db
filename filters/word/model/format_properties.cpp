/*
 * Changes the formats of characters, paragraphs and table rows. In `Chp` and `Pap`, the setters
 * store a value and mark it in `mask`, which tells the text's or style's own values from inherited
 * ones. The `ApplyPlainModifier` functions find a modifier's code in the caller's table and pass
 * the operand to the member listed there. `CopyValues` and `Merge` use the same bits to choose
 * what they take from another format.
 */
#include "filters/word/model/format_properties.h"

#include <algorithm>

#include "platform/little_endian_reader.h"

namespace word {

void Chp::Switch(Bit bit, bool on) {
  switches = on ? switches | bit : switches & ~bit;
  mask |= bit;
}

void Chp::Toggle(Bit bit, uint8_t operand) {
  enum : uint8_t { kOn = 1, kAsItIs = 0x80, kOpposite = 0x81, kAlsoOn = 0xFF };
  // The last comparison depends on the current state. If bold is on, 0x80 matches and keeps it on,
  // while 0x81 doesn't match and turns it off. Even 0x80 sets the bit in `mask`.
  Switch(bit, operand == kOn || operand == kAlsoOn || operand == (Is(bit) ? kAsItIs : kOpposite));
}

void Chp::IncreaseSize(int32_t halfPoints) {
  constexpr int32_t kSmallest = 8, kLargest = 32766;
  Set(kSize, &Chp::hps, std::clamp(hps + halfPoints, kSmallest, kLargest));
}

void Chp::IncreaseSizeByPercent(uint32_t percent) {
  // Dividing last keeps the precision, and the increase is rounded down: 21 half points and 10
  // percent give 21 + 210 / 100 = 23.
  Set(kSize, &Chp::hps, static_cast<int32_t>(hps + hps * percent / 100));
}

void Chp::CopyValues(const Chp& source, uint32_t propertyMask) {
  // `switches` and the mask use the same bits, so this replaces the selected switches and keeps
  // the others.
  switches = (switches & ~propertyMask) | (source.switches & propertyMask);
  if (propertyMask & kUnderline) kul = source.kul;
  if (propertyMask & kFont) ftc = source.ftc;
  if (propertyMask & kSize) hps = source.hps;
  if (propertyMask & kColor) color = source.color;
  if (propertyMask & kHighlight) highlight = source.highlight;
  if (propertyMask & kShading) shading = source.shading;
  if (propertyMask & kPosition) hpsPos = source.hpsPos;
  if (propertyMask & kScript) iss = source.iss;
}

bool ApplyPlainModifier(std::span<const CharacterModifier> modifiers, uint16_t code, std::string_view operand,
                        Chp* chp) {
  const auto modifier = std::ranges::find(modifiers, code, &CharacterModifier::code);
  if (modifier == modifiers.end()) return false;
  chp->Set(modifier->bit, modifier->member, platform::LittleEndianReader(operand).ReadU8() & modifier->bits);
  return true;
}

bool ApplyPlainModifier(std::span<const RunModifier> modifiers, uint16_t code, std::string_view operand,
                        Chp::Run* run) {
  const auto modifier = std::ranges::find(modifiers, code, &RunModifier::code);
  if (modifier == modifiers.end()) return false;
  // Only the lowest bit counts, so 0x80 clears the flag here, unlike in `Chp::Toggle`.
  run->*modifier->flag = platform::LittleEndianReader(operand).ReadU8() & 1;
  return true;
}

void Pap::SetBorder(uint32_t side, const Border& border) {
  // This side has no bit in `mask`. Its number is 4, and 1 << 4 is `kAlignment`, so the function
  // must return first.
  if (side == kBetweenRows) return void(borderBetween = border);
  borders[side] = border;
  mask |= 1 << side;
}

void Pap::SetLineSpacing(int32_t line, bool isMultiple) {
  constexpr int32_t kSingle = 240;
  Set(kLineSpacing, &Pap::dyaLine, isMultiple ? line : kSingle);
  // Without `isMultiple`, -300 and 300 both give a minimum height of 300. A later multiple resets
  // this to 0, but leaves -1 in place if no height was ever set.
  if (!isMultiple || dyaLeast > 0) dyaLeast = isMultiple ? 0 : std::abs(line);
}

void Pap::AddTab(Tab tab) {
  mask |= kTabs;
  // The binary search needs `tabs` sorted by position. Inserting at the place it finds keeps this
  // order and prevents duplicates.
  const auto place = std::ranges::lower_bound(tabs, tab.position, {}, &Tab::position);
  if (place != tabs.end() && place->position == tab.position) {
    *place = tab;
  } else if (tabs.size() < kMaxTabs) {
    tabs.insert(place, tab);
  }
}

void Pap::RemoveTabs(int32_t from, int32_t to) {
  mask |= kTabs;
  std::erase_if(tabs, [&](Tab tab) { return tab.position >= from && tab.position <= to; });
}

void Pap::ChangeTabs(std::string_view operand, bool hasTolerance) {
  platform::LittleEndianReader in(operand);
  const size_t deletedCount = in.ReadU8();
  platform::LittleEndianReader deleted(in.ReadBytes(2 * deletedCount));
  // Without tolerances, this reader is empty, and the loop relies on reading 0 from it. With
  // position 720 and tolerance 25, the stops from 695 to 745 are removed.
  platform::LittleEndianReader tolerances(in.ReadBytes(hasTolerance ? 2 * deletedCount : 0));
  while (!deleted.GetRemainingBytes().empty()) {
    const int32_t position = deleted.ReadI16(), tolerance = tolerances.ReadI16();
    RemoveTabs(position - tolerance, position + tolerance);
  }
  // All new positions come first, then one descriptor byte for each. After this line, `in` is
  // therefore at the first descriptor, and the loop advances both readers together.
  platform::LittleEndianReader added(in.ReadBytes(2 * in.ReadU8()));
  while (!added.GetRemainingBytes().empty()) AddTab({added.ReadI16(), in.ReadU8()});
}

void Pap::Merge(const Pap& source, uint32_t propertyMask) {
  constexpr std::pair<Bit, int32_t Pap::*> kMembers[] = {{kAlignment, &Pap::jc},
                                                         {kLineSpacing, &Pap::dyaLine},
                                                         {kLineSpacing, &Pap::dyaLeast},
                                                         {kWidth, &Pap::dxaWidth},
                                                         {kSpaceBefore, &Pap::dyaBefore},
                                                         {kSpaceAfter, &Pap::dyaAfter},
                                                         {kLeftIndent, &Pap::dxaLeft},
                                                         {kRightIndent, &Pap::dxaRight},
                                                         {kFirstIndent, &Pap::dxaLeft1},
                                                         {kDefaultTabs, &Pap::dxaTab},
                                                         {kKeep, &Pap::fKeep},
                                                         {kKeepWithNext, &Pap::fKeepFollow}};
  for (const auto& [bit, member] : kMembers)
    if (propertyMask & bit) this->*member = source.*member;
  for (uint32_t side = 0; side < borders.size(); ++side)
    if (propertyMask >> side & 1) borders[side] = source.borders[side];
  if (propertyMask & kTabs) tabs = source.tabs;
  if (propertyMask & kShading) shading = source.shading;
  mask |= propertyMask;
}

bool ApplyPlainModifier(std::span<const PlainModifier> modifiers, uint16_t code, std::string_view operand,
                        Pap* pap) {
  const auto found = std::ranges::find(modifiers, code, &PlainModifier::code);
  if (found == modifiers.end()) return false;
  platform::LittleEndianReader in(operand);
  // A single byte is read as unsigned even if `isSigned` is true. The 16-bit value 0xFF38 becomes
  // -200 if signed, and 65336 otherwise.
  pap->Set(found->bit, found->member,
           operand.size() == 1 ? in.ReadU8()
           : found->isSigned   ? in.ReadI16()
                               : in.ReadU16());
  return true;
}

void Tap::SetGap(int16_t gap) {
  // Keeps the sum of the first edge and the gap constant, so the old gap is needed here. If the
  // gap shrinks from 100 to 70, an edge at -100 moves to -70.
  if (!edges.empty()) edges[0] += dxaGapHalf - gap;
  dxaGapHalf = gap;
}

size_t Tap::CountMergedCells(size_t cellIndex) const {
  size_t count = 0;
  // Flags of 1, 2, 2, 0 give 2 for the first cell and 0 for the others. The loop ends at the row's
  // end, because `GetCell` returns a cell without flags there.
  if (GetCell(cellIndex).flags & Cell::kFirstMerged) {
    while (GetCell(cellIndex + count + 1).flags & Cell::kMerged) ++count;
  }
  return count;
}

}  // namespace word
