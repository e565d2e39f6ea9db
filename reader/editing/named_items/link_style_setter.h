// Changes the style of a link.
#pragma once

#include "controls/document.h"

namespace reader {

// Applies a style to the whole link at the caret, or to the link that contains the selection. The selection
// doesn't change. Returns ZRCTRL_NO_DATA if there is no such link, otherwise the error code of the controls
// library.
int32_t ApplyLinkStyle(ZWND document, const tagTAVID& style);

}  // namespace reader
