// The characters that stand for something else.
#pragma once

#include <string>

#include "platform/clock.h"

namespace word {

// What a special character shows of a moment; empty for one that is no date or time.
std::string DateFormat(char16_t character, const platform::SYSDATETIME& time);
// When this was first asked for: all documents of a build show the same.
const platform::SYSDATETIME& GetImportTime();

// Windows-1252 for a character of the Macintosh.
char MacToWin(uint8_t character);

}  // namespace word
