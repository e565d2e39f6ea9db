// The user and the computer that run this process.
#pragma once

#include <string>

namespace platform {

// Both functions return Windows-1252 text, or an empty string if the system doesn't provide the name.
std::string GetUserName();
std::string GetComputerName();

}  // namespace platform
