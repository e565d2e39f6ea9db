// The characters that the bytes of a text stand for in a certain font.
#pragma once

#include <array>

#include "platform/desk/font.h"

namespace desk {

struct CharacterSet {
  std::array<char32_t, 256> codes{};  // the Unicode character for each byte; 0 if there is none
  // The font contains symbols instead of letters. The user enters a symbol by typing the character with the
  // same byte.
  bool isSymbol = false;
};

// Returns the character set of a font. The reference remains valid until the process ends.
DESK_EXPORT const CharacterSet& Font_CharacterSet(const FontSpec& spec);

}  // namespace desk
