// The option pages of the validation steps.
#pragma once

#include "filters/kit/option_pages.h"

namespace validate {

// Returns the pages for syntax, links and items. If the step checks only the syntax, returns only the first
// page.
std::vector<flt::OptionPage> GetOptionPagesForValidation(const tagFLTOPTDATA& data);

}  // namespace validate
