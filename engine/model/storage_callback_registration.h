// Registers the functions that the storage layer needs from this component, such as the one that loads
// language modules.
#pragma once

namespace engine {

void RegisterStorageHooks();  // has no effect if it is called again

}  // namespace engine
