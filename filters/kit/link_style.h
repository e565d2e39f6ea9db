#pragma once

#include "filters/kit/blocks.h"

namespace flt {

// Call this for a link whose style isn't defined. Returns whether the link gets the default style for its
// type, whose name is `defaultStyle`. It does if it specifies no style, the default style, or the name of a
// link type. Links that had no style in the infobase they come from have the name of their type instead.
bool UsesDefaultLinkStyle(const Code& link, std::string_view defaultStyle);

}  // namespace flt
