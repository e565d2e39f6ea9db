// Moving and sizing what is selected, by command or key.
#pragma once

#include "stencil/editing/editor.h"

namespace stencil {

// With the numbers of their commands.
enum class LayoutCommand : uint32_t {
  kAlignLeft = 32811,
  kAlignRight,
  kAlignTop,
  kAlignBottom,
  kCenterVertical,
  kCenterHorizontal,
  kArrangeRight,
  kArrangeBottom,
  kSameWidth,
  kSameHeight,
  kSameSize = 32822,
  kSpaceAcross = 32883,
  kSpaceDown,
};

bool CanApplyLayout(const Editor& editor, LayoutCommand command);
// In one step; nothing unless it can.
void ApplyLayout(Editor& editor, LayoutCommand command);

// The arrow keys, without and with Shift: a step for each control. None leaves the canvas at its top or left.
void MoveSelected(Editor& editor, UnitSize offset);
void ResizeSelected(Editor& editor, UnitSize change);

}  // namespace stencil
