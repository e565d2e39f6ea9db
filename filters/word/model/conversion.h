// From Word's formats to those of the code stream. A format gets only what the record's mask names.
#pragma once

#include <span>
#include <string>

#include "filters/kit/formats.h"
#include "filters/word/model/properties.h"

namespace word {

// Word 97 and all that came later, or Word 2.0 to 95. The two show some formats differently.
enum class Generation { kNew, kOld };

struct Font {
  static constexpr uint8_t kSymbols = 2;

  std::string name;
  uint8_t family = 0, charSet = 0;  // as the file has them
};

// Of one of the numbers that all versions have.
uint32_t ConvertColor(uint32_t ico);
// What a pattern of two colours looks like.
uint32_t MixColors(uint32_t fore, uint32_t back, uint32_t pattern);
// Both colours and the pattern in one word.
uint32_t ConvertShade(uint16_t shd, Generation generation);
// Shadows fall to the right and the bottom.
tagTAVBORDER ConvertBorder(const Border& border, bool withShadow = false);

void SetFont(const Font& font, flt::CFltChar* format);
// A font that does not exist is the first; without any, none is given.
flt::CFltChar ConvertChp(const Chp& chp, std::span<const Font> fonts, Generation generation);
flt::CFltPara ConvertPap(Pap pap, Generation generation);

// A table's alignment and gap, and a cell's height, shading and keeping together.
tagTAVTABLE ConvertRow(const Tap& tap);
tagTAVCELL ConvertCell(const Tap& tap, size_t index);
// Word has no space above and below a cell's text; only its borders need some. They come first.
void SetPadding(tagTAVTABLE* table);
void SetTableBorder(Side side, const Border& border, tagTAVTABLE* table);
// An absent border leaves the side to the table.
void SetCellBorder(Side side, const Border& border, tagTAVCELL* cell);

}  // namespace word
