// The option pages General, Automation, HTML and Proxies.
#pragma once

#include "filters/kit/option_pages.h"

namespace html {

std::vector<flt::OptionPage> GetOptionPages(const tagFLTOPTDATA& data);

}  // namespace html
