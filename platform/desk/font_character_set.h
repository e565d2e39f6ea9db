// The character set of a font, which determines the characters that the bytes in a string represent.
#pragma once

#include <array>

#include "platform/desk/font.h"

namespace desk {

struct FontCharacterSet {
  std::array<char32_t, 256> codes{};  // the Unicode character for each byte; 0 if there is none
  // Whether the font contains symbols instead of letters. To enter a symbol, the user types the character
  // with the same byte value.
  bool isSymbol = false;
};

// Returns the character set of a font. The reference remains valid until the process ends.
DESK_EXPORT const FontCharacterSet& Font_CharacterSet(const FontSpec& spec);

}  // namespace desk
