// What the transforms share that leave their work to a program which is not part of the suite.
#pragma once

#include "filters/kit/entry_points.h"

namespace transforms {

std::string FullPath(const std::string& path);

// Runs the program that an option names, and waits for it while the user may stop. Unless it succeeds, the
// failure is logged and an output that it has written is deleted.
int32_t RunExternalProgram(const flt::TransformCall& call, const char* pathOption,
                           std::vector<std::string> arguments);

}  // namespace transforms
