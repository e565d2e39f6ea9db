// Converts Macintosh characters, and special characters such as those that Word displays as the current date.
#pragma once

#include <string>

#include "platform/clock.h"

namespace word {

// Returns the date or time that Word displays for a special character, or an empty string if the character
// isn't a date or time.
std::string DateFormat(char16_t character, const platform::SYSDATETIME& time);
// Returns the time of the first call, so that all documents that are imported together show the same date and
// time.
const platform::SYSDATETIME& GetImportTime();

// Converts a character from the Macintosh character set to Windows-1252.
char MacToWin(uint8_t character);

}  // namespace word
