#pragma once

#include "filters/kit/blocks.h"

namespace flt {

// Returns whether a link gets the default style for its type. This happens if its style isn't defined and is
// one of the following: empty, the default style, or the name of a link type. Links that had no style in the
// infobase they come from have the name of their type instead.
bool UsesDefaultLinkStyle(const Code& link, std::string_view defaultStyle);

}  // namespace flt
