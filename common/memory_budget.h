// The amount of memory, in bytes, that can be used for caches and for updating the index.
#pragma once

#include <cstdint>

namespace common {

// By default, at most three quarters of the memory that is available to the process can be used, and never
// more than three quarters of 1 GB. The value "MaxRAMUsage" under "Software\Brixa" in the installation's
// settings replaces this limit with any number of bytes up to the available memory.
uint64_t HpMaxProcessPhysicalRAM();  // measures the memory each time
uint64_t HpTotalPhysicalRAM();       // measures the memory only once, and then returns the stored result
void HpRefreshMemorySettings();      // measures the memory and stores the result

}  // namespace common
