/*
 * Declares the dialogs for the grid and the toolbars.
 */
#pragma once

#include <array>

#include "template_editor/editing/mouse_handler.h"

class QToolBar;
class QWidget;

namespace template_editor {

constexpr int kGridDialog = 154, kToolbarsDialog = 161;

// `grid` must not be null. It is unchanged if the user cancels.
void EditGridSettings(QWidget* parent, GridSettings* grid);

using Toolbars = std::array<QToolBar*, 3>;  // Standard, Layout, Palette
void ChooseToolbars(QWidget* parent, const Toolbars& bars);

}  // namespace template_editor
