#pragma once

#include "template_editor/editing/template_editor.h"

class QWidget;

namespace template_editor {

constexpr int kPropertiesSheet = 180;

// Lets the user change the properties of the selected control, or of the primary one if several are selected.
// If no control is selected, the user changes the properties of the dialog.
void OnEditProperties(QWidget* parent, TemplateEditor& editor);

}  // namespace template_editor
