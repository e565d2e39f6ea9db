// Explanations of operating system errors, in the language of the user interface.
#pragma once

#include <string>

namespace uikit {

// Returns the text for an error number from platform/error_text.h, or an empty string if there is none.
std::string GetErrorReason(int error);

}  // namespace uikit
