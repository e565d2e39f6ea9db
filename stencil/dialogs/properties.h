#pragma once

#include "stencil/editing/editor.h"

class QWidget;

namespace stencil {

constexpr int kPropertiesSheet = 180;

// Lets the user change the properties of the primary control, or of the dialog if no control is selected.
void OnEditProperties(QWidget* parent, Editor& editor);

}  // namespace stencil
