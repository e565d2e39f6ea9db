// Converts characters in symbol fonts, such as Wingdings, to Unicode and back.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace platform {

// Returns 0 if the font contains no such character.
using SignToUnicode = char32_t (*)(uint8_t character);
// Returns null if the font is unknown. For Wingdings, Wingdings 2 and Wingdings 3, only the symbols and
// arrows that are used in lists are converted. All other characters become bullets.
SignToUnicode FindSymbolConverter(std::string_view face);

// A character in one of the Wingdings fonts.
struct Wingding {
  std::string_view face;
  uint8_t character;
};
// Returns nullopt if none of the fonts contains the character, or if it isn't used in lists.
std::optional<Wingding> FindWingding(char32_t codePoint);
// Returns the Unicode form of a character in the font "Symbol" or in one of the Wingdings fonts. Returns 0 if
// there is no similar character, or if the font is a different one.
char32_t FindSimilarCharacter(std::string_view face, uint8_t character);

}  // namespace platform
