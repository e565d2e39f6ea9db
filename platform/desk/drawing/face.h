// A typeface with its style and character set: which glyph each byte is, and its measures in ems.
#pragma once

#include <QFont>
#include <QRawFont>
#include <array>
#include <map>
#include <unordered_map>
#include <vector>

#include "platform/desk/font.h"

namespace desk {

class Face {
 public:
  struct Glyph {
    char32_t code = 0;  // 0 for a byte that shows nothing
    quint32 index = 0;
    uint8_t source = 0;  // of `Sources`: what the face lacks comes from others
    double width = 0;
  };

  struct Measures {
    double ascent, descent, leading, averageWidth, underlineOffset, lineThickness;
  };

  // Loaded at the first call, and kept. Size, underline and strike-out don't count.
  static const Face& Get(const FontSpec& spec);

  const FontSpec& Spec() const { return spec_; }
  const QFont& ToolkitFont() const { return font_; }
  const Measures& GetMeasures() const { return measures_; }
  const Glyph& GetGlyph(uint8_t character) const { return glyphs_[character]; }
  double Kerning(uint8_t left, uint8_t right) const;
  const std::vector<QRawFont>& GetRawFonts(double size) const;

 private:
  Face(const FontSpec& spec, bool forTests);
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
