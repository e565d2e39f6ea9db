// The loaded extensions. What they are told stands in reader/shell/notifications.h.
#pragma once

#include <vector>

#include "reader/shell/notifications.h"
#include "uikit/base/key.h"

namespace reader::shell {

// Loads those of the installation, then those below the configuration key, which may be null. One that can't
// be loaded or refuses leaves no trace.
void ExtMgr_Initialize(const uikit::Key* key, KxMsgProc requestProc);
void ExtMgr_Terminate();

// Their modules, in the order of loading.
std::vector<void*> ExtMgr_Enum();
// Its instance value; 0 for another module.
uintptr_t ExtMgr_FindExtension(void* module);
// Whether one is being told something, so that a view's code may be on the call stack.
bool ExtMgr_IsNotifying();

}  // namespace reader::shell
