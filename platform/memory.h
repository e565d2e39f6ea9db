// How much memory this process may use.
#pragma once

#include <cstdint>

namespace platform {

// The machine's memory, or the share of it that the process's control group grants.
uint64_t PhysicalMemory();

}  // namespace platform
