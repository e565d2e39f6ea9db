// Functions for transforms that convert documents with an external program.
#pragma once

#include "filters/kit/entry_point_macros.h"

namespace transforms {

std::string FullPath(const std::string& path);

// Runs the program whose path is in the option `pathOption`, and waits until it exits or the user cancels.
// Failures are logged. If the program fails or is canceled, any output that it has written is deleted.
int32_t RunExternalProgram(const flt::TransformCall& call, const char* pathOption,
                           std::vector<std::string> arguments);

}  // namespace transforms
