// The memory that this process may use.
#pragma once

#include <cstddef>
#include <cstdint>

namespace platform {

// The machine's memory, or the share of it that the process's control group grants.
uint64_t GetPhysicalMemory();

// For what is about to be filled, such as a large picture: getting its memory in small pages takes longer
// than decoding it.
void UseLargePages(const void* memory, size_t size);

// Gives freed memory back to the system when there is much of it: after work that has taken far more than
// what stays. Freed blocks between used ones would be kept else.
void ReleaseFreeMemory();

}  // namespace platform
