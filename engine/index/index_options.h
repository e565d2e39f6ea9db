// Settings for index updates.
#pragma once

#include <cstdint>
#include <string>

namespace engine {

// Returns the folder for temporary files, without a separator at its end. It is specified by the setting
// "TempPath". If this setting is missing, the system's folder is used.
std::string GetIndexTempPath();

bool IsIndexLogEnabled();  // returns whether the setting "IndexLog" exists

// Returns how many bytes of memory an index update can use. Data that needs more is moved to a temporary
// file. The setting "ReservedMem" specifies how many kilobytes must remain free. They are subtracted from the
// memory that is available for caches.
uint64_t GetIndexMemoryLimit();

}  // namespace engine
