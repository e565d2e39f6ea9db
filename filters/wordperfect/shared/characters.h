// The characters of WordPerfect's sets, and their bytes in Windows-1252.
#pragma once

#include <cstdint>

namespace wp {

struct Character {
  uint8_t set, number;
};

enum class Version { k5, k6 };

constexpr uint8_t kHardSpace = 0xA0, kSoftHyphen = 0xAD;

// The byte, or the base letter of one that Windows-1252 lacks; 0 when there is neither.
char MapExtended(Character character, Version version);
// Of a byte from 128 on.
Character ToCharacter(uint8_t byte);

}  // namespace wp
