// Which style a link gets.
#pragma once

#include "filters/kit/blocks.h"

namespace flt {

// Whether a link whose style is not defined gets the default one, which is called `usual`: it names none,
// that one, or a type of link, as one does that had no style in its infobase.
bool UsesDefaultLinkStyle(const Code& link, std::string_view defaultStyle);

}  // namespace flt
