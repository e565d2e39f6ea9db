// The characters of WordPerfect's sets, and their bytes in Windows-1252.
#pragma once

#include <cstdint>
#include <string>

namespace wp {

struct Character {
  uint8_t set, number;
};

enum class Version { k5, k6 };

constexpr uint8_t kHardSpace = 0xA0, kSoftHyphen = 0xAD;

// The byte, or the nearest form of what Windows-1252 lacks, which may be several; empty when there is
// neither.
std::string MapExtended(Character character, Version version);
// The Greek or Cyrillic letter; 0 for any other character.
char32_t FindLetter(Character character, Version version);
// As a part of a name. What nothing maps gets a code of its own, so that different names stay different.
void AppendToName(Character character, Version version, std::u32string* name);
// Of a byte from 128 on, in a font of that character set.
Character ToCharacter(uint8_t byte, uint8_t characterSet, Version version);

}  // namespace wp
