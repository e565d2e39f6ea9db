#pragma once

#include "filters/kit/blocks.h"

namespace flt {

// Returns whether a link gets the default style for its type. Call this only if the infobase doesn't contain
// the style that the link specifies. `defaultStyle` is the name of the default style. The result is true if
// the link specifies no style, the default style, or the name of a link type. Such a name means that the link
// had no style in the infobase from which it was exported.
bool UsesDefaultLinkStyle(const Code& link, std::string_view defaultStyle);

}  // namespace flt
