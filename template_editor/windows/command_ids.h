// IDs of this program's commands. The texts and the picture for a command have the same ID as the command.
// The IDs of the layout commands are in `LayoutCommand`.
#pragma once

#include "template_editor/editing/template_editor.h"

namespace template_editor {

enum StencilCommand : uint32_t {
  kSelectTool = 32768,  // the commands for the other tools follow in the order of `Kind`
  kGridSettings = 32810,
  kTabOrder = 32823,
  kSelectAll,
  kProperties,
  kDelete,
  kToolbars = 32829,
  kSnapToGrid = 32876,
  kTestDialog,
  kTemplateWizard = 32881,
  kCopy = 57634,
  kCut,
  kPaste = 57637,
  kUndo = 57643,
  kAbout = 57664,
  kHelpContents = 57666,
  kStatusBar = 59393,
};

constexpr uint32_t GetToolCommand(Kind kind) {
  return kSelectTool + 1 + static_cast<uint32_t>(kind);
}

// IDs of the fields in the status bar
constexpr int kPositionPane = 32800, kSizePane = 32801;

}  // namespace template_editor
