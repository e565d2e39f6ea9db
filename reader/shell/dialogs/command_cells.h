// A control that shows commands as toolbar buttons, to be dragged out.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "platform/desk/types.h"

namespace reader::shell {

struct CommandCells {
  std::vector<uint32_t> commands;
  std::function<void(uint32_t command)> onHover;  // 0: at none
  std::function<void(uint32_t command)> onRightClick;
  std::function<void(uint32_t command, ZPOINT onScreen)> onDrop;
};

// The class is "BrixaCommandCells".
void CommandCells_Register();
void CommandCells_SetCells(ZWND window, CommandCells cells);

}  // namespace reader::shell
