// The two steps of a validation. Each is a conversion with the validator at one end.
#pragma once

#include "filters/kit/entry_points.h"

namespace validate {

constexpr char kFilterName[] = "Validate";

// Reads the input into the validation directory, which is the output. A run that fails leaves nothing there.
int32_t RunValidation(const flt::StepCall& call);
// Checks what that has left in the directory, which is the input now, and completes the report.
int32_t RunReport(const flt::StepCall& call);

// The file of the framework that has made this session. The validator does not link it.
std::string GetFrameworkPath(const tagTOOLSESSION* tool);

}  // namespace validate
