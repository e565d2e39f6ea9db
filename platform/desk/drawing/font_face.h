// A typeface in a certain style and character set. Contains the glyph for each byte value, and the font
// metrics in ems, that is, as fractions of the font size.
#pragma once

#include <QFont>
#include <QRawFont>
#include <array>
#include <map>
#include <unordered_map>
#include <vector>

#include "platform/desk/font.h"

namespace desk {

// Returns the family that a whole word in the font's name suggests, such as "Sans" in "Noto Sans" or
// "FreeSans", but not in "Sanskrit". Returns `kAny` if there is no such word.
FontFamily GuessFamily(const QString& name);

class FontFace {
 public:
  struct Glyph {
    char32_t code = 0;  // the Unicode character; 0 if nothing is displayed for the byte
    quint32 index = 0;
    // The index, in the result of `GetRawFonts`, of the font that contains the glyph. 0 is the font of this
    // face. Characters that are missing in this font come from other fonts.
    uint8_t source = 0;
    double width = 0;
  };

  struct Measures {
    double ascent, descent, leading, averageWidth, underlineOffset, lineThickness;
  };

  // Returns the face for this font. A face is loaded only once and then kept. Fonts that differ only in size,
  // underline or strikeout have the same face.
  static const FontFace& Get(const FontSpec& spec);

  const FontSpec& Spec() const { return spec_; }
  const QFont& GetQtFont() const { return font_; }
  const Measures& GetMeasures() const { return measures_; }
  const Glyph& GetGlyph(uint8_t character) const { return glyphs_[character]; }
  double Kerning(uint8_t left, uint8_t right) const;
  const std::vector<QRawFont>& GetRawFonts(double size) const;

 private:
  FontFace(const FontSpec& spec, bool forTests);
  Glyph FindGlyph(char32_t code);

  FontSpec spec_;
  bool forTests_;
  QFont font_;
  std::vector<QRawFont> sources_;
  Measures measures_;
  std::array<Glyph, 256> glyphs_;
  mutable std::unordered_map<uint16_t, float> kerning_;
  mutable std::map<double, std::vector<QRawFont>> sourcesBySize_;
};

}  // namespace desk
