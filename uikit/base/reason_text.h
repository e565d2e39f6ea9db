// What the system says of its errors, in the language of the program's texts.
#pragma once

#include <string>

namespace uikit {

// For an error of platform/error_text.h; empty when there is nothing to say.
std::string GetErrorReason(int error);

}  // namespace uikit
