// The characters of the two symbol faces that infobases use most and Linux lacks.
#pragma once

#include <cstdint>

namespace desk {

char32_t SymbolToUnicode(uint8_t character);
// The marks and arrows that lists use; any other is a bullet.
char32_t WingdingToUnicode(uint8_t character);

}  // namespace desk
