#pragma once

#include "stencil/editing/editor.h"

class QWidget;

namespace stencil {

constexpr int kPropertiesSheet = 180;

// Lets the user change the primary control, or without one the dialog itself.
void OnEditProperties(QWidget* parent, Editor& editor);

}  // namespace stencil
