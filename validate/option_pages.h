// The option pages of the validation steps.
#pragma once

#include "filters/kit/pages.h"

namespace validate {

// Syntax, links and items; only the first for a step that checks nothing but the syntax.
std::vector<flt::OptionPage> ValidationPages(const tagFLTOPTDATA& data);

}  // namespace validate
