#pragma once

#include "stencil/editing/insertion.h"

class QWidget;

namespace stencil {

constexpr int kWizardDialog = 182;

// None unless it ends with Finish.
std::optional<WizardChoices> RunTemplateWizard(QWidget* parent);

}  // namespace stencil
