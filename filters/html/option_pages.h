// The option pages General, Automation, HTML and Proxies.
#pragma once

#include "filters/kit/pages.h"

namespace html {

std::vector<flt::OptionPage> DescribePages(const tagFLTOPTDATA& data);

}  // namespace html
