// A control that displays commands as toolbar buttons, which the user can drag to a toolbar.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "platform/desk/types.h"

namespace reader::shell {

struct DraggableCommandList {
  std::vector<uint32_t> commands;
  std::function<void(uint32_t command)> onHover;  // `command` is 0 if the mouse pointer isn't over a command
  std::function<void(uint32_t command)> onRightClick;
  std::function<void(uint32_t command, ZPOINT onScreen)> onDrop;
};

// Registers the window class "BrixaCommandCells".
void CommandCells_Register();
void CommandCells_SetCells(ZWND window, DraggableCommandList cells);

}  // namespace reader::shell
