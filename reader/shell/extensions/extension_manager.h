// Loads the reader's extensions. The functions that notify them are declared in
// reader/shell/extension_notifications.h.
#pragma once

#include <vector>

#include "reader/shell/extension_notifications.h"
#include "uikit/base/key.h"

namespace reader::shell {

// Loads the extensions that the installation lists, and then those listed under the configuration key, which
// can be null. Extensions that can't be loaded or that refuse to start are ignored, and their commands are
// removed.
void ExtMgr_Initialize(const uikit::Key* key, KxMsgProc requestProc);
void ExtMgr_Terminate();

// Returns the libraries of the extensions in the order in which they were loaded.
std::vector<void*> ExtMgr_Enum();
// Returns the instance value that the extension chose when it started, or 0 if `module` isn't an extension.
uintptr_t ExtMgr_FindExtension(void* module);
// Reports whether an extension is being notified at the moment. If so, functions that use a view can be on
// the call stack, so the view must not be destroyed.
bool ExtMgr_IsNotifying();

}  // namespace reader::shell
