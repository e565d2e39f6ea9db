// The amount of memory, in bytes, that can be used for caches and for updating the index.
#pragma once

#include <cstdint>

namespace common {

// By default, this is up to three quarters of the memory that is available to the process, of which only the
// first GB counts. The value "MaxRAMUsage" below "Software\Brixa" in the installation's settings overrides
// this limit. It can be as high as the available memory.
uint64_t HpMaxProcessPhysicalRAM();  // measures the memory each time
uint64_t HpTotalPhysicalRAM();       // measures the memory only once, and then returns the stored result
void HpRefreshMemorySettings();      // measures the memory and stores the result

}  // namespace common
