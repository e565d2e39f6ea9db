// The style sheet. Since Word 6.0 it is stored as
//
//   size, head (count of slots, size of a style's base, ..., the standard font at byte 12)
//   for each slot: size | base: number of a built-in style, kind and base style, count of lists, ... |
//                  name | lists of modifiers, each at an even place behind its size
#pragma once

#include <functional>

#include "filters/word/model/properties.h"
#include "filters/word/model/tables.h"

namespace word {

struct Style {
  enum Kind { kNone, kParagraph, kCharacter };  // styles of tables and lists are none

  Kind kind = kNone;
  std::string name;
  uint32_t heading = 0;    // 1 to 9
  bool isDefault = false;  // "Normal", or "Default Paragraph Font"
  Pap pap;
  Chp chp;
};

constexpr uint32_t kMaxHeading = 9;
constexpr size_t kMaxNameLength = 127;

// What every style without a base starts from. Tabs of the usual width need no stops.
Style MakeRootStyle(uint16_t font, uint16_t tabWidth);

struct StyleSheetLayout {
  uint32_t nameCodePage = 0;  // the code page; UTF-16 has characters of two bytes
  bool hasEvenSlots = false;
  uint16_t tabWidth = 0;
  // Applies the two lists of modifiers of a style.
  std::function<void(std::string_view paragraph, std::string_view characters, Style*)> apply;
};

// By their numbers, each with what it has from its bases. A loop of bases is cut where it closes.
std::vector<Style> ReadStyleSheet(std::string_view sheet, const StyleSheetLayout& layout);

}  // namespace word
