// Moving and sizing what is selected, by command or key.
#pragma once

#include "stencil/editing/editor.h"

namespace stencil {

// With the numbers of their commands.
enum class Layout : uint32_t {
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

bool CanLayOut(const Editor& editor, Layout command);
// In one step; nothing unless it can.
void LayOut(Editor& editor, Layout command);

// The arrow keys, without and with Shift: a step for each control. None leaves the canvas at its top or left.
void Nudge(Editor& editor, UnitSize by);
void Stretch(Editor& editor, UnitSize by);

}  // namespace stencil
