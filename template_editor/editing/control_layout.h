// Moves and resizes the selected controls, for the layout commands and the arrow keys
#pragma once

#include "template_editor/editing/template_editor.h"

namespace template_editor {

// The values are the IDs of the commands.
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

bool CanApplyLayout(const TemplateEditor& editor, LayoutCommand command);
// The change can be undone in a single step. Does nothing if `CanApplyLayout` returns false.
void ApplyLayout(TemplateEditor& editor, LayoutCommand command);

// Move or resize the selected controls, for the arrow keys without or with Shift. The change to each control
// is undone in a separate step. No control can be moved beyond the top or left edge of the canvas.
void MoveSelected(TemplateEditor& editor, UnitSize offset);
void ResizeSelected(TemplateEditor& editor, UnitSize change);

}  // namespace template_editor
