// Giving a link another style.
#pragma once

#include "controls/document.h"

namespace reader {

// The whole link that the caret touches, or within which the selection lies, gets it; the selection stays.
// ZRCTRL_NO_DATA when there is no such link, else the controls library's code.
int32_t ApplyLinkStyle(ZWND document, const tagTAVID& style);

}  // namespace reader
