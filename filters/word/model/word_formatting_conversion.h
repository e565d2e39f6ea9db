// Converts Word's formats to the formats that filters exchange. Only converts the values that the `mask` of a
// `Chp`, `Pap` or `Tap` selects.
#pragma once

#include <span>
#include <string>

#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/word/model/format_properties.h"

namespace word {

// The two generations of Word, which display some formats differently: Word 97 and later, or Word 2.0 to 95.
enum class Generation { kNew, kOld };

struct Font {
  static constexpr uint8_t kSymbols = 2;

  std::string name;
  uint8_t family = 0, charSet = 0;  // as stored in the file
};

// Returns the color with this number in Word's palette, which is the same in all versions.
uint32_t ConvertColor(uint32_t ico);
// Returns the color that results from mixing two colors with a pattern.
uint32_t MixColors(uint32_t fore, uint32_t back, uint32_t pattern);
// Converts a stored shading to a single color. The shading consists of two colors and a pattern, in 16 bits.
// Returns TAVCOLOR_SPECIAL if it is transparent.
uint32_t ConvertShade(uint16_t shd);
// Converts a border. `withShadow` is for right and bottom borders, which are wider if there is a shadow.
tagTAVBORDER ConvertBorder(const Border& border, bool withShadow = false);

void SetFont(const Font& font, flt::CFltChar* format);
// Converts a character format. `fonts` are the fonts of the document. If the format refers to a font that
// doesn't exist, the first one is used. If `fonts` is empty, the result doesn't set a font.
flt::CFltChar ConvertChp(const Chp& chp, std::span<const Font> fonts, Generation generation);
flt::CFltPara ConvertPap(Pap pap, Generation generation);

// `ConvertRow` returns a table format with the alignment and gap of the row. `ConvertCell` returns the format
// of a cell: its height, its shading, and whether it can be split across pages.
tagTAVTABLE ConvertRow(const Tap& tap);
tagTAVCELL ConvertCell(const Tap& tap, size_t index);
// Sets the padding of the cells. It is only as large as the horizontal borders require, because Word itself
// leaves no space above and below the text of a cell. Set the table's borders first.
void FitPaddingToBorders(tagTAVTABLE* table);
void SetTableBorder(Side side, const Border& border, tagTAVTABLE* table);
// Sets the border on one side of a cell. If the kind of `border` is `kAbsent`, does nothing, so that the cell
// gets the border of its table.
void SetCellBorder(Side side, const Border& border, tagTAVCELL* cell);

}  // namespace word
