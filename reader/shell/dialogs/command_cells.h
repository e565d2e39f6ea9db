// A control that displays commands as toolbar buttons. The user can drag these to a toolbar.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "platform/desk/types.h"

namespace reader::shell {

struct CommandCells {
  std::vector<uint32_t> commands;
  std::function<void(uint32_t command)> onHover;  // 0 if the mouse is not over a command
  std::function<void(uint32_t command)> onRightClick;
  std::function<void(uint32_t command, ZPOINT onScreen)> onDrop;
};

// Registers the window class "BrixaCommandCells".
void CommandCells_Register();
void CommandCells_SetCells(ZWND window, CommandCells cells);

}  // namespace reader::shell
