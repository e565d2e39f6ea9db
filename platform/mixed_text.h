// Messages are Windows-1252 with the UTF-8 of file names in them.
#pragma once

#include <string>
#include <string_view>

namespace platform {

// What is well-formed UTF-8 stays, and every other byte is a Windows-1252 character.
std::string MixedToUtf8(std::string_view text);

}  // namespace platform
