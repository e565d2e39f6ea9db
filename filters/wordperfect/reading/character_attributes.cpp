/*
 * Keeps the active attributes and the font's size apart from the resulting format, so that size
 * and offset can be recalculated from them instead of being adjusted step by step. Attributes that
 * depend on the size go through `UpdateSize` and `UpdateOffset`, while the others set their part
 * of the format directly.
 */
#include "filters/wordperfect/reading/character_attributes.h"

namespace wp {
namespace {

constexpr int32_t kRelativePercents[] = {200, 150, 120, 80, 60};  // from kExtraLarge to kFine
constexpr int32_t kScriptOffset = 60;  // twips by which version 6 raises superscripts or lowers subscripts

}  // namespace

CharacterAttributes::CharacterAttributes(Version version, int32_t size) : version_(version), size_(size) {
  format_.setDefault();
  format_.fontSize = size;
}

void CharacterAttributes::Switch(Attribute attribute, bool on) {
  activeAttributes_[attribute] = on;
  switch (attribute) {
    case kSuperscript:
    case kSubscript:
      UpdateSize();
      return UpdateOffset();
    case kOutline:
      return format_.setOutline(on);
    case kItalic:
      return format_.setItalic(on || isFaceItalic_);
    case kShadow:
      return format_.setShadow(on);
    case kRedline:
      return;
    case kDoubleUnderline:
      // Shares one value with kUnderline, so the later switch of the two decides. Versions other
      // than 6 get a single underline.
      return format_.setUnderline(on && version_ == Version::k6 ? 2 : on);
    case kBold:
      return format_.setBold(on || isFaceBold_);
    case kStrikeout:
      return format_.setStrikeout(on);
    case kUnderline:
      return format_.setUnderline(on);
    default:
      UpdateSize();
      // Except for the fixed offsets of version 6, the offset follows the size. Superscript at
      // size 240 is raised by 120, and by 144 once "large" is on.
      if (format_.offset != 0) UpdateOffset();
  }
}

void CharacterAttributes::SetIsNoteMark(bool on) {
  isNoteMark_ = on;
  UpdateSize();
  UpdateOffset();
}

void CharacterAttributes::SetSize(int32_t twentieths) {
  if (twentieths > 0) size_ = twentieths;
  UpdateSize();
}

void CharacterAttributes::SetFontStyle(bool isBold, bool isItalic) {
  isFaceBold_ = isBold;
  isFaceItalic_ = isItalic;
  // Switching both attributes to their present state only recalculates the format. Bold that came
  // from the previous font ends, but bold from an attribute stays.
  Switch(kBold, activeAttributes_[kBold]);
  Switch(kItalic, activeAttributes_[kItalic]);
}

void CharacterAttributes::RemoveAttributesOf(const flt::CFltChar& style) {
  // Relative sizes that are switched on later must build on the style's size.
  if (style.mask & TAVCHAR_SIZE) size_ = style.fontSize;
  format_.mask &= ~style.mask;
}

int32_t CharacterAttributes::GetRelativeSize() const {
  int32_t size = size_;
  // The factors accumulate, and each step truncates: 240 with "large" and "small" becomes 288,
  // then 230. The attribute itself is the index, so the table must keep the order of the
  // enumeration.
  for (size_t attribute = kExtraLarge; attribute <= kFine; ++attribute)
    if (activeAttributes_[attribute]) size = size * kRelativePercents[attribute] / 100;
  return size;
}

void CharacterAttributes::UpdateSize() {
  const bool isSmaller = isNoteMark_ || activeAttributes_[kSuperscript] || activeAttributes_[kSubscript];
  format_.setPoints(isSmaller ? GetRelativeSize() * kScriptPercent / 100 : GetRelativeSize());
}

void CharacterAttributes::UpdateOffset() {
  // A note mark is raised in proportion to its size even in version 6.
  const bool isFixed = version_ == Version::k6 && !isNoteMark_;
  if (isNoteMark_ || activeAttributes_[kSuperscript]) {
    format_.setOffset(isFixed ? -kScriptOffset : -GetRelativeSize() / 2);
  } else if (activeAttributes_[kSubscript]) {
    format_.setOffset(isFixed ? kScriptOffset : GetRelativeSize() / 4);
  } else {
    format_.setOffset(0);
  }
}

}  // namespace wp
