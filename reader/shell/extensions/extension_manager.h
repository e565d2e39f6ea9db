// Loads the extensions of the reader. reader/shell/notifications.h declares the functions that notify them.
#pragma once

#include <vector>

#include "reader/shell/notifications.h"
#include "uikit/base/key.h"

namespace reader::shell {

// Loads the extensions of the installation, and then those below the configuration key, which can be null.
// Extensions that can't be loaded or that refuse to start are ignored, and their commands are removed.
void ExtMgr_Initialize(const uikit::Key* key, KxMsgProc requestProc);
void ExtMgr_Terminate();

// Returns the libraries of the extensions in the order in which they were loaded.
std::vector<void*> ExtMgr_Enum();
// Returns the value that the extension has chosen as its instance value when it started, or 0 if `module` is
// no extension.
uintptr_t ExtMgr_FindExtension(void* module);
// Reports whether an extension is being notified at the moment. If so, functions of a view can be on the call
// stack, and the view must not be destroyed.
bool ExtMgr_IsNotifying();

}  // namespace reader::shell
