// The characters of a symbol face that infobases use and Linux lacks.
#pragma once

#include <cstdint>

namespace desk {

// The marks and arrows that lists use; any other is a bullet.
char32_t WingdingToUnicode(uint8_t character);

}  // namespace desk
