// Converts characters in symbol fonts, such as Wingdings, to Unicode.
#pragma once

#include <cstdint>
#include <string_view>

namespace platform {

// Returns 0 if the font contains no such character.
using SignToUnicode = char32_t (*)(uint8_t character);
// Returns null if the font is unknown. For Wingdings, only the symbols and arrows that are used in lists are
// converted. All other characters become bullets.
SignToUnicode FindSymbolConverter(std::string_view face);

}  // namespace platform
