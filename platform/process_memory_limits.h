// The memory that this process may use.
#pragma once

#include <cstddef>
#include <cstdint>

namespace platform {

// Returns the size of the computer's memory, or the limit of the process's control group if that is lower.
uint64_t GetPhysicalMemory();

// Reports whether hardly any memory would be left after allocating this many bytes. The system would then
// terminate the program, and unsaved changes would be lost.
bool IsMemoryLow(uint64_t plannedSize = 0);

// Requests large pages for memory that is about to be filled, such as the memory for a large picture. With
// small pages, allocating the memory takes longer than decoding the picture.
void UseLargePages(const void* memory, size_t size);

// Returns freed memory to the system if there is a lot of it. Call this after an operation that temporarily
// needed much more memory than is still in use. Otherwise, free blocks between used ones would remain
// allocated.
void ReleaseFreeMemory();

}  // namespace platform
