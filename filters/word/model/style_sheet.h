// The style sheet. The formats of a style are stored as modifiers, which are changes to a format. Since Word
// 6.0, the style sheet consists of a head and a slot for each style. Each part is preceded by its size:
//
//   head   number of slots, size of the base in each slot, ..., default font at byte 12
//   slot   base: number of the built-in style, kind and base style, number of lists, ... | name |
//          lists of modifiers, each at an even offset and preceded by its size
#pragma once

#include <functional>

#include "filters/word/model/format_properties.h"
#include "filters/word/model/position_and_string_tables.h"

namespace word {

struct Style {
  enum Kind { kNone, kParagraph, kCharacter };  // table styles and list styles are read as `kNone`

  Kind kind = kNone;
  std::string name;
  uint32_t heading = 0;    // 1 to 9; 0 if the style isn't a heading
  bool isDefault = false;  // whether this is "Normal" or "Default Paragraph Font"
  Pap pap;
  Chp chp;
};

constexpr uint32_t kMaxHeading = 9;
constexpr size_t kMaxNameLength = 127;

// Returns the style on which all styles without a base style are based. It sets the distance between default
// tab stops only if this isn't the usual half inch.
Style MakeRootStyle(uint16_t font, uint16_t tabWidth);

struct StyleSheetLayout {
  uint32_t nameCodePage = 0;  // code page of the style names
  bool hasEvenSlots = false;
  uint16_t tabWidth = 0;
  // Applies the formats of a style, which are stored in two lists of modifiers.
  std::function<void(std::string_view paragraph, std::string_view characters, Style*)> apply;
};

// Returns the styles by number. Each style includes the formats of its base styles. If base styles form a
// loop, the style that closes the loop is treated as if it had no base style.
std::vector<Style> ReadStyleSheet(std::string_view sheet, const StyleSheetLayout& layout);

}  // namespace word
