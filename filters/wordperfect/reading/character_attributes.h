// The character format that results from the codes of a text so far. Relative sizes, such as "large", are
// always calculated from the font's own size. So several of them can be active together, and they remain
// correct if the font changes.
#pragma once

#include <bitset>

#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/wordperfect/shared/character_sets.h"
#include "filters/wordperfect/shared/common_file_format_structures.h"

namespace wp {

class CharacterAttributes {
 public:
  // `size` is the initial font size. The format's mask doesn't include it.
  CharacterAttributes(Version version, int32_t size);

  // Returns the format. Its mask selects everything that has been set so far.
  const flt::CFltChar& GetFormat() const { return format_; }

  // Turns an attribute on or off. Redline, which marks changes, isn't a character format, so it has no effect
  // here.
  void Switch(Attribute attribute, bool on);
  // Makes the text small and raised, as for the number of a note.
  void SetIsNoteMark(bool on);
  void SetSize(int32_t twentieths);
  void SetFontFace(std::string_view face, Family family) { format_.setFont(face, family, 0); }
  // Call this if the font itself is bold or italic, even without an attribute.
  void SetFontStyle(bool isBold, bool isItalic);
  void SetTextColor(uint32_t color) { format_.setFgColorRaw(color); }
  void SetHidden(bool on) { format_.setHidden(on); }
  // Call this when a style begins. Removes those parts of the current format that the style sets itself, so
  // that the style's values apply.
  void RemoveAttributesOf(const flt::CFltChar& style);

 private:
  int32_t GetRelativeSize() const;
  void UpdateSize();
  void UpdateOffset();

  Version version_;
  flt::CFltChar format_;
  std::bitset<kAttributeCount> activeAttributes_;
  int32_t size_;
  bool isNoteMark_ = false, isFaceBold_ = false, isFaceItalic_ = false;
};

}  // namespace wp
