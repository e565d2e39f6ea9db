/*
 * Turns the numbering descriptors of a paragraph, a heading style or a section into finished
 * number texts, and keeps the counters that these numbers need from one paragraph to the next.
 * `Count` picks a descriptor, restarts or continues the matching counters, and formats the value
 * with `FormatListNumber` or `GetLegalNumber`. Numbered headings and `GetNextFieldNumber` share
 * `headings_`, while other paragraphs count in `list_`. Because of this state, paragraphs must be
 * passed in document order, and `SetSectionOutline` must be called before the paragraphs of its
 * section.
 */
#include "filters/word/conversion/legacy_paragraph_numbering.h"

#include <algorithm>
#include <utility>

#include "filters/kit/number_formatting.h"

namespace word {
namespace {

constexpr size_t kLevelSize = 16, kTextsGap = 4;
constexpr uint8_t kNoNumber = 255;

std::u16string Widened(std::string_view ascii) {
  return {ascii.begin(), ascii.end()};
}

std::u16string TakeText(LittleEndianReader& in, size_t count, bool isWide) {
  std::u16string text;
  while (text.size() < count && !in.GetRemainingBytes().empty())
    text += static_cast<char16_t>(isWide ? in.ReadU16() : in.ReadU8());
  return text;
}

}  // namespace

std::string FormatListNumber(int32_t number, uint8_t format) {
  enum : uint8_t { kOrdinal = 5, kWords = 6, kOrdinalWords = 7, kTwoDigits = 22, kBullet = 23 };
  constexpr int32_t kLetterPeriod = 780;
  switch (format) {
    case flt::kUpperLetter:
    case flt::kLowerLetter:
      // Letters repeat after 780, so 781 is formatted like 1. A multiple such as 1560 leaves the
      // remainder 0 and is formatted as 780, since letters have no form for zero.
      return flt::CreateLinkNumber(number % kLetterPeriod ? number % kLetterPeriod : kLetterPeriod, format);
    case kOrdinal:
      return flt::IntToOrdinal(number);
    case kWords:
      return flt::IntToText(number);
    case kOrdinalWords:
      return flt::IntToOrdinalText(number);
    case kTwoDigits:
      return common::FormatPrintf("%02d", {number});
    case kBullet:
    case kNoNumber:
      return {};
    default:
      return flt::CreateLinkNumber(number, format);
  }
}

struct LegacyParagraphNumbering::Descriptor {
  enum Flag : uint32_t {
    kWithHigherLevels = 0x4,
    kHangs = 0x8,
    kSetsBold = 0x10,
    kSetsItalic = 0x20,
    kSetsStrike = 0x100,
    kSetsUnderline = 0x200,
    kBold = 0x800,
    kItalic = 0x1000,
    kStrike = 0x8000,
  };

  // Reads the first 16 bytes from `in`, and the texts before and after the number from `texts`.
  Descriptor(LittleEndianReader& in, LittleEndianReader& texts, bool isWide) {
    // This must come before the first read, which moves `in`. `ApplyTo` needs it because font 0 is
    // a valid value and can't stand for a missing descriptor.
    isGiven = !in.GetRemainingBytes().empty();
    format = in.ReadU8();
    before = TakeText(texts, in.ReadU8(), isWide);
    after = TakeText(texts, in.ReadU8(), isWide);
    flags = in.ReadU16();
    lineAndColor = in.ReadU8();
    font = in.ReadI16();
    size = in.ReadU16();
    start = in.ReadU16();
    indent = in.ReadI16();
    space = in.ReadU16();
  }

  void ApplyTo(Chp* chp) const {
    constexpr uint16_t kNoSize = 0x8001;
    if (isGiven && font >= 0) chp->Set(Chp::kFont, &Chp::ftc, font);
    if (size && size != kNoSize) chp->Set(Chp::kSize, &Chp::hps, size);
    if (flags & kSetsBold) chp->Switch(Chp::kBold, flags & kBold);
    if (flags & kSetsItalic) chp->Switch(Chp::kItalic, flags & kItalic);
    if (flags & kSetsStrike) chp->Switch(Chp::kStrike, flags & kStrike);
    // One byte holds two values: the low three bits are the underline, the high five the color.
    // For 0x31, the underline is 1 and the color is 6.
    if (flags & kSetsUnderline) chp->Set(Chp::kUnderline, &Chp::kul, lineAndColor & 7);
    if (lineAndColor >> 3) chp->Set(Chp::kColor, &Chp::color, ConvertColor(lineAndColor >> 3));
  }

  bool isGiven;
  uint8_t format, lineAndColor;
  uint16_t flags, size;
  int32_t font, start, indent, space;
  std::u16string before, after;
};

LegacyParagraphNumbering::Descriptor LegacyParagraphNumbering::GetOwnDescriptor(const Pap& pap) const {
  LittleEndianReader in(pap.anld), texts(SliceAvailable(pap.anld, kLevelSize + kTextsGap));
  return {in, texts, document_.isWide};
}

LegacyParagraphNumbering::Descriptor LegacyParagraphNumbering::GetSectionDescriptor(size_t level) const {
  LittleEndianReader in(outline_), texts(SliceAvailable(outline_, kMaxHeading * kLevelSize + kTextsGap));
  // The position of a text follows only from the lengths of the texts before it, so the
  // descriptors of all previous levels must be read to move `texts` forward. Levels start at 1;
  // with 0, the loop's counter would wrap around.
  Descriptor descriptor(in, texts, document_.isWide);
  while (--level) descriptor = {in, texts, document_.isWide};
  return descriptor;
}

std::u16string LegacyParagraphNumbering::GetLegalNumber(Counters& counters, size_t level,
                                                        bool usesSection) const {
  std::u16string text;
  for (size_t i = 1; i <= level; ++i) {
    // A skipped level counts as 1, and this is stored in the caller's counters. If a level 3
    // heading directly follows the first level 1 heading, its number is "1.1.1.", and a level 2
    // heading after it gets 2 as its own number.
    if (!counters[i - 1]) counters[i - 1] = 1;
    const std::u16string number = Widened(std::to_string(counters[i - 1]));
    std::optional<Descriptor> descriptor;
    if (isOutlineRunning_ && i < document_.styles.size()) {
      descriptor = GetOwnDescriptor(document_.styles[i].pap);
    } else if (usesSection && !outline_.empty()) {
      descriptor = GetSectionDescriptor(i);
    }
    text +=
        descriptor && descriptor->isGiven ? descriptor->before + number + descriptor->after : number + u'.';
  }
  return text;
}

std::optional<LegacyParagraphNumbering::Number> LegacyParagraphNumbering::Count(const Paragraph& paragraph,
                                                                                uint8_t level,
                                                                                const Chp& characterFormat) {
  const Pap& pap = paragraph.pap;
  const bool isOutline = level < kNumbered && paragraph.style->heading;
  const Descriptor descriptor = level < kNumbered && !isOutline && !outline_.empty()
                                    ? GetSectionDescriptor(level)
                                    : GetOwnDescriptor(pap);
  Counters& counters = isOutline ? headings_ : list_;
  if (!isOutline && !isListRunning_ && level <= kNumbered) {
    list_ = {};
    // One less than the start, because the counter is increased before it is used: a start of 5
    // stores 4 and displays 5.
    list_[level - 1] = descriptor.start - 1;
  }
  isOutlineRunning_ = isOutline;
  isListRunning_ = !isOutline;
  if (std::exchange(lastFormat_, descriptor.format) != descriptor.format && level == kNumbered)
    counters[level - 1] = descriptor.start - 1;
  // A paused paragraph returns only after `isListRunning_` is set, so the next numbered paragraph
  // can continue the list.
  if (level >= kPaused) return std::nullopt;

  Number number{.chp = characterFormat};
  descriptor.ApplyTo(&number.chp);
  const bool withHigherLevels = descriptor.flags & Descriptor::kWithHigherLevels;
  if (level <= kNumbered) {
    std::fill(counters.begin() + level, counters.end(), 0);
    const int32_t value = ++counters[level - 1];
    const bool isKnown = descriptor.format <= flt::kLowerLetter || descriptor.format == kNoNumber;
    number.text = withHigherLevels && level < kNumbered && descriptor.format == flt::kArabic
                      ? GetLegalNumber(counters, level, true)
                      : Widened(FormatListNumber(value, isKnown ? descriptor.format : uint8_t{flt::kArabic}));
  }
  // With higher levels, `GetLegalNumber` has already added the texts of each level. A bullet has
  // no number, so it consists of these two texts alone.
  if (!withHigherLevels) number.text = descriptor.before + number.text + descriptor.after;

  const bool isSetOff = descriptor.space || (descriptor.indent > 0 && descriptor.flags & Descriptor::kHangs);
  // The tab stop is measured from the start of the first line, or from 0 if that is negative. With
  // space 0, indent 360, `dxaLeft` 360 and `dxaLeft1` -360, it is at 360.
  if (isSetOff && (level == kBulleted || descriptor.format != kNoNumber))
    number.tab =
        static_cast<int16_t>(descriptor.space + descriptor.indent + std::max(0, pap.dxaLeft + pap.dxaLeft1));
  return number;
}

std::u16string LegacyParagraphNumbering::GetNextFieldNumber(Automatic kind, uint32_t heading, bool isFirst) {
  constexpr struct {
    const char* pattern;
    uint8_t format;
  } kForms[kMaxHeading + 1] = {{"%s.", flt::kArabic},       {"%s.", flt::kUpperRoman},
                               {"%s.", flt::kUpperLetter},  {"%s.", flt::kArabic},
                               {"%s)", flt::kLowerLetter},  {"(%s)", flt::kArabic},
                               {"(%s)", flt::kLowerLetter}, {"(%s)", flt::kLowerRoman},
                               {"(%s)", flt::kLowerLetter}, {"(%s)", flt::kLowerRoman}};
  if (heading) lastHeading_ = heading;
  // A paragraph that isn't a heading counts one level below the last heading that had such a
  // field. After level 9 this is level 10, which uses the last counter.
  const uint32_t level = heading ? heading : lastHeading_ + 1;
  headings_[level - 1] += isFirst;
  std::fill(headings_.begin() + level, headings_.end(), 0);
  if (kind == kLegal) return GetLegalNumber(headings_, level, false);
  // Only `kOutline` in a heading uses the form of its level; everything else uses form 0. With a
  // counter of 2, a level 4 heading displays "b)".
  const auto& [pattern, format] = kForms[kind == kOutline ? heading : 0];
  return Widened(common::FormatPrintf(pattern, {flt::CreateLinkNumber(headings_[level - 1], format)}));
}

}  // namespace word
