// How much memory caches and index sessions may plan with, in bytes.
#pragma once

#include <cstdint>

namespace common {

// Three quarters of what the machine, or the process's share of it, has, counting at most 1 GB; or the
// installation's setting "MaxRAMUsage" below "Software\Brixa", up to all there is.
uint64_t HpMaxProcessPhysicalRAM();  // measured anew
uint64_t HpTotalPhysicalRAM();       // measured once and kept
void HpRefreshMemorySettings();      // measures again and keeps that

}  // namespace common
