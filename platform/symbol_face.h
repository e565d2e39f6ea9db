// What bytes mean in faces of signs, for which `SymbolToUnicode` is the usual one.
#pragma once

#include <cstdint>
#include <string_view>

namespace platform {

// Gives 0 where the face has no character.
using SignToUnicode = char32_t (*)(uint8_t character);
// Null for a face that is not known. Of "Wingdings" the marks and arrows that lists use are there; any other
// sign of it is a bullet.
SignToUnicode FindSymbolConverter(std::string_view face);

}  // namespace platform
