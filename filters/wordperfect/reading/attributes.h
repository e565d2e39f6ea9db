// The character format that the codes of a text have set so far. Relative sizes are worked out from the
// font's own size, so they may overlap and the font may change beneath them.
#pragma once

#include <bitset>

#include "filters/kit/formats.h"
#include "filters/wordperfect/shared/characters.h"
#include "filters/wordperfect/shared/format.h"

namespace wp {

class CharacterAttributes {
 public:
  // `size` holds until a font gives another; it is not part of the format.
  CharacterAttributes(Version version, int32_t size);

  // Its mask has all that has ever been set.
  const flt::CFltChar& Format() const { return format_; }

  // Redline is no format, and changes nothing here.
  void Switch(Attribute attribute, bool on);
  // The number of a note is small and raised.
  void SetNoteMark(bool on);
  void SetSize(int32_t twentieths);
  void SetFace(std::string_view face, Family family) { format_.setFont(face, family, 0); }
  // Of a font that is bold or italic by itself.
  void SetFaceStyle(bool isBold, bool isItalic);
  void SetColor(uint32_t color) { format_.setFgColorRaw(color); }
  void SetHidden(bool on) { format_.setHidden(on); }
  // A style that begins gives these members, so they are set no more.
  void RemoveMembersOf(const flt::CFltChar& style);

 private:
  int32_t RelativeSize() const;
  void UpdateSize();
  void UpdateOffset();

  Version version_;
  flt::CFltChar format_;
  std::bitset<kAttributeCount> activeAttributes_;
  int32_t size_;
  bool isNoteMark_ = false, isFaceBold_ = false, isFaceItalic_ = false;
};

}  // namespace wp
