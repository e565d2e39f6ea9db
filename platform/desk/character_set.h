// What the bytes of a text mean in a font.
#pragma once

#include <array>

#include "platform/desk/font.h"

namespace desk {

struct CharacterSet {
  std::array<char32_t, 256> codes{};  // Unicode; 0 for a byte that is no character
  bool isSymbol = false;              // of signs, which are typed with the keys of their bytes
};

// It lasts as long as the process.
DESK_EXPORT const CharacterSet& Font_CharacterSet(const FontSpec& spec);

}  // namespace desk
