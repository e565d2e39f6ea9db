#pragma once

namespace controls {

// Registers the handler for embedded objects, which is described in controls/ole_object_api.h.
void StartOleHandler();

}  // namespace controls
