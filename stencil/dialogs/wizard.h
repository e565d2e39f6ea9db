#pragma once

#include "stencil/editing/insertion.h"

class QWidget;

namespace stencil {

constexpr int kWizardDialog = 182;

// Returns nullopt if the user closes the wizard without clicking Finish.
std::optional<WizardChoices> RunTemplateWizard(QWidget* parent);

}  // namespace stencil
