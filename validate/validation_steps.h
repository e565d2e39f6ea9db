// The two steps of a validation. Each one is a conversion. In the first step, the validator is the writer; in
// the second, it is the reader.
#pragma once

#include "filters/kit/entry_point_macros.h"

namespace validate {

constexpr char kFilterName[] = "Validate";

// Checks the syntax of the input and saves all names in the validation directory, which is the output. If the
// step fails, no data is left in the directory, not even from an earlier validation.
int32_t RunValidation(const flt::StepCall& call);
// Checks the names that RunValidation has saved in the validation directory, which is now the input, and
// completes the report.
int32_t RunReport(const flt::StepCall& call);

// Returns the path of the framework's library that created this session. The validator isn't linked to this
// library, but loads it at run time.
std::string GetFrameworkPath(const tagTOOLSESSION* tool);

}  // namespace validate
