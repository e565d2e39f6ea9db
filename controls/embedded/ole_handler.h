#pragma once

namespace controls {

// Adds the handler of controls/ole.h to the library's.
void StartOleHandler();

}  // namespace controls
