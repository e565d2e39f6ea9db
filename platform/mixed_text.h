// Converts messages, which are Windows-1252 text with file names in UTF-8.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace platform {

// Converts a message to UTF-8. Valid UTF-8 remains unchanged, and all other bytes are converted from
// Windows-1252.
std::string MixedToUtf8(std::string_view text);
// Converts a message to Windows-1252, so that it can be stored, printed or written to a report. Characters
// that Windows-1252 doesn't contain become question marks.
std::string MixedToRecordText(std::string_view text);

// Joins lines for a message that has to fit on the screen. If there are too many, uses only the first ones
// and adds `moreFormat`, in which "%d" is replaced with the number of missing lines.
std::string JoinFirstLines(const std::vector<std::string>& lines, std::string_view moreFormat);

}  // namespace platform
