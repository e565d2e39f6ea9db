// Who runs this process, and where.
#pragma once

#include <string>

namespace platform {

// In the code page of stored text; empty when the system doesn't say.
std::string GetUserName();
std::string GetComputerName();

}  // namespace platform
