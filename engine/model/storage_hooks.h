// Fills in what the rooms below ask of the one that opens infobases.
#pragma once

namespace engine {

void RegisterStorageHooks();  // once in a process; later calls do nothing

}  // namespace engine
