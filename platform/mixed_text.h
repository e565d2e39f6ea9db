// Messages are Windows-1252 with the UTF-8 of file names in them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace platform {

// What is well-formed UTF-8 stays, and every other byte is a Windows-1252 character.
std::string MixedToUtf8(std::string_view text);
// For text that is stored, printed or reported: Windows-1252 throughout, in which other letters are "?".
std::string MixedToRecordText(std::string_view text);

// For a message that has to fit on the screen: one a line, and of many only the first. `more` says with "%d"
// how many are left out.
std::string JoinFirstLines(const std::vector<std::string>& lines, std::string_view moreFormat);

}  // namespace platform
