// The settings of index updates.
#pragma once

#include <cstdint>
#include <string>

namespace engine {

// The folder of work files, without a separator at its end: the setting "TempPath", or else the system's.
std::string GetIndexTempPath();

bool IsIndexLogEnabled();  // the setting "IndexLog"

// How many bytes an index update may hold before it uses a work file. The setting "ReservedMem" says how many
// kilobytes of the memory that caches may plan with stay free for others.
uint64_t GetIndexMemoryLimit();

}  // namespace engine
