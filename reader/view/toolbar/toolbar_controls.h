// Commands that appear on a toolbar as a control, such as the query box.
#pragma once

#include <cstdint>

#include "platform/desk/types.h"

namespace reader {

// Notification codes that the boxes pass to the execute procedure of their command.
enum ToolBoxCode : uint32_t {
  kBoxDroppingDown = 7,
  kBoxAccepted = 9,    // the user has chosen an item or pressed Enter or Tab
  kBoxCancelled = 10,  // the user has pressed Escape
};

// The control procedure of all commands that appear as a control (see uikit/extension/command.h).
ZWND TavView_ToolBarProc(uint32_t code, uintptr_t argument, uintptr_t value);

}  // namespace reader
