// Progress of long operations.
#pragma once

#include <cstdint>

namespace common {

// Called with the caller's own value, 0 to 100 and the tag of the step; returns nonzero to go on.
using CompletionProc = int (*)(void* user, uint32_t percent, const char* step);

}  // namespace common
