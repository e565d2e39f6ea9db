// Settings for index updates.
#pragma once

#include <cstdint>
#include <string>

namespace engine {

// Returns the folder for temporary files, without a trailing separator. It is specified by the setting
// "TempPath". If this setting is missing or empty, the system's temporary folder is used.
std::string GetIndexTempPath();

bool IsIndexLogEnabled();  // returns whether the setting "IndexLog" exists

// Returns how many bytes of memory an index update can use. Data that doesn't fit is moved to a temporary
// file. The setting "ReservedMem" specifies how many kilobytes of the cache memory an update must leave free.
uint64_t GetIndexMemoryLimit();

}  // namespace engine
