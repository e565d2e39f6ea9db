#pragma once

#include <string>

#include "manager/tav.h"

namespace uikit {

// Finds the link style with this name, or adds it with this format. If another user has added the style but
// not saved it yet, finds or adds one with a number after the name instead, such as "Popup (2)". Returns the
// manager's result code.
int32_t FindOrAddLinkStyle(tagTAV* infobase, const std::string& name, const tagTAVCHARA& format,
                           tagTAVID* style);

}  // namespace uikit
