// The commands that stand on a toolbar as controls.
#pragma once

#include <cstdint>

#include "platform/desk/types.h"

namespace reader {

// What their boxes report to the command's execute procedure.
enum ToolBoxCode : uint32_t {
  kBoxDroppingDown = 7,
  kBoxAccepted = 9,    // an item was chosen, or Enter or Tab pressed
  kBoxCancelled = 10,  // Escape
};

// Their control procedure (uikit/extension/command.h).
ZWND TavView_ToolBarProc(uint32_t code, uintptr_t argument, uintptr_t value);

}  // namespace reader
