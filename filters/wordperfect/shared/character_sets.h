// WordPerfect's character sets, and their equivalents in Windows-1252.
#pragma once

#include <cstdint>
#include <string>

namespace wp {

struct Character {
  uint8_t set, number;
};

enum class Version { k5, k6 };

constexpr uint8_t kHardSpace = 0xA0, kSoftHyphen = 0xAD;

// Returns the character in Windows-1252, or its nearest equivalent, which may consist of several characters.
// Returns an empty string if there is neither. `previous` is the preceding byte of the text, which determines
// whether a fraction needs a blank (see `platform::AppendTransliterated`).
std::string MapExtended(Character character, Version version, char previous = '\0');
// Returns the Unicode character of a Greek or Cyrillic letter, and 0 for any other character.
char32_t FindLetter(Character character, Version version);
// Appends the character to a name. A character without an equivalent gets a private Unicode character, so
// that different names remain different.
void AppendToName(Character character, Version version, std::u32string* name);
// Converts a byte from 128 on to a WordPerfect character. `characterSet` is the character set of the font in
// which the byte is displayed.
Character ToCharacter(uint8_t byte, uint8_t characterSet, Version version);

}  // namespace wp
