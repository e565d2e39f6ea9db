// Handles the requests that extensions send to the reader (see uikit/extension/kx.h).
#pragma once

#include <cstdint>

namespace reader::shell {

intptr_t MsgProc(int32_t request, ...);

}  // namespace reader::shell
